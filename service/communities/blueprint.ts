/**
 * The plan of a community: its roles, categories and channels with what they permit, and nobody's words or names.
 * Communities are started from one.
 */
import { soundRoleName } from "../../contract/accounts/name-rules";
import { openConversation } from "../conversations/membership";
import type { Capability } from "../rights/capabilities";
import { channelsIn } from "../rights/org-members";
import type { CategoryRecord, ChannelSettings, OrgRecord, Overwrite, RoleRecord } from "../rights/records";
import { orgTables } from "../rights/tables";
import { newId } from "../secrets";
import type { Service } from "../service";
import { syncChannels } from "./membership";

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
  // Private channels are for the people in them, who don't come along: whoever has a template's link isn't to know of them.
  const channels = channelsIn(service, org.id).filter(
    ({ archived, channel }) => !archived && channel?.kind !== "PRIVATE",
  );
  const channelsOf = (categoryId: string | null) =>
    channels
      .flatMap(({ name, topic, channel }) =>
        channel?.categoryId === categoryId ? [{ ...channel, name: name ?? "channel", topic }] : [],
      )
      .sort((one, other) => one.position - other.position)
      .map(({ speakerIds, categoryId: _, ...planned }) => ({
        ...planned,
        overwrites: withoutPeople(planned),
      }));
  const known = categories.listBy("orgId", org.id).sort((one, other) => one.position - other.position);
  return {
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
  };
}

function withoutPeople({ overwrites }: Pick<CategoryRecord, "overwrites">): Overwrite[] {
  return overwrites.filter(({ subject }) => !subject.startsWith("user:"));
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
