/** Setting, changing and ending reminders. What fails is told to the caller. */
import { PERSONAL_WORKSPACE } from "../../../contract/conversations/workspace-prefs";
import type { Bytes } from "../../../contract/crypto/bytes";
import { identityPublicKeyFromSeed } from "../../../contract/crypto/device-keys";
import { deriveRemindersKey } from "../../../contract/crypto/seed-keys";
import { record } from "../../../contract/reading/record";
import { cutText } from "../../../contract/text/cutting";
import { localTimeZone, zonedWallClock } from "../../../contract/time/zoned-time";
import { ApiError } from "../api/api";
import { path } from "../api/path";
import type { Engine } from "../engine/engine";
import { openSavedItems } from "../preferences/arrangement";
import { later } from "../preferences/workspace-prefs-sync";
import { ReadableError } from "../readable-error";
import {
  dropReminder,
  keepReminder,
  knownReminder,
  ReminderRecord,
  refreshReminders,
  sealContent,
} from "./reminder-list";
import {
  LONGEST_REMINDER_NOTE,
  LONGEST_REMINDER_TITLE,
  type ReminderContent,
  type ReminderItem,
  type ReminderRecurrence,
} from "./reminders";

/**
 * The answer to creating, reading and patching alike: the whole reminder as it now stands, with
 * its revision.
 */
const ReminderAnswer = record({ reminder: ReminderRecord });

/**
 * What is left out gets a default in createReminder. An id is given only where it must be the same
 * on every device, as for a saved message.
 */
export interface NewReminder {
  title: string;
  dueAt: number;
  /** Null for one that goes off once. */
  recurrence: ReminderRecurrence | null;
  note?: string | null;
  ref?: ReminderContent["ref"];
  source?: string;
  id?: string;
}

/**
 * Seals the text, posts it with the schedule and puts the service's answer, not the values given,
 * into the state. Without the reminders key it fails in sealContent, before anything is sent.
 */
export async function createReminder(engine: Engine, given: NewReminder): Promise<ReminderItem> {
  const { title, dueAt, recurrence, note = null, ref = null, source = "personal" } = given;
  // Chosen here and not by the service, because the text is sealed for this id before the request
  // is made.
  const id = given.id ?? `rem_${crypto.randomUUID().replaceAll("-", "")}`;
  // A note of nothing but spaces is trimmed to an empty text and kept as null.
  const content: ReminderContent = {
    v: 1,
    title: cutText(title.trim(), LONGEST_REMINDER_TITLE),
    note: cutText(note?.trim() ?? "", LONGEST_REMINDER_NOTE) || null,
    ref,
    source,
  };
  const sealed = await sealContent(engine, id, content);
  // The times stay outside the seal, where the service can read them.
  const body = { id, sealed, ...schedule(dueAt, recurrence) };
  const { reminder } = await engine.api.json("POST", "/v1/reminders", ReminderAnswer, { body });
  return keepReminder(engine, reminder);
}

export async function editReminder(
  engine: Engine,
  id: string,
  content: ReminderContent,
  dueAt: number,
  recurrence: ReminderRecurrence | null,
): Promise<void> {
  // Text and schedule go in one patch, so no device sees the new text with the old time. A null
  // recurrence is sent as a null repeat, which ends the repeating.
  const sealed = await sealContent(engine, id, content);
  const changed = await patchReminder(engine, id, { sealed, ...schedule(dueAt, recurrence) });
  await remindOfSaved(engine, changed, changed.dueAt);
}

export async function rescheduleReminder(engine: Engine, id: string, dueAt: number): Promise<void> {
  // The text isn't sealed again, so this works without the reminders key too.
  const changed = await patchReminder(engine, id, { dueAt });
  await remindOfSaved(engine, changed, changed.dueAt);
}

export async function completeReminder(engine: Engine, id: string): Promise<void> {
  await endReminder(engine, id, "done");
}

/** It goes off no more, also when it repeats. */
export async function dismissReminder(engine: Engine, id: string): Promise<void> {
  await endReminder(engine, id, "dismissed");
}

