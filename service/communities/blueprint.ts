/**
 * The plan of a community: its roles, categories and channels with what they permit, and nobody's words or names.
 * Communities are started from one.
 */
import { memberOfSubject } from "../../contract/communities/rule-subjects";
import { openConversation } from "../conversations/membership";
import { soundRoleName } from "../names";
import type { Capability } from "../rights/capabilities";
import { isOpenUnder } from "../rights/open-channels";
import { channelsIn } from "../rights/org-members";
import type { CategoryRecord, ChannelSettings, OrgRecord, Overwrite, RoleRecord } from "../rights/records";
import { STANDARD_PERMISSIONS } from "../rights/rights";
import { orgTables } from "../rights/tables";
import { newId } from "../secrets";
import type { Service } from "../service";
import { syncChannels } from "./letting-in";

export interface Blueprint {
  everyone: Capability[] | null;
  /** By the ids that they had, which the overwrites name. */
  roles: (Omit<RoleRecord, "orgId" | "rev" | "archived"> & { id: string })[];
  /** The channels without a category stand under a name of null. */
  categories: { name: string | null; overwrites: Overwrite[]; channels: PlannedChannel[] }[];
}

export type PlannedChannel = { name: string; topic?: string | null } & Partial<ChannelSettings>;

const PLAIN_CHANNEL: ChannelSettings = {
  kind: "PUBLIC",
  voice: false,
  format: "text",
  autoJoin: true,
  categoryId: null,
  position: 0,
  forumTags: [],
  guidelines: null,
  slowmodeSec: 0,
  textOnly: false,
  noGifs: false,
  readOnly: false,
  posterRoleIds: [],
  stage: false,
  speakerIds: [],
  overwrites: [],
};

export function channelSettings(given: Partial<ChannelSettings>): ChannelSettings {
  return { ...PLAIN_CHANNEL, ...given };
}

export function drawBlueprint(service: Service, org: OrgRecord): Blueprint {
  const { roles, categories } = orgTables(service);
  const channels = channelsIn(service, org.id).filter(({ archived }) => !archived);
  const channelsOf = (categoryId: string | null) =>
    channels
      .flatMap(({ name, topic, channel }) =>
        channel?.categoryId === categoryId ? [{ ...channel, name: name ?? "channel", topic }] : [],
      )
      .sort((one, other) => one.position - other.position)
      .map(({ speakerIds, moved, categoryId: _, ...planned }) => ({
        ...planned,
        overwrites: withoutPeople(planned),
      }));
  const known = categories.listBy("orgId", org.id).sort((one, other) => one.position - other.position);
  return openPartOf({
    everyone: org.everyone?.permissions ?? null,
    roles: roles
      .listBy("orgId", org.id)
      .filter((role) => !role.archived)
      .map(({ orgId, rev, archived, ...role }) => ({ ...role, autoAssign: { mode: "none", before: null } })),
    categories: [
      { name: null, overwrites: [], channels: channelsOf(null) },
      ...known.map((category) => {
        const { id, name } = category;
        return { name, overwrites: withoutPeople(category), channels: channelsOf(id) };
      }),
    ],
  });
}

/** Whoever has a template's link isn't to know of channels that are only for some, nor of categories that hold nothing else. */
function openPartOf(plan: Blueprint): Blueprint {
  const everyone = plan.everyone ?? STANDARD_PERMISSIONS;
  const categories = plan.categories.flatMap((category) => {
    const { name, overwrites } = category;
    const channels = category.channels.filter(({ kind = "PUBLIC", overwrites: own = [] }) =>
      isOpenUnder(everyone, kind, [overwrites, own]),
    );
    const isShown = name === null || channels.length > 0 || isOpenUnder(everyone, "PUBLIC", [overwrites]);
    return isShown ? [{ ...category, channels }] : [];
  });
  return { ...plan, categories };
}

function withoutPeople({ overwrites }: Pick<CategoryRecord, "overwrites">): Overwrite[] {
  return overwrites.filter(({ subject }) => memberOfSubject(subject) === null);
}

/** The community has its owner already, who is let into all channels. */
export function build(service: Service, org: OrgRecord, { everyone, roles, categories }: Blueprint): void {
  const tables = orgTables(service);
  const newIds = new Map(roles.map(({ id }) => [id, newId("rol")]));
  const renamed = (overwrites: Overwrite[] = []) =>
    overwrites.map((overwrite) => ({
      ...overwrite,
      subject: newIds.get(overwrite.subject) ?? overwrite.subject,
    }));
  service.store.together(() => {
    if (everyone)
      tables.orgs.update(org.id, { everyone: { permissions: everyone, updatedAt: service.now() } });
    for (const role of roles) {
      const id = newIds.get(role.id) ?? role.id;
      tables.roles.put({
        ...role,
        id,
        name: soundRoleName(role.name),
        orgId: org.id,
        rev: 1,
        archived: false,
      });
    }
    for (const [position, { name, overwrites, channels }] of categories.entries()) {
      const categoryId = name === null ? null : newId("cat");
      if (name !== null && categoryId !== null) {
        tables.categories.put({
          id: categoryId,
          orgId: org.id,
          name,
          position,
          overwrites: renamed(overwrites),
        });
      }
      for (const [place, { name: channelName, topic = null, ...planned }] of channels.entries()) {
        const channel = channelSettings({
          ...planned,
          categoryId,
          position: place,
          overwrites: renamed(planned.overwrites),
          posterRoleIds: (planned.posterRoleIds ?? []).flatMap((id) => newIds.get(id) ?? []),
        });
        const conversation = {
          id: newId("chn"),
          type: "CHANNEL",
          name: channelName,
          topic,
          orgId: org.id,
        } as const;
        openConversation(service, { ...conversation, channel }, []);
      }
    }
    syncChannels(service, org);
  });
}
