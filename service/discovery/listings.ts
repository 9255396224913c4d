/** How a community is found by people who don't know it yet, for those who look after it. */
import * as v from "valibot";
import { signedInUser } from "../accounts/sessions";
import type { Call } from "../http";
import { baseRev, checkBase, revisionOf } from "../list-revisions";
import { log } from "../rights/activity-log";
import { nameChanges } from "../rights/change-names";
import { announceOrg, countPeople } from "../rights/org-members";
import type { OrgRecord } from "../rights/records";
import { demand, standingIn } from "../rights/standing";
import type { Routes } from "../router";
import type { Service } from "../service";
import { isOfficial, LISTED_FROM_MEMBERS, listingObstacle, listingOf, listingTable } from "./listing";

/**
 * Words of letters and digits from any script, joined by spaces or by a single hyphen. "pixel art"
 * and "lo-fi" pass; "a--b" and a tag with a space at either end don't.
 */
const tag = v.pipe(
  v.string(),
  v.maxLength(24),
  v.regex(/^[\p{L}\p{N}]+(?:(?: +|-)[\p{L}\p{N}]+)*$/u),
  v.toLowerCase(),
);
/**
 * A field that is left out stays as it is. A description of nothing but spaces becomes null, so
 * that the community's own is used. Tags are counted before repeats are dropped, so six equal ones
 * are refused although one would remain.
 */
const changesBody = v.partial(
  v.object({
    discoverable: v.boolean(),
    description: v.nullable(
      v.pipe(
        v.string(),
        v.trim(),
        v.maxLength(300),
        v.transform((text) => text || null),
      ),
    ),
    tags: v.pipe(
      v.array(tag),
      v.maxLength(5),
      v.transform((tags) => [...new Set(tags)]),
    ),
    baseRev,
  }),
);

export function listingRoutes(service: Service): Routes {
  // Both routes go through this, so seeing the settings takes the same right as changing them.
  const edited = (call: Call) => {
    const { user } = signedInUser(service, call);
    const { org, rights } = standingIn(service, call.param("org"), user.id);
    demand(rights, "workspace.edit", "Only owners and admins can change the community.");
    return { org, user };
  };
  return {
    "GET /v1/orgs/:org/discovery": (call) => describe(service, edited(call).org),

    "PUT /v1/orgs/:org/discovery": async (call) => {
      // baseRev is taken out here so that it doesn't end up in the stored record. The body is read
      // before the rights, and nothing is awaited from there to the write.
      const { baseRev, ...changes } = await call.json(changesBody);
      const { org, user } = edited(call);
      // Tags are replaced as a whole, so an edit based on an older list could undo somebody
      // else's. The other fields go without this check.
      if (changes.tags) checkBase(baseRev, listingOf(service, org.id).tags);
      service.store.together(() => {
        // Later parts win: what is stored, or the usual values if nothing is, then the changes,
        // then the time. The first change thereby creates a complete record.
        const listing = { ...listingOf(service, org.id), ...changes, updatedAt: service.now() };
        listingTable(service).put(listing);
        log(service, org.id, user.id, { action: "org.discovery", detail: nameChanges(changes) });
      });
      announceOrg(service, org.id);
      return describe(service, org);
    },
  };
}

function describe(service: Service, org: OrgRecord) {
  const { id: _, ...listing } = listingOf(service, org.id);
  const memberCount = countPeople(service, org.id);
  const reason = listingObstacle(service, org, memberCount);
  // tagsRev is made from the tags just read, and a later PUT can send it back as baseRev.
  return {
    ...listing,
    tagsRev: revisionOf(listing.tags),
    listed: reason === null,
    reason,
    memberCount,
    minMembers: LISTED_FROM_MEMBERS,
    communityDescription: org.description,
    official: isOfficial(service, org),
  };
}
