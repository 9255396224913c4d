/** Pauses, locks and what a community asks of newcomers, as its moderators set them. */
import * as v from "valibot";
import { DAY_MS, HOUR_MS } from "../../contract/time/durations";
import { signedInUser } from "../accounts/sessions";
import type { Call } from "../http";
import { moment } from "../moment";
import { log } from "../rights/activity-log";
import type { Capability } from "../rights/capabilities";
import { announceOrg } from "../rights/org-members";
import { changeSafety, type SafetyRecord, safetyOf, safetySettings } from "../rights/safety";
import { demand, type Standing, standingIn } from "../rights/standing";
import type { Routes } from "../router";
import type { Service } from "../service";
import { inUtc } from "./moments";

/**
 * The keys have to match the durations that lockBody accepts, since the lock route looks its value
 * up here without a fallback.
 */
const LOCKS = { "15m": HOUR_MS / 4, "1h": HOUR_MS, "8h": 8 * HOUR_MS, "1d": DAY_MS } as const;

/**
 * A field left out stays out of the changes, while null is a value of its own and ends the pause.
 */
const securityBody = v.partial(
  v.object({
    invitesPausedUntil: v.nullable(moment),
    dmsPausedUntil: v.nullable(moment),
    activityAlerts: v.boolean(),
  }),
);
const safetyBody = v.partial(
  v.object({
    verificationLevel: v.picklist(["none", "low", "medium", "high"]),
    newAccountGate: v.picklist(["off", "10m", "1h", "1d", "7d"]),
    raidProtection: v.boolean(),
  }),
);
const lockBody = v.object({ duration: v.nullable(v.picklist(["15m", "1h", "8h", "1d"])) });

export function safetyRoutes(service: Service): Routes {
  // Establishes who calls and their standing in the community, but demands no capability. Each
  // route has to do that itself or go through protector.
  const open = (call: Call): Standing => {
    const { user } = signedInUser(service, call);
    return standingIn(service, call.param("org"), user.id);
  };
  /** In a hurry, those who may ban people can close the community as well. */
  const protector = (call: Call): Standing => {
    const standing = open(call);
    // Whoever may edit the workspace passes by that right. Everybody else is measured against
    // members.ban, so either of the two is enough.
    const capability: Capability = standing.rights.has("workspace.edit") ? "workspace.edit" : "members.ban";
    demand(standing.rights, capability, "You can't change the safety of this community.");
    return standing;
  };
  // The one way by which these routes write. The log entry describes the changes as requested, not
  // how they differ from the old settings, so setting a value again is logged as well.
  const change = (
    { org, userId }: Standing,
    action: string,
    changes: Partial<SafetyRecord>,
  ): SafetyRecord => {
    const changed = service.store.together(() => {
      log(service, org.id, userId, { action, detail: describeChange(changes) });
      return changeSafety(service, org.id, changes);
    });
    // Comes after the settings are stored, so members who ask again on hearing it get the new
    // values.
    announceOrg(service, org.id);
    return changed;
  };
  return {
    "GET /v1/orgs/:org/safety": (call) => safetySettings(safetyOf(service, protector(call).org.id)),

    "PUT /v1/orgs/:org/safety": async (call) => {
      const changes = await call.json(safetyBody);
      const standing = open(call);
      // Stricter than protector: members.ban alone isn't enough for these settings.
      demand(standing.rights, "workspace.edit", "Only owners and admins can change who may post and join.");
      return safetySettings(change(standing, "org.safety", changes));
    },

    "PUT /v1/orgs/:org/security": async (call) => {
      const changes = await call.json(securityBody);
      const changed = change(protector(call), "org.security", changes);
      const { invitesPausedUntil, dmsPausedUntil, activityAlerts } = changed;
      return { invitesPausedUntil, dmsPausedUntil, activityAlerts };
    },

    "PUT /v1/orgs/:org/lock": async (call) => {
      const { duration } = await call.json(lockBody);
      // Null passes through `&&` unchanged and unlocks. "15m" becomes the service's present time
      // plus a quarter of an hour.
      const lockedUntil = duration && service.now() + LOCKS[duration];
      const action = duration ? "org.lock" : "org.unlock";
      // Locking and unlocking both clear lockReason, so no earlier reason outlives the change.
      change(protector(call), action, { lockedUntil, lockReason: null });
      return { lockedUntil, lockReason: null };
    },
  };
}

/**
 * The words used for each setting in the activity log. A setting without an entry is silently left
 * out there, as happens with lockReason.
 */
const NAMES: Readonly<Record<string, string>> = {
  invitesPausedUntil: "joining paused",
  dmsPausedUntil: "new direct messages paused",
  activityAlerts: "activity alerts",
  verificationLevel: "verification level",
  newAccountGate: "new accounts",
  raidProtection: "raid protection",
  lockedUntil: "locked",
};

/**
 * Turns changes into one line for the log. Pauses lifted and alerts switched on, {
 * invitesPausedUntil: null, activityAlerts: true }, give "no longer joining paused, activity
 * alerts on"; { newAccountGate: "7d" } gives "new accounts: 7d".
 */
function describeChange(changes: Partial<SafetyRecord>): string {
  const parts = Object.entries(changes).flatMap(([key, value]) => {
    const name = NAMES[key];
    if (!name) return [];
    // Times are told by the ending of their key and have to be caught before the general case,
    // which would print bare milliseconds or "null".
    if (key.endsWith("Until"))
      return value === null ? `no longer ${name}` : `${name} until ${inUtc(Number(value))}`;
    return typeof value === "boolean" ? `${name} ${value ? "on" : "off"}` : `${name}: ${value}`;
  });
  return parts.join(", ");
}
