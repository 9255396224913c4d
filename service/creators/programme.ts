/** The programme for creators who show Vantro to others: joining it, and sending what one has made. */
import * as v from "valibot";
import { CREATOR_LIMITS, CREATOR_PLATFORMS, POST_LINK } from "../../contract/accounts/creator-platforms";
import { signedInUser } from "../accounts/sessions";
import { ApiFailure } from "../failure";
import type { Routes } from "../router";
import { newId } from "../secrets";
import type { Service } from "../service";
import { type Application, type CreatorPost, creatorTables, isVerifiedCreator } from "./creator-records";
import { newApplication } from "./verification";

const MOST_VIEWS = 99_999_999_999;

const postBody = v.object({
  url: v.pipe(v.string(), v.trim(), v.maxLength(CREATOR_LIMITS.link), v.regex(POST_LINK), v.url()),
  platform: v.picklist(CREATOR_PLATFORMS),
  views: v.nullish(v.pipe(v.number(), v.integer(), v.minValue(0), v.maxValue(MOST_VIEWS)), null),
});

export function programmeRoutes(service: Service): Routes {
  const { programme, programmeOf, posts, postsOf } = creatorTables(service);
  const latest = (userId: string) => programmeOf.list({ userId }, { descending: true, limit: 1 })[0];
  return {
    "GET /v2/creators/program": (call) => {
      const { user } = signedInUser(service, call);
      const application = latest(user.id);
      const verified = isVerifiedCreator(service, user.id);
      return {
        steps: {
          verified,
          applied: application !== undefined,
          approved: verified && application?.status === "approved",
        },
        application: application ? describeApplication(application) : null,
        posts: postsOf.list({ userId: user.id }, { descending: true }).map(describePost),
      };
    },

    "POST /v2/creators/program/apply": (call) => {
      const { user } = signedInUser(service, call);
      if (!isVerifiedCreator(service, user.id)) {
        throw new ApiFailure(403, "not_verified", "Verify your channel first.");
      }
      const known = latest(user.id);
      // Asked for again, what waits or is granted stays as it is.
      if (known && known.status !== "rejected") return { application: describeApplication(known) };
      const application = programme.put({ id: newId("crp"), ...newApplication(service, user.id) });
      return { application: describeApplication(application) };
    },

    "POST /v2/creators/posts": async (call) => {
      const post = await call.json(postBody);
      const { user } = signedInUser(service, call);
      if (latest(user.id)?.status !== "approved") {
        throw new ApiFailure(403, "not_in_programme", "Join the creator programme first.");
      }
      const known = postsOf.list({ userId: user.id }).find(({ url }) => url === post.url);
      if (known) return { post: describePost(known) };
      const undecided = { counted: false, rewardNote: null, reviewedAt: null };
      const made = { ...post, ...undecided, id: newId("crt"), userId: user.id, createdAt: service.now() };
      return { post: describePost(posts.put(made)) };
    },
  };
}

export function describeApplication({ id, status, reason, createdAt, reviewedAt }: Application) {
  return { id, status, reason, createdAt, reviewedAt };
}

export function describePost(post: CreatorPost) {
  const { id, url, platform, views, counted, rewardNote, createdAt, reviewedAt } = post;
  return { id, url, platform, views, counted, rewardNote, createdAt, reviewedAt };
}
