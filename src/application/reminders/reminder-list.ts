/** The account's reminders as the service has them, opened on this device. */
import * as v from "valibot";
import { fromBase64Url, toBase64Url } from "../../../contract/crypto/bytes";
import { REMINDER_LABEL } from "../../../contract/crypto/labels";
import { integer, orNull, record } from "../../../contract/reading/record";
import { ApiError } from "../api/api";
import { SharedLoad } from "../engine/connection/shared-load";
import { untilAnswered } from "../engine/connection/until-answered";
import { type Engine, engineMemory } from "../engine/engine";
import { ReadableError } from "../readable-error";
import { hasServerFeature } from "../state/server-features";
import { keepUnchanged } from "../state/unchanged";
import { openObject, type Seal, sealObject } from "../storage/sealed-object";
import { showFiredReminders } from "./fired-reminders";
import { REMINDER_RECURRENCES, REMINDER_STATES, ReminderContent, type ReminderItem } from "./reminders";

const FEATURE = "reminders";

/**
 * State and recurrence are read as plain strings, so a value that this device doesn't know can't
 * make the whole list fail. openReminder turns them into known ones.
 */
export const ReminderRecord = record({
  id: v.string(),
  sealed: v.string(),
  dueAt: v.number(),
  /** Of the device that set it. */
  timeZone: v.string(),
  /** The date and time are those of that zone. */
  repeat: orNull(record({ recurrence: v.string(), localTime: v.string(), anchorDate: v.string() })),
  state: v.string(),
  firedAt: orNull(v.number()),
  delivery: orNull(v.string()),
  rev: integer,
  completedAt: orNull(v.number()),
});
export type ReminderRecord = v.InferOutput<typeof ReminderRecord>;

const RemindersAnswer = record({ reminders: v.array(ReminderRecord) });

/**
 * Kept for each engine. isLoaded stays true after a later load fails, since the earlier list is
 * still in the state.
 */
const memory = engineMemory((engine) => ({
  load: new SharedLoad(() => loadReminders(engine)),
  isLoaded: false,
  /** Counts the changes that this device has made. */
  changes: 0,
}));

/** Never fails: what can't be loaded stays as it was. */
export function refreshReminders(engine: Engine): Promise<void> {
  return memory(engine).load.again();
}

/** The service has said that something of them has changed. */
export function remindersTold(engine: Engine): void {
  void memory(engine).load.told();
}

/** Whether the list has come, which is tried once if it hasn't. */
export async function remindersLoaded(engine: Engine): Promise<boolean> {
  // It remains false if the request fails or the service doesn't have the feature, and callers
  // then leave the reminders alone.
  if (!memory(engine).isLoaded) await memory(engine).load.join();
  return memory(engine).isLoaded;
}

/**
 * Asks for the list, opens each text, publishes the result and then shows what has gone off. A
 * failed request leaves state and notices as they were.
 */
async function loadReminders(engine: Engine): Promise<void> {
  if (!hasServerFeature(engine.state.get(), FEATURE)) {
    publish(engine, []);
    return;
  }
  try {
    // Taken before the request, to be compared once the answer has been opened. If it was 3 and a
    // reminder is completed meanwhile, it is 4, and the answer may still show that one as
    // scheduled, so the list is asked for again.
    const { changes } = memory(engine);
    const { reminders } = await untilAnswered(engine, () =>
      engine.api.json("GET", "/v1/reminders", RemindersAnswer, { isLarge: true }),
    );
    // One text that can't be opened doesn't fail the others, because openReminder gives it null
    // content.
    const items = await Promise.all(reminders.map((reminder) => openReminder(engine, reminder)));
    // The engine may have been stopped during the request, and then nothing more is written to its
    // state.
    if (engine.live.aborted) return;
    // The answer may be older than a change that was made meanwhile.
    if (changes !== memory(engine).changes) return await loadReminders(engine);
    publish(engine, items);
    // Set after publishing, so whoever is told that the list is loaded also finds it in the state.
    memory(engine).isLoaded = true;
  } catch (error) {
    // Only errors of the service are swallowed. Anything else is passed on.
    if (!(error instanceof ApiError)) throw error;
    return;
  }
  // Comes after publishing, so that notices are shown for the new list and not the previous one.
  await showFiredReminders(engine);
}

function publish(engine: Engine, items: readonly ReminderItem[]): void {
  const available = hasServerFeature(engine.state.get(), FEATURE);
  const next = { available, locked: !engine.device.reminders, items };
  // If nothing differs, the same state object is returned, so a refresh without news doesn't count
  // as a change.
  engine.state.update((state) => {
    const reminders = keepUnchanged(state.reminders, next);
    return reminders === state.reminders ? state : { ...state, reminders };
  });
}

export function knownReminder({ state }: Engine, id: string): ReminderItem | undefined {
  return state.get().reminders.items.find((item) => item.id === id);
}

/** Takes over what the service has answered to a change. */
export async function keepReminder(engine: Engine, answer: ReminderRecord): Promise<ReminderItem> {
  // The answer carries the new revision, which the next patch needs in order not to be refused as
  // stale.
  const item = await openReminder(engine, answer);
  publishChange(engine, item.id, [item]);
  return item;
}

export function dropReminder(engine: Engine, id: string): void {
  publishChange(engine, id, []);
}

/**
 * Replaces, adds or, with an empty next, removes one reminder. The changed one moves to the end,
 * so the order of items has no meaning and lists have to be sorted for display.
 */
function publishChange(engine: Engine, id: string, next: readonly ReminderItem[]): void {
  // Makes a load that is under way ask again, or its older answer would undo this change.
  memory(engine).changes += 1;
  const others = engine.state.get().reminders.items.filter((item) => item.id !== id);
  publish(engine, [...others, ...next]);
}

/**
 * Never fails over the text: without the key, or with a seal that doesn't fit, content is null and
 * the times still show. An unknown recurrence becomes null and an unknown state "scheduled".
 */
async function openReminder(engine: Engine, reminder: ReminderRecord): Promise<ReminderItem> {
  const { id, dueAt, timeZone, repeat, firedAt, rev, completedAt } = reminder;
  return {
    id,
    content: await openContent(engine, reminder).catch(() => null),
    dueAt,
    timeZone,
    recurrence: REMINDER_RECURRENCES.find((name) => name === repeat?.recurrence) ?? null,
    state: REMINDER_STATES.find((name) => name === reminder.state) ?? "scheduled",
    firedAt,
    deliveryFailed: reminder.delivery === "failed",
    rev,
    completedAt,
  };
}

async function openContent(engine: Engine, { id, sealed }: ReminderRecord): Promise<ReminderContent> {
  const content = await openObject(sealOf(engine, id), fromBase64Url(sealed), "not a sealed reminder");
  // Opening proves only that the key and the place fit, so the shape is checked as well.
  return v.parse(ReminderContent, content);
}

export async function sealContent(engine: Engine, id: string, content: ReminderContent): Promise<string> {
  return toBase64Url(await sealObject(sealOf(engine, id), content));
}

/**
 * Without the key it throws. The message reaches someone who is setting a reminder, while
 * openReminder catches it and lists the reminder unread.
 */
function sealOf({ device }: Engine, id: string): Seal {
  if (!device.reminders) {
    throw new ReadableError(
      "This computer can't make reminders yet: unlock them with your recovery key first.",
    );
  }
  const { userId, key } = device.reminders;
  // The id is part of the seal, so a text moved to another reminder doesn't open there.
  return { key, place: [REMINDER_LABEL, userId, id] };
}
