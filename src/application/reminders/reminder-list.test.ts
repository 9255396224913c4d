/*
 * Checks how listed reminders are opened and which of them are announced, with an engine that
 * takes the service's answers from engine.answers. A test puts its records there and calls
 * refreshReminders, which reads whatever answer stands at that moment. The engine starts without
 * the reminders key, so unlockReminders has to come before texts or notices are expected.
 */
import { expect, test } from "vitest";
import { toBase64Url } from "../../../contract/crypto/bytes";
import { identityPublicKeyFromSeed } from "../../../contract/crypto/device-keys";
import { REMINDER_LABEL } from "../../../contract/crypto/labels";
import { deriveRemindersKey } from "../../../contract/crypto/seed-keys";
import type { ServerInfo } from "../../../contract/server-info";
import { ME, makeEngine } from "../../testing/engine";
import { sealObject } from "../storage/sealed-object";
import { createReminder, unlockReminders } from "./reminder-changes";
import { refreshReminders } from "./reminder-list";

const HOUR = 60 * 60_000;
const seed = new Uint8Array(32).fill(7);

async function setUp() {
  // Without this feature the list would be emptied and the service never asked.
  const engine = await makeEngine({
    state: { server: { features: ["reminders"] } as unknown as ServerInfo },
  });
  // unlockReminders accepts only the seed that belongs to this identity key.
  await engine.saveDevice({ ...engine.device, identityKey: await identityPublicKeyFromSeed(seed) });
  const { key } = await deriveRemindersKey(seed, ME.userId);
  const reminder = async (id: string, title: string, given: object = {}) => {
    // Sealed for the same label, user and id with which the list opens it. Any difference makes
    // the text unreadable.
    const sealed = toBase64Url(await sealObject({ key, place: [REMINDER_LABEL, ME.userId, id] }, { title }));
    return { id, sealed, dueAt: 1, timeZone: "UTC", state: "scheduled", rev: 1, ...given };
  };
  return { engine, reminder };
}

test("a device without the key lists reminders unread until the recovery key opens them", async () => {
  const { engine, reminder } = await setUp();
  const { sealed } = await reminder("other", "Moved");
  const reminders = [await reminder("a", "Water"), await reminder("b", "", { sealed })];
  engine.answers["GET /v1/reminders"] = { reminders };
  const titles = () => engine.state.get().reminders.items.map(({ content }) => content?.title ?? null);
  await refreshReminders(engine);
  expect([engine.state.get().reminders.locked, titles()]).toEqual([true, [null, null]]);
  // No answer is prepared for the POST: sealing fails before a request is made.
  await expect(createReminder(engine, { title: "x", dueAt: 1, recurrence: null })).rejects.toThrow(
    "This computer can't make reminders yet: unlock them with your recovery key first.",
  );
  await expect(unlockReminders(engine, new Uint8Array(32))).rejects.toThrow(
    "That recovery key belongs to a different Vantro account.",
  );
  await unlockReminders(engine, seed);
  // The second one's text was sealed for another reminder.
  expect([engine.state.get().reminders.locked, titles()]).toEqual([false, ["Water", null]]);
});

test("only what went off within a day and isn't over shows, and each time once", async () => {
  const { engine, reminder } = await setUp();
  await unlockReminders(engine, seed);
  const now = Date.now();
  // The given state replaces "fired", so a finished reminder can still have a recent firedAt.
  const fired = (id: string, hoursAgo: number, state = "fired") =>
    reminder(id, id, { state, firedAt: now - hoursAgo * HOUR });
  const refreshWith = async (...reminders: object[]) => {
    engine.answers["GET /v1/reminders"] = { reminders };
    await refreshReminders(engine);
    return engine.state.get().notices.map(({ text }) => text);
  };
  // Each of these fails one condition: 25 hours is too long ago, the second is over, and the third
  // hasn't gone off.
  const others = [await fired("old", 25), await fired("done", 1, "done"), await reminder("next", "next")];
  expect(await refreshWith(...others, await fired("a", 23))).toEqual(["Reminder: a"]);
  // The same firedAt again, so no further notice.
  expect(await refreshWith(...others, await fired("a", 23))).toEqual(["Reminder: a"]);
  // The same reminder with a later firedAt has gone off anew and is told a second time, beside the
  // first notice.
  expect(await refreshWith(...others, await fired("a", 1))).toEqual(["Reminder: a", "Reminder: a"]);
});
