/** Keeping people out of a community, or out of its voice channels, until somebody lifts it. */
import * as v from "valibot";
import { signedInUser } from "../accounts/sessions";
import type { Call } from "../http";
import { log } from "../rights/activity-log";
import { announceOrg, leaveOrg } from "../rights/org-members";
import { type BanKind, type BanRecord, ban, bansIn, liftBan } from "../rights/sanctions";
import { demand, type Standing, standingIn } from "../rights/standing";
import type { Routes } from "../router";
import type { Service } from "../service";
import { withdrawApplicationsOf } from "./applications";
import { checkSubject, reason } from "./subject";
import { tellModerators } from "./telling";

/**
 * Serves bans and voice bans alike.
 */
const banBody = v.object({ userId: v.string(), reason });

export function banRoutes(service: Service): Routes {
  // Each route here goes through this, directly or by lift, so the sign-in and the right to ban
  // are checked in one place.
  const moderator = (call: Call): Standing => {
    const { user } = signedInUser(service, call);
    const standing = standingIn(service, call.param("org"), user.id);
    demand(standing.rights, "members.ban", "You can't ban people from this community.");
    return standing;
  };
  // Shared by both kinds of ban; the caller passes the action for the log and tells the people
  // concerned.
  const lift = (call: Call, kind: BanKind, action: string): Standing => {
    const standing = moderator(call);
    const { org, userId } = standing;
    const target = call.param("user");
    service.store.together(() => {
      // An entry is logged only if liftBan reports that there was something to lift. Lifting a ban
      // twice still succeeds, but leaves no second entry.
      if (liftBan(service, kind, org.id, target)) log(service, org.id, userId, { action, target });
    });
    return standing;
  };
  // Records that describeBan answers with null drop out of the list.
  const describeAll = (kind: BanKind, orgId: string) =>
    bansIn(service, kind, orgId).flatMap((record) => describeBan(service, record) ?? []);

  return {
    "GET /v1/orgs/:org/bans": (call) => ({ bans: describeAll("bans", moderator(call).org.id) }),

    "POST /v1/orgs/:org/bans": async (call) => {
      const { userId, reason } = await call.json(banBody);
      const standing = moderator(call);
      const { org } = standing;
      // Has to pass before the store step, which starts with the ban itself.
      checkSubject(service, standing, userId);
      // The ban, the end of a pending application, the leaving and the log entry belong together.
      // Without the withdrawal, moderators would still find a banned person among those who wait.
      service.store.together(() => {
        ban(service, "bans", { orgId: org.id, userId, reason, bannedBy: standing.userId });
        withdrawApplicationsOf(service, org.id, userId);
        leaveOrg(service, org.id, userId);
        log(service, org.id, standing.userId, { action: "member.ban", target: userId, detail: reason });
      });
      announceOrg(service, org.id);
      // The person has left by now, so they are told directly. The reason sent is a fixed word;
      // what the moderator wrote isn't passed on in this message.
      service.realtime.sendToUsers([userId], { t: "org.deleted", orgId: org.id, reason: "banned" });
      tellModerators(service, org, "members.ban", "org.applications");
      return { ok: true };
    },

    "DELETE /v1/orgs/:org/bans/:user": (call) => {
      const { org } = lift(call, "bans", "member.unban");
      // Sent even if there was no ban to lift.
      tellModerators(service, org, "members.ban", "org.applications");
      return { ok: true };
    },

    "GET /v1/orgs/:org/voice-bans": (call) => ({
      voiceBans: describeAll("voice-bans", moderator(call).org.id),
    }),

    "POST /v1/orgs/:org/voice-bans": async (call) => {
      const { userId, reason } = await call.json(banBody);
      const standing = moderator(call);
      const { org } = standing;
      checkSubject(service, standing, userId);
      service.store.together(() => {
        // Unlike a full ban, this leaves membership and a pending application alone.
        ban(service, "voice-bans", { orgId: org.id, userId, reason, bannedBy: standing.userId });
        log(service, org.id, standing.userId, { action: "member.voice_ban", target: userId, detail: reason });
      });
      tellOfVoice(service, standing, userId);
      return { voiceBans: describeAll("voice-bans", org.id) };
    },

    "DELETE /v1/orgs/:org/voice-bans/:user": (call) => {
      const standing = lift(call, "voice-bans", "member.voice_unban");
      // The voice list is returned after the lifting, so it no longer holds this person.
      tellOfVoice(service, standing, call.param("user"));
      return { voiceBans: describeAll("voice-bans", standing.org.id) };
    },
  };
}

/** Only the person's own pages show otherwise what they may do in voice channels. */
function tellOfVoice(service: Service, { org }: Standing, userId: string): void {
  // Goes to the one person and not through announceOrg, as the list of members hasn't changed.
  service.realtime.sendToUsers([userId], { t: "org.updated" });
  tellModerators(service, org, "members.ban", "org.applications");
}

/** Null for somebody who has left the service. */
function describeBan(service: Service, { userId, reason, bannedAt, bannedBy }: BanRecord) {
  const user = service.users.get(userId);
  if (!user) return null;
  const { displayName, username } = user;
  // Undefined when the moderator's account is gone; the ban is still listed, with the id.
  const bannedByName = service.users.get(bannedBy)?.displayName;
  return { userId, displayName, username, reason, bannedAt, bannedBy, bannedByName };
}
