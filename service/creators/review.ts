/** The staff's side: what creators have sent, what the service found at their channels, and the decisions. */
import * as v from "valibot";
import { signedInAdministrator } from "../accounts/administrators";
import { ApiFailure } from "../failure";
import type { Call } from "../http";
import { visibleWords } from "../names";
import { announcePerson } from "../people/announce";
import { answerPicture, removePicture } from "../pictures";
import { tellOwner } from "../points/wallets";
import type { Routes } from "../router";
import type { Service } from "../service";
import type { LargeTable } from "../store/large-table";
import { findChannel } from "./channels";
import { type Application, type ChannelApplication, creatorTables } from "./creator-records";
import { describeApplication, describePost } from "./programme";
import { codeLineOf, describeChannel, isNamedLike, RULES } from "./verification";

/**
 * Builds the handlers with which administrators see pending channel and programme applications
 * along with recent links, and decide on them. The list joins each record with its owner's current
 * username, and channels also with checks that `lookAt` makes anew on each request. Both kinds of
 * application go through `decide`, which takes the table as an argument so that one set of rules
 * holds for both. Links have no such one-way decision: they can be marked again and again.
 */
const reason = v.pipe(visibleWords, v.maxLength(500));
/**
 * A rejection has to bring its reason. With an approval a reason is dropped, because `v.object`
 * keeps only the keys it names.
 */
const decisionBody = v.variant("status", [
  v.object({ status: v.literal("approved") }),
  v.object({ status: v.literal("rejected"), reason }),
]);
/**
 * A missing note becomes null, not an absent key, so a change sent without one also clears the
 * note that was there.
 */
const postBody = v.object({ counted: v.boolean(), rewardNote: v.nullish(reason, null) });

export function reviewRoutes(service: Service): Routes {
  const { channels, channelsIn, programme, programmeIn, posts, postsByAge } = creatorTables(service);
  const named = (userId: string) => service.users.get(userId)?.username ?? null;

  const decide = async <Kind extends Application>(call: Call, table: LargeTable<Kind>) => {
    // The body is awaited before anything is looked up. From here to the write nothing else
    // awaits, so no other request in this process can decide the same application in between.
    const decision = await call.json(decisionBody);
    signedInAdministrator(service, call);
    const application = table.get(call.param("id"));
    if (!application) throw new ApiFailure(404, "not_found", "That application isn't there any more.");
    // Sending the same decision twice is harmless, but the first one stands: a second rejection
    // with another reason gets the stored reason back. Only the opposite decision runs into the
    // 409 below.
    if (application.status === decision.status) return application;
    if (application.status !== "pending") {
      throw new ApiFailure(409, "already_decided", "Somebody else has decided this meanwhile.");
    }
    // The order of the spreads matters: `reason: null` comes first, so an approval ends up with
    // null while a rejection puts its own reason over it.
    const decided = { ...application, reason: null, ...decision, reviewedAt: service.now() };
    service.store.together(() => {
      table.put(decided);
      removePicture(service, application.id);
    });
    announcePerson(service, application.userId);
    return decided;
  };

  return {
    "GET /v1/admin/creators": (call) => {
      signedInAdministrator(service, call);
      const waiting = { status: "pending" } as const;
      return {
        channels: channelsIn.list(waiting).map((application) => ({
          ...describeChannel(application),
          username: named(application.userId),
          found: lookAt(service, application),
        })),
        programme: programmeIn.list(waiting).map((application) => {
          return { ...describeApplication(application), username: named(application.userId) };
        }),
        posts: postsByAge.list({}, { descending: true, limit: 200 }).map((post) => {
          return { ...describePost(post), username: named(post.userId) };
        }),
      };
    },

    "GET /v1/admin/creators/channels/:id/proof": (call) => {
      signedInAdministrator(service, call);
      // Only the id of a channel application gets as far as the picture, so this route can't be
      // used to fetch another kind of picture by its id.
      if (!channels.get(call.param("id"))) throw new ApiFailure(404, "not_found", "There is no picture.");
      return answerPicture(service, call.param("id"));
    },

    "PATCH /v1/admin/creators/channels/:id": async (call) => ({
      application: describeChannel(await decide(call, channels)),
    }),

    "PATCH /v1/admin/creators/programme/:id": async (call) => ({
      application: describeApplication(await decide(call, programme)),
    }),

    "PATCH /v1/admin/creators/posts/:id": async (call) => {
      const decision = await call.json(postBody);
      signedInAdministrator(service, call);
      const post = posts.get(call.param("id"));
      if (!post) throw new ApiFailure(404, "not_found", "That link isn't there any more.");
      const reviewed = posts.update(post.id, { ...decision, reviewedAt: service.now() });
      tellOwner(service, post.userId);
      return { post: describePost(reviewed) };
    },
  };
}

/** Null where there is no such channel. */
function lookAt(service: Service, { userId, platform, link, channelName }: ChannelApplication) {
  const channel = findChannel(service, platform, link);
  const user = service.users.get(userId);
  // A missing user gives null too, since the code line and the names are worked out from the
  // user's record as it is now.
  if (!channel || !user) return null;
  // The whole code line has to be in the bio, in the same case and with its hyphens, but other
  // text may surround it. Exactly 1000 followers are enough.
  return {
    hasCodeLine: channel.bio.includes(codeLineOf(user)),
    hasFollowers: channel.followers >= RULES.minFollowers,
    isNamedAlike: isNamedLike(user, channelName),
  };
}