async function endReminder(engine: Engine, id: string, state: "done" | "dismissed"): Promise<void> {
  const ended = await patchReminder(engine, id, { state });
  // A message whose time is still ahead would set the finished reminder again. Once that time has
  // passed, remindOf leaves a finished reminder alone, so the message can keep it.
  if (ended.dueAt > Date.now()) await remindOfSaved(engine, ended, null);
}

export async function removeReminder(engine: Engine, id: string): Promise<void> {
  // Read first, since dropReminder takes the item out of the state.
  const item = knownReminder(engine, id);
  await engine.api.call("DELETE", path`/v1/reminders/${id}`);
  dropReminder(engine, id);
  if (item) await remindOfSaved(engine, item, null);
}

/** A saved message has a time of its own. Left as it was, it would bring the reminder back at the old one. */
async function remindOfSaved(
  engine: Engine,
  { content }: ReminderItem,
  remindAt: number | null,
): Promise<void> {
  // This also ends here for a reminder whose text couldn't be opened, as its content is null.
  if (content?.source !== "later") return;
  const saved = openSavedItems(engine.state.get().nav[PERSONAL_WORKSPACE]);
  const item = saved.find(({ messageId }) => messageId === content.ref?.messageId);
  // When the changed list comes round to followSaved, message and reminder already agree, so no
  // further patch is sent. A message that is no longer saved is left out.
  if (item) await later(engine, { op: "remind", messageId: item.messageId, remindAt });
}

/** The date and time are those of this device's zone, so that it repeats at the same time of the day all year. */
function schedule(dueAt: number, recurrence: ReminderRecurrence | null) {
  const timeZone = localTimeZone() || "UTC";
  // The wall clock comes as if it were UTC, so toISOString prints the local date and time. Nine in
  // the morning on 1 July gives "2024-07-01T09:00:00.000Z", hence the date "2024-07-01" and the
  // time "09:00".
  const [anchorDate, time = ""] = new Date(zonedWallClock(dueAt, timeZone)).toISOString().split("T");
  return { dueAt, timeZone, repeat: recurrence && { recurrence, localTime: time.slice(0, 5), anchorDate } };
}

/**
 * There is no state for setting a finished reminder again: that is done with a new dueAt.
 */
interface ReminderChanges {
  sealed?: string;
  dueAt?: number;
  timeZone?: string;
  repeat?: object | null;
  state?: "done" | "dismissed";
}

/**
 * Sends the changes with the revision they are based on. If another device was faster, say the
 * service is at 2 and this one still sends 1, it reads the current revision and sends the same
 * changes once more. The fields given then win over the other device's, and those not given are
 * left out of the request.
 */
export async function patchReminder(
  engine: Engine,
  id: string,
  changes: ReminderChanges,
): Promise<ReminderItem> {
  const place = path`/v1/reminders/${id}`;
  const patch = async (rev: number) =>
    (await engine.api.json("PATCH", place, ReminderAnswer, { body: { rev, ...changes } })).reminder;
  const currentRev = async () => (await engine.api.json("GET", place, ReminderAnswer)).reminder.rev;

  // The catch covers the patch alone: a failure to read the first revision goes straight to the
  // caller, as does a second refusal.
  const answer = await patch(knownReminder(engine, id)?.rev ?? (await currentRev())).catch(async (error) => {
    const isStale = error instanceof ApiError && (error.code === "stale_reminder" || error.status === 409);
    if (!isStale) throw error;
    return patch(await currentRev());
  });
  return keepReminder(engine, answer);
}

/** For a device that was set up without the reminders key. The seed stays the caller's, to overwrite. */
export async function unlockReminders(engine: Engine, seed: Bytes): Promise<void> {
  const { device } = engine;
  // A wrong seed would also yield a key, but one that opens none of the texts, so it is compared
  // with the account's identity first.
  if ((await identityPublicKeyFromSeed(seed)) !== device.identityKey) {
    throw new ReadableError("That recovery key belongs to a different Vantro account.");
  }
  const reminders = await deriveRemindersKey(seed, device.userId);
  // Spreads engine.device as it is now, not the one read above, because it may have been replaced
  // while the keys were derived.
  await engine.saveDevice({ ...engine.device, reminders });
  // The texts listed so far are null. Only a new load opens them, and it publishes the list as no
  // longer locked.
  await refreshReminders(engine);
}
