/** Keeping each user's reminders. */
import * as v from "valibot";
import { zonedTimeToInstant, zonedWallClock } from "../../contract/time/zoned-time";
import type { SessionRecord } from "../accounts/records";
import { signedInUser } from "../accounts/sessions";
import { ApiFailure } from "../failure";
import type { Call } from "../http";
import { moment } from "../moment";
import { tellOtherDevices } from "../other-devices";
import type { Routes } from "../router";
import type { Service } from "../service";
import {
  changeReminder,
  describeReminder,
  following,
  type ReminderRecord,
  reminderTables,
} from "./reminder-records";

const LONGEST_SEALED = 16 * 1024;

const sealed = v.pipe(v.string(), v.regex(/^[\w+/=-]{40,}$/), v.maxLength(LONGEST_SEALED));
/**
 * The zone is tried out: one that gives no wall clock time is refused. With such a zone nextTime
 * would throw for a repeating reminder, and fireDue handles everybody's due reminders in one go.
 */
const timeZone = v.pipe(
  v.string(),
  v.maxLength(64),
  v.check((zone) => !Number.isNaN(zonedWallClock(0, zone))),
);
/**
 * May be missing or null. In a patch, null ends the repetition, while a missing one leaves it as
 * it is. UTC serves only to check that the date and time exist.
 */
const repeat = v.nullish(
  v.pipe(
    v.object({
      recurrence: v.picklist(["daily", "weekdays", "weekly", "monthly"]),
      localTime: v.string(),
      anchorDate: v.string(),
    }),
    v.check(({ anchorDate, localTime }) => zonedTimeToInstant(anchorDate, localTime, "UTC") !== null),
  ),
);

const postBody = v.object({
  id: v.pipe(v.string(), v.regex(/^(?:rem|later)_[0-9a-f]{32}$/)),
  sealed,
  dueAt: moment,
  timeZone,
  repeat,
});
const patchBody = v.object({
  rev: v.number(),
  sealed: v.optional(sealed),
  dueAt: v.optional(moment),
  timeZone: v.optional(timeZone),
  repeat,
  state: v.optional(v.picklist(["done", "dismissed"])),
});
type Patch = Omit<v.InferOutput<typeof patchBody>, "rev">;

export function reminderRoutes(service: Service): Routes {
  const { reminders, remindersOf } = reminderTables(service);

  // Looks only under the caller's own user id, so somebody else's reminder gives the same 404 as
  // one that doesn't exist.
  const ownReminder = (call: Call) => {
    const { user, session } = signedInUser(service, call);
    const record = reminders.get(`${user.id}:${call.param("id")}`);
    if (!record) throw new ApiFailure(404, "not_found", "That reminder has been deleted.");
    return { record, session };
  };
  const answer = (record: ReminderRecord) => ({ reminder: describeReminder(record, service.now()) });
  // The frame doesn't say what has changed, so a device has to fetch the reminders again.
  const announce = ({ userId }: ReminderRecord, session: SessionRecord) =>
    tellOtherDevices(service, userId, session, { t: "reminders.changed" });

  return {
    "GET /v1/reminders": (call) => {
      const { user } = signedInUser(service, call);
      const records = remindersOf.list({ userId: user.id });
      return { reminders: records.map((record) => describeReminder(record, service.now())) };
    },

    "POST /v1/reminders": async (call) => {
      // The body is awaited before anything is looked up. From there on nothing is awaited, so no
      // other request comes between the get and the put.
      const { id: reminderId, repeat = null, ...given } = await call.json(postBody);
      const { user, session } = signedInUser(service, call);
      const id = `${user.id}:${reminderId}`;
      // Another device has made the same one for a saved message, or the answer to the first attempt was lost.
      const known = reminders.get(id);
      // The known record wins even if this body has another time or text, and nobody is told, as
      // nothing has changed.
      if (known) return answer(known);
      const record = reminders.put({
        ...given,
        id,
        userId: user.id,
        reminderId,
        repeat,
        state: "scheduled",
        firedAt: null,
        shownAt: null,
        rev: 1,
        completedAt: null,
        isWaiting: true,
      });
      announce(record, session);
      return answer(record);
    },

    "GET /v1/reminders/:id": (call) => answer(ownReminder(call).record),

    "PATCH /v1/reminders/:id": async (call) => {
      const { rev, ...patch } = await call.json(patchBody);
      const { record, session } = ownReminder(call);
      // Firing raises rev too. A device that read rev 1 before the reminder went off sends 1
      // against 2, and has to read again before it can change anything.
      if (rev !== record.rev) {
        throw new ApiFailure(409, "stale_reminder", "This reminder has changed in the meantime.");
      }
      const changed = changeReminder(service, record, outcomeOf(record, patch, service.now()));
      announce(changed, session);
      return answer(changed);
    },

    "POST /v1/reminders/:id/ack": async (call) => {
      const { firedAt } = await call.json(v.object({ firedAt: v.number() }));
      const { record } = ownReminder(call);
      // An ack for an earlier firing is answered with ok but not kept. This bypasses
      // changeReminder, so rev stays and no other device's pending patch becomes stale.
      if (firedAt === record.firedAt) reminders.update(record.id, { shownAt: firedAt });
      return { ok: true };
    },

    "DELETE /v1/reminders/:id": (call) => {
      const { record, session } = ownReminder(call);
      reminders.remove(record.id);
      announce(record, session);
      return { ok: true };
    },
  };
}

/**
 * Works out the fields to change, and leaves rev and isWaiting to changeReminder. A state in the
 * patch is settled first; without one, the time decides whether the reminder is scheduled anew.
 */
function outcomeOf(record: ReminderRecord, { state, ...given }: Patch, now: number): Partial<ReminderRecord> {
  if (state === "done" && record.repeat) {
    // Only this time is done: a reminder that repeats ends by being dismissed.
    const dueAt = record.state === "fired" ? record.dueAt : following(record, record.dueAt);
    // Take a daily reminder for Monday 9:00. Once fired, its dueAt is Tuesday already and is kept;
    // marked done before it fires, it moves from Monday to Tuesday. A dueAt sent along with "done"
    // is overridden.
    return { ...given, dueAt, state: "scheduled", firedAt: null };
  }
  if (state) return { ...given, state, completedAt: now };
  const next = { ...record, ...given };
  // Covers an unchanged time that still lies ahead: due at 17:00, done at 15:00, and sent again
  // with 17:00 at 16:00, it is scheduled once more.
  const isWantedAgain = given.dueAt !== undefined && record.completedAt !== null && given.dueAt > now;
  if (next.dueAt !== record.dueAt || isWantedAgain)
    return { ...given, state: "scheduled", firedAt: null, completedAt: null };
  // Matters when a reminder that fired at 9:00 is given a daily repeat at 10:00: its dueAt moves
  // to the next time, and changeReminder has it waiting again though its state stays "fired". A
  // dueAt still ahead is left alone, even if the repeat is new.
  return next.dueAt <= now ? { ...given, dueAt: following(next, now) } : given;
}
