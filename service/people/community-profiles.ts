/** What people say of themselves in one community, in place of what they say everywhere. */
import * as v from "valibot";
import { colour, list, text } from "../../contract/reading/record";
import { signedInUser } from "../accounts/sessions";
import { ApiFailure } from "../failure";
import { removeLater } from "../leftovers";
import { checkMayBeHeard } from "../rights/holds";
import { orgMemberId, standingIn } from "../rights/standing";
import { orgTables } from "../rights/tables";
import type { Routes } from "../router";
import type { Service } from "../service";
import { announcePerson } from "./announce";
import { sightOf } from "./sight";

/** Null follows the profile that everybody sees. */
const overrides = v.object({
  aboutMe: v.nullable(text(300)),
  pronouns: v.nullable(text(40)),
  theme: v.nullable(v.pipe(list(colour, 2), v.minLength(1))),
});

/**
 * baseRev is the revision the page had when editing began, 0 if nothing was saved yet.
 */
const saveBody = v.object({ baseRev: v.pipe(v.number(), v.integer()), profile: overrides });

interface CommunityProfileRecord extends v.InferOutput<typeof overrides> {
  /** The community's and the user's. */
  id: string;
  userId: string;
  /**
   * Goes up by one with each save. A missing record counts as 0.
   */
  rev: number;
}

function profileTable({ store }: Service) {
  const profiles = store.largeTable<CommunityProfileRecord>("community_profiles");
  // inOrder serves the removal of a whole community, which needs a range of ids; profilesOf finds
  // one person's profiles across communities.
  return { profiles, profilesOf: profiles.index("userId"), inOrder: profiles.index("id") };
}

export function communityProfileRoutes(service: Service): Routes {
  const { profiles } = profileTable(service);
  // What one viewer gets to see of a member's profile. Without a record it answers with revision 0
  // and nulls, so a page can send that 0 back with the first save. A viewer for whom isBlocked
  // holds gets an empty profile, and the bio setting decides about aboutMe alone, not about
  // pronouns or theme.
  const describe = (orgId: string, userId: string, viewerId: string) => {
    const {
      rev = 0,
      aboutMe = null,
      pronouns = null,
      theme = null,
    } = profiles.get(orgMemberId(orgId, userId)) ?? {};
    const { isBlocked, sees } = sightOf(service, userId, viewerId);
    const profile = isBlocked ? {} : { aboutMe: sees("bio") ? aboutMe : null, pronouns, theme };
    return { orgId, userId, rev, own: userId === viewerId, profile };
  };
  return {
    "GET /v1/orgs/:org/members/:user/profile": (call) => {
      const { user } = signedInUser(service, call);
      const { org } = standingIn(service, call.param("org"), user.id);
      const userId = call.param("user");
      // standingIn has looked at the viewer; this looks at the person asked about, who may have no
      // membership even though the viewer has one.
      if (!orgTables(service).members.get(orgMemberId(org.id, userId))) {
        throw new ApiFailure(404, "not_found", "That person isn't in this community.");
      }
      return describe(org.id, userId, user.id);
    },

    "PUT /v1/orgs/:org/members/:user/profile": async (call) => {
      // The body is awaited before anything is looked up. From here to the put nothing else is
      // awaited, so no other request can slip in between reading the revision and writing the
      // next. An await in between would let two devices both pass the check.
      const { baseRev, profile } = await call.json(saveBody);
      const { user } = signedInUser(service, call);
      const { org } = standingIn(service, call.param("org"), user.id);
      if (call.param("user") !== user.id) {
        throw new ApiFailure(403, "forbidden", "People write their own profiles.");
      }
      checkMayBeHeard(service, org.id, user.id);
      const id = orgMemberId(org.id, user.id);
      const rev = profiles.get(id)?.rev ?? 0;
      // With the record at 3, a page that still has 2 is refused, and so is one that claims 4.
      // Otherwise the later device would silently overwrite the earlier one.
      if (baseRev !== rev) {
        const message = "Your profile in this community was changed on another device.";
        throw new ApiFailure(409, "stale_profile", message);
      }
      // The new values replace the record as a whole: a null here drops the earlier override.
      profiles.put({ ...profile, id, userId: user.id, rev: rev + 1 });
      announcePerson(service, user.id);
      return describe(org.id, user.id, user.id);
    },
  };
}

/** For an account that ends. */
export function removeCommunityProfiles(service: Service, userId: string): void {
  const { profiles, profilesOf } = profileTable(service);
  for (const { id } of profilesOf.list({ userId })) profiles.remove(id);
}

/** For a community that ends. Its id begins those of its profiles. */
export function removeCommunityProfilesOf(service: Service, orgId: string): void {
  // Covers the ids that begin with this community's: from the one with an empty user id up to the
  // one with the highest code point there is, which sorts after any real user id. It depends on
  // orgMemberId putting the community first.
  const range = { after: { id: orgMemberId(orgId, "") }, before: { id: orgMemberId(orgId, "\u{10FFFF}") } };
  removeLater(service, profileTable(service).inOrder, {}, range);
}
