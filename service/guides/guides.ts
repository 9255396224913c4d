/*
 * Replaces a community's guide as a whole, or removes it when the body is null. The route reads
 * the body, checks the rights, and has `checkBase` compare the revision it builds on with the kept
 * guide before it writes. `guideFrom` turns the body into a record, carrying over ids and
 * descriptions from the guide before. The write and its log entry share one `together`, and
 * members are told afterwards.
 */
import * as v from "valibot";
import { GUIDE_LIMITS } from "../../contract/communities/guide-limits";
import { signedInUser } from "../accounts/sessions";
import { ApiFailure } from "../failure";
import { withKeptIds } from "../kept-ids";
import { baseRev, checkBase } from "../list-revisions";
import { visibleName } from "../names";
import { log } from "../rights/activity-log";
import { announceOrg } from "../rights/org-members";
import { demand, standingIn } from "../rights/standing";
import { placeTables } from "../rights/tables";
import type { Routes } from "../router";
import type { Service } from "../service";
import { type GuideRecord, guideTable } from "./guide-records";

/**
 * New items come without an id. The channel can't be null, though `describeGuide` may give null to
 * members.
 */
const item = {
  id: v.optional(v.string()),
  title: v.pipe(visibleName, v.maxLength(GUIDE_LIMITS.title)),
  channelId: v.string(),
};
/**
 * Trimmed before it is measured, so spaces around the text don't count towards the limit.
 */
const text = (longest: number) => v.nullable(v.pipe(v.string(), v.trim(), v.maxLength(longest)));

const guideBody = v.nullable(
  v.object({
    welcome: text(GUIDE_LIMITS.welcome),
    tasks: v.pipe(v.array(v.object(item)), v.maxLength(GUIDE_LIMITS.items)),
    resources: v.pipe(
      v.array(v.object({ ...item, description: v.optional(text(GUIDE_LIMITS.welcome)) })),
      v.maxLength(GUIDE_LIMITS.items),
    ),
    baseRev,
  }),
);

export function guideRoutes(service: Service): Routes {
  const guides = guideTable(service);
  return {
    "PUT /v1/orgs/:org/guide": async (call) => {
      const guide = await call.json(guideBody);
      const { user } = signedInUser(service, call);
      const { org, rights } = standingIn(service, call.param("org"), user.id);
      demand(rights, "workspace.edit", "Only owners and admins can change the guide.");
      checkBase(guide?.baseRev, guides.get(org.id) ?? null);
      service.store.together(() => {
        // `guideFrom` may still refuse a channel here, which happens before anything is put or
        // logged.
        if (guide) guides.put(guideFrom(service, org.id, guide));
        else guides.remove(org.id);
        log(service, org.id, user.id, { action: "org.update", detail: "guide" });
      });
      announceOrg(service, org.id);
      return { ok: true };
    },
  };
}

type GuideBody = NonNullable<v.InferOutput<typeof guideBody>>;

function guideFrom(service: Service, orgId: string, { welcome, tasks, resources }: GuideBody): GuideRecord {
  for (const { channelId } of [...tasks, ...resources]) checkChannel(service, orgId, channelId);
  const before = guideTable(service).get(orgId);
  // A welcome of spaces alone arrives trimmed to nothing and is kept as null.
  return {
    id: orgId,
    welcome: welcome || null,
    tasks: withKeptIds(tasks, before?.tasks ?? [], "task"),
    resources: withKeptIds(resources, before?.resources ?? [], "resource").map((resource) => {
      // Pages that don't know of descriptions leave them as they are.
      const known = before?.resources.find(({ id }) => id === resource.id)?.description ?? null;
      // A missing description keeps the one known under this id, while an explicit null clears it.
      return { ...resource, description: resource.description === undefined ? known : resource.description };
    }),
  };
}

/**
 * A channel of another community gets the same answer as one that is gone. Archived ones pass.
 */
function checkChannel(service: Service, orgId: string, channelId: string): void {
  if (placeTables(service).conversations.get(channelId)?.orgId === orgId) return;
  throw new ApiFailure(404, "not_found", "One of these channels isn't there any more.");
}
