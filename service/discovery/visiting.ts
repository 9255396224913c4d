/** Looking into a public community before one is in it, and coming in where the door is open. */
import { signedInUser } from "../accounts/sessions";
import { MOST_CHANNELS } from "../communities/channels";
import { describeOrg } from "../communities/describe-org";
import { joinOrg } from "../communities/membership";
import { ApiFailure } from "../failure";
import type { Call } from "../http";
import { lastApplication, questionsOf } from "../moderation/applications";
import { demandRoom } from "../org-limits";
import { membershipOf } from "../rights/access";
import { log } from "../rights/activity-log";
import { dismissGuests } from "../rights/guests";
import { checkMayJoin, lockAgainstRaid } from "../rights/newcomers";
import { isOpenToNewcomers } from "../rights/open-channels";
import { announceOrg, channelsIn, countPeople } from "../rights/org-members";
import type { ChannelSettings, ConversationRecord, OrgRecord } from "../rights/records";
import { safetyOf } from "../rights/safety";
import { isBanned } from "../rights/sanctions";
import { Standings, standingIn } from "../rights/standing";
import { orgTables } from "../rights/tables";
import type { Routes } from "../router";
import type { Service } from "../service";
import { listingOf } from "./listing";

export function visitingRoutes(service: Service): Routes {
  // Lets in members of the community, and everybody if it is public. A private community and one
  // that doesn't exist get the same 404, so an outsider can't tell them apart.
  const visit = (call: Call) => {
    const { user } = signedInUser(service, call);
    // Has to come before the standing is read, so that isIn holds for the time after guests were
    // dismissed.
    dismissGuests(service);
    const org = orgTables(service).orgs.get(call.param("org"));
    const isIn = org !== undefined && new Standings(service, user.id).in(org.id) !== null;
    if (org && (isIn || org.visibility === "public")) return { org, isIn, userId: user.id };
    throw new ApiFailure(404, "not_found", "That community isn't open to visitors any more.");
  };
  return {
    "GET /v1/communities/:org/preview": (call) => {
      const { org, isIn, userId } = visit(call);
      const application = lastApplication(service, org.id, userId);
      // A ban doesn't prevent the preview; it is reported in it. Of the application, only id,
      // status and time are passed on.
      return {
        community: describeForVisitors(service, org),
        channels: describeOpenChannels(service, org, isIn ? userId : null),
        joined: isIn,
        banned: isBanned(service, "bans", org.id, userId),
        application: application && {
          id: application.id,
          status: application.status,
          createdAt: application.createdAt,
        },
      };
    },

    "POST /v1/communities/:org/join": (call) => {
      const { org, isIn, userId } = visit(call);
      // Joining again is no error: a member skips every check in join and gets the community back,
      // with alreadyMember true.
      if (!isIn) join(service, org, userId);
      // The standing is read anew after the join, when a newcomer has one. isIn still tells how
      // things were before.
      return { org: describeOrg(service, standingIn(service, org.id, userId)), alreadyMember: isIn };
    },
  };
}

/**
 * All the demands come before anything is written, and the first that fails decides what the
 * person is told.
 */
function join(service: Service, org: OrgRecord, userId: string): void {
  checkMayJoin(service, org.id, userId);
  // Comes before the join policy, so where there are questions, the person is sent to apply and
  // isn't told that the community is invite-only.
  if (questionsOf(service, org)) {
    throw new ApiFailure(403, "application_needed", "This community wants to know you first. Apply to join.");
  }
  if (org.joinPolicy !== "open") {
    const message = "This community is invite-only. Ask a member for an invitation.";
    throw new ApiFailure(403, "invite_only", message);
  }
  demandRoom(service, org.id, "members", { used: () => countPeople(service, org.id) });
  // The membership and its log entry belong together, so they are written as one step. The raid
  // check and the announcement follow once both are there.
  service.store.together(() => {
    joinOrg(service, org, { userId });
    log(service, org.id, userId, { action: "invite.accept", detail: "Discover" });
  });
  // Whoever has just joined is in already, whatever this decides. A lock can only affect those who
  // come later.
  lockAgainstRaid(service, org.id);
  announceOrg(service, org.id);
}

/**
 * The fields are picked by name, so something new in the community's record isn't shown to
 * outsiders until it is added here.
 */
function describeForVisitors(service: Service, org: OrgRecord) {
  const { id, name, description, createdAt, photoRev, accent, bannerRev, kind, visibility, joinPolicy } = org;
  // Either can be null. The answer has the later of the two: a pause until 500 and a lock until
  // 900 give 900. With neither, the 0 is turned back into null.
  const { invitesPausedUntil, lockedUntil } = safetyOf(service, id);
  return {
    id,
    name,
    description: description ?? listingOf(service, id).description,
    createdAt,
    photoRev,
    accent,
    bannerRev,
    kind,
    visibility,
    joinPolicy,
    rules: org.rules,
    memberCount: countPeople(service, id),
    // To those outside, it makes no difference why nobody comes in.
    invitesPausedUntil: Math.max(invitesPausedUntil ?? 0, lockedUntil ?? 0) || null,
    joinQuestions: questionsOf(service, org),
  };
}

/** What every new member will see, without any role. Members may have been shut out of some of it. */
function describeOpenChannels(service: Service, org: OrgRecord, memberId: string | null) {
  const tables = orgTables(service);
  // Without a member id these standings aren't consulted, because isOpen stops at its null check.
  const standings = new Standings(service, memberId ?? "");
  // The first condition holds for everybody. The second can only take channels away from a member,
  // so a private channel that they are in doesn't appear here either.
  const isOpen = (conversation: ConversationRecord, channel: ChannelSettings) =>
    isOpenToNewcomers(tables, org, channel) &&
    (memberId === null || standings.sees(conversation, membershipOf(service, conversation.id, memberId)));
  // Makes one number of two, with the category's position counting first. If MOST_CHANNELS were
  // 500, position 3 in the category at 1 would give 503. Channels without a category use -1 and
  // get -497, ahead of all categories from 0 on. This needs positions below MOST_CHANNELS.
  const placeOf = ({ categoryId, position }: ChannelSettings) => {
    const category = categoryId === null ? undefined : tables.categories.get(categoryId);
    return (category?.position ?? -1) * MOST_CHANNELS + position;
  };
  // The channel's settings are carried along for the sort, and only kind, voice and format of them
  // are left in the answer.
  return channelsIn(service, org.id)
    .flatMap((conversation) => {
      // Filtering and picking happen in one step, so that TypeScript knows that channel is present
      // in what remains.
      const { id, name, topic, archived, channel } = conversation;
      return !archived && channel && isOpen(conversation, channel) ? [{ id, name, topic, channel }] : [];
    })
    .sort((one, other) => placeOf(one.channel) - placeOf(other.channel))
    .map(({ channel: { kind, voice, format }, ...channel }) => ({ ...channel, kind, voice, format }));
}
