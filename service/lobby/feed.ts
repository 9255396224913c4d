/** The address through which outside programs post to a community's front page. It is told once and never again. */
import { ApiFailure } from "../failure";
import { log } from "../rights/activity-log";
import { checkMayBeHeard } from "../rights/holds";
import { announceOrg } from "../rights/org-members";
import { Standings } from "../rights/standing";
import type { Routes } from "../router";
import { digest, newToken } from "../secrets";
import type { Service } from "../service";
import { feedItemOf, feedPostBody } from "./feed-body";
import { type FeedRecord, lobbyTables } from "./lobby-records";
import { editedOrg } from "./rights";

/**
 * Counted by address and not by community, so a new address starts with a count of its own.
 */
const POSTS = { times: 30, withinMs: 60_000 };
const MOST_KEPT = 20;

/**
 * The first two routes ask for a signed-in editor. The third asks for nothing but the token and
 * then goes by the rights of the person to whom the address was given.
 */
export function feedRoutes(service: Service): Routes {
  const { feeds, posts, postsOf } = lobbyTables(service);
  const end = (orgId: string) => feeds.removeWhere((feed) => feed.orgId === orgId);
  return {
    "POST /v1/orgs/:org/lobby/feed": (call) => {
      const { org, userId } = editedOrg(service, call);
      const token = newToken();
      service.store.together(() => {
        // Has to come before the new address is put: it removes by community and would take the
        // new one too.
        end(org.id);
        // Only the digest is stored. A post's token is digested in the same way to find this
        // record.
        const address = { id: digest(token), orgId: org.id, givenTo: userId };
        feeds.put({ ...address, createdAt: service.now(), lastPostAt: null });
        log(service, org.id, userId, { action: "org.lobby", detail: "feed address made" });
      });
      return { token, feed: describeFeed(service, org.id) };
    },

    "DELETE /v1/orgs/:org/lobby/feed": (call) => {
      const { org, userId } = editedOrg(service, call);
      service.store.together(() => {
        // Only the address goes. What was posted through it stays on the page.
        end(org.id);
        log(service, org.id, userId, { action: "org.lobby", detail: "feed address deleted" });
      });
      return { feed: null };
    },

    "POST /v1/lobby-feed/:token": async (call) => {
      // The body is awaited before the address is looked up. Nothing is awaited after that, so the
      // address can't end between the check and the post.
      const body = await call.json(feedPostBody);
      const feed = feeds.get(digest(call.param("token")));
      if (!feed) throw new ApiFailure(404, "not_found", "There is no feed at this address.");
      checkMaySpeak(service, feed);
      const { orgId } = feed;
      const post = service.store.together(() => {
        const postedAt = service.now();
        const id = service.store.nextNumber("lobby posts");
        feeds.update(feed.id, { lastPostAt: postedAt });
        // Makes room for the post that follows. With posts 1 to 20 kept, the newest 19 end at 2,
        // so 1 is removed and the new one makes twenty again. With fewer than that, nothing is
        // older than the last one listed.
        const [oldestKept] = postsOf.list({ orgId }, { limit: MOST_KEPT - 1, descending: true }).slice(-1);
        if (oldestKept) postsOf.removeAll({ orgId }, { before: { id: oldestKept.id } });
        return posts.put({ ...feedItemOf(body), id, orgId, postedAt });
      });
      announceOrg(service, orgId);
      return { id: String(post.id) };
    },
  };
}

/** Whoever was given the address and has lost the right to it can't go on speaking for the community. */
function checkMaySpeak(service: Service, { id, orgId, givenTo }: FeedRecord): void {
  // Looked up anew for each post. Having no standing in the community counts as lacking the right.
  if (!new Standings(service, givenTo).in(orgId)?.rights.has("workspace.edit")) {
    const message =
      "Whoever was given this address doesn't manage the community any more. Ask for a new one.";
    throw new ApiFailure(403, "forbidden", message);
  }
  checkMayBeHeard(service, orgId, givenTo);
  // Comes last, so that a post refused for want of rights doesn't use up the allowance.
  service.limits.attempt(`lobby feed ${id}`, POSTS);
}

export function describeFeed(service: Service, orgId: string) {
  // There is at most one, because making an address ends the earlier one. Its digest and its
  // holder are left out of the answer.
  const [feed] = lobbyTables(service).feeds.listBy("orgId", orgId);
  return feed ? { createdAt: feed.createdAt, lastPostAt: feed.lastPostAt } : null;
}

/** The newest first. */
export function describePosts(service: Service, orgId: string) {
  const kept = lobbyTables(service).postsOf.list({ orgId }, { descending: true });
  return kept.map(({ orgId: _, id, ...post }) => ({ id: String(id), ...post }));
}
