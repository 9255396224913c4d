/*
 * Drives whole engines against one served page and checks that reminders, the saved messages
 * behind them and the notices agree on the devices of an account. Each test signs in under a name
 * of its own, makes its changes through an engine and waits with vi.waitFor, since word of a
 * change reaches the state some time later. Time moves on through page.service.pass, which makes
 * reminders go off. Steps within a test build on what the earlier ones left, so their order
 * matters.
 */
import { expect, onTestFinished, test, vi } from "vitest";
import { zonedTimeToInstant } from "../../../contract/time/zoned-time";
import { makeMessage } from "../../testing/local-message";
import { liveAccount } from "../../testing/two-people";
import { servePage } from "../account/testing/served-page";
import { CONVERSATIONS } from "../engine/conversations";
import type { Engine } from "../engine/engine";
import { later, PREFERENCES } from "../preferences/workspace-prefs-sync";
import { REMINDERS } from "./live-reminders";
import { completeReminder, createReminder, removeReminder, rescheduleReminder } from "./reminder-changes";
import { refreshReminders } from "./reminder-list";

const page = servePage();
const MINUTE = 60_000;
const DAY = 24 * 60 * MINUTE;

const reminders = ({ state }: Engine) => state.get().reminders.items;
const notices = ({ state }: Engine) => state.get().notices.map(({ text }) => text);

/**
 * Both engines belong to one account, so what one of them changes has to reach the other through
 * the service.
 */
async function twoDevices(name: string) {
  const first = await liveAccount(page.service, name, [CONVERSATIONS, PREFERENCES, REMINDERS]);
  const second = await first.secondDevice();
  return [first.engine, second.engine] as const;
}

test("a reminder goes off on every device, once on each, and ends on all of them", async () => {
  const [desk, phone] = await twoDevices("Ada");
  const dueAt = Date.now() + 10 * MINUTE;
  // The spaces around the title are there to be trimmed before it is sealed, so both devices read
  // "Water the plants".
  const { id } = await createReminder(desk, { title: " Water the plants ", dueAt, recurrence: null });
  await vi.waitFor(() => expect(reminders(phone)).toEqual(reminders(desk)));
  expect(reminders(phone)).toMatchObject([
    { id, content: { title: "Water the plants" }, state: "scheduled" },
  ]);

  // One minute more than the ten until it is due.
  await page.service.pass(11 * MINUTE);
  for (const engine of [desk, phone]) {
    await vi.waitFor(() => expect(notices(engine)).toEqual(["Reminder: Water the plants"]));
    // This lists the same fired reminder again, which must not add a second notice.
    await refreshReminders(engine);
    expect(notices(engine)).toHaveLength(1);
  }
  // Changed on one device while the other still has the older revision.
  await Promise.all([rescheduleReminder(desk, id, dueAt + DAY), rescheduleReminder(phone, id, dueAt + DAY)]);
  // Ending it leaves dueAt alone, so the desk still sees the day that was added.
  await completeReminder(phone, id);
  await vi.waitFor(() => expect(reminders(desk)).toMatchObject([{ state: "done", dueAt: dueAt + DAY }]));
});

test("a saved message goes off at its time, however that is changed", async () => {
  const [desk, phone] = await twoDevices("Bea");
  const soon = Date.now() + DAY;
  // Matching against an array of one item also requires that the list holds exactly one, so a
  // second reminder for the same message would fail here.
  const seen = async (expected: object) => {
    await vi.waitFor(() => expect(reminders(desk)).toMatchObject([expected]));
    await vi.waitFor(() => expect(reminders(phone)).toMatchObject([expected]));
  };
  const saved = ({ state }: Engine) => state.get().nav.personal?.saved;
  const message = { conversationId: "c", messageId: "m" };
  // No reminder is created here directly: it follows from the changed list of saved messages.
  await later(desk, { op: "save", ...message, savedAt: 1, remindAt: soon });
  await seen({ state: "scheduled", dueAt: soon, content: { source: "later", ref: message } });
  // The id is derived from the message's id, so it holds for the whole test, even after the
  // reminder has been removed and set again.
  const [{ id = "" } = {}] = reminders(desk);

  // Changed from the reminder's side, the new time has to be written back to the message, or the
  // message would restore the old one.
  await rescheduleReminder(phone, id, soon + DAY);
  await vi.waitFor(() => expect(saved(desk)).toMatchObject([{ remindAt: soon + DAY }]));
  await seen({ state: "scheduled", dueAt: soon + DAY });

  // Done by mistake, and wanted again at the same time.
  await later(desk, { op: "savedDone", messageId: "m", done: true });
  await seen({ state: "done" });
  // The due time is the same as before, yet a finished reminder is set again because that time is
  // still ahead.
  await later(desk, { op: "remind", messageId: "m", remindAt: soon + DAY });
  await seen({ state: "scheduled", dueAt: soon + DAY });

  // Ended before its time, the reminder takes the time off the message, but the message itself
  // isn't done.
  await completeReminder(phone, id);
  await vi.waitFor(() => expect(saved(desk)).toMatchObject([{ remindAt: null, done: false }]));
  await seen({ state: "done" });

  await later(desk, { op: "unsave", messageId: "m" });
  // The finished reminder is still in the list under the same id, so it is moved to the new time
  // and no second one is made.
  await later(phone, { op: "save", ...message, savedAt: 2, remindAt: soon });
  await seen({ state: "scheduled", dueAt: soon });

  // Deleting a reminder that is over says nothing about its message, unlike deleting one that is still to come.
  await later(desk, { op: "savedDone", messageId: "m", done: true });
  await seen({ state: "done" });
  await removeReminder(desk, id);
  await vi.waitFor(() => expect(reminders(phone)).toEqual([]));
  expect(saved(phone)).toMatchObject([{ done: true }]);
  await later(phone, { op: "remind", messageId: "m", remindAt: soon });
  await seen({ state: "scheduled", dueAt: soon });
  await removeReminder(desk, id);
  await vi.waitFor(() => expect(saved(phone)).toMatchObject([{ remindAt: null }]));
  await vi.waitFor(() => expect(reminders(phone)).toEqual([]));
});

test("a saved message goes off in its own words, where the device has them", async () => {
  const { engine } = await liveAccount(page.service, "Eda", [CONVERSATIONS, PREFERENCES, REMINDERS]);
  // Only this message is in the device's store. For the other one the notice falls back to the
  // title "Saved message" that the reminder was created with.
  await engine.store.putMessage(makeMessage("known", 1, { text: "Bring the ladder" }));
  for (const messageId of ["known", "unknown"]) {
    const place = { conversationId: "c", messageId, savedAt: 1, remindAt: Date.now() + MINUTE };
    await later(engine, { op: "save", ...place });
    // The reminder has to be set before time passes, or the message's time would go by with
    // nothing there to go off.
    await vi.waitFor(() =>
      expect(reminders(engine)).toContainEqual(expect.objectContaining({ state: "scheduled" })),
    );
    await page.service.pass(2 * MINUTE);
    await vi.waitFor(() => expect(reminders(engine).every(({ state }) => state === "fired")).toBe(true));
  }
  await vi.waitFor(() =>
    expect(notices(engine)).toEqual(["Reminder: Bring the ladder", "Reminder: Saved message"]),
  );
});

test("a service that stumbles at every step costs no reminder", async () => {
  const [desk, phone] = await twoDevices("Dora");
  const personal = "/v1/me/preferences/personal";
  for (const [method, path] of [
    ["PUT", personal],
    ["GET", personal],
    ["POST", "/v1/reminders"],
    ["GET", "/v1/reminders"],
  ] as const) {
    // Saving writes and reads the preferences, and the reminder is posted and listed, so each of
    // these requests meets a refusal.
    page.service.trouble({ kind: "refuse", path, method, status: 503, code: "busy" });
  }
  const remindAt = Date.now() + DAY;
  await later(desk, { op: "save", conversationId: "c", messageId: "m", savedAt: 1, remindAt });
  for (const engine of [desk, phone]) {
    // The default of one second would leave too little room for requests that are made again.
    await vi.waitFor(() => expect(reminders(engine)).toMatchObject([{ dueAt: remindAt }]), 20_000);
    await vi.waitFor(
      () => expect(engine.state.get().nav.personal?.saved).toMatchObject([{ remindAt }]),
      20_000,
    );
  }
});

test("a daily reminder keeps its time of the day when summer time begins", async () => {
  // Set before the reminder is created, because its zone and its time of the day are taken from
  // the device's zone.
  vi.stubEnv("TZ", "Europe/Berlin");
  onTestFinished(() => void vi.unstubAllEnvs());
  // A March in a later year than this one is still ahead, so time only has to move forwards.
  const year = new Date(Date.now() + 30 * DAY).getFullYear() + 1;
  // The last Sunday of March, when summer time begins in Berlin. If the 31st is a Tuesday,
  // getUTCDay gives 2 and the Sunday is the 29th.
  const sunday = 31 - new Date(Date.UTC(year, 2, 31)).getUTCDay();
  const nine = (day: number) => zonedTimeToInstant(`${year}-03-${day}`, "09:00", "Europe/Berlin") ?? 0;
  // From nine to nine is only 23 hours here, which makes sure that the two days lie on either side
  // of the change.
  expect(nine(sunday) - nine(sunday - 1)).toBe(DAY - 60 * MINUTE);
  let now = Date.now();
  // Takes a moment, not a length, and remembers where the last call ended, so calls have to come
  // in rising order.
  const passUntil = async (time: number) => {
    await page.service.pass(time - now);
    now = time;
  };

  // The long way is passed before the account exists, and the engine then starts an hour before
  // the first due time.
  await passUntil(nine(sunday - 1) - 60 * MINUTE);
  const { engine } = await liveAccount(page.service, "Cleo", [CONVERSATIONS, REMINDERS]);
  await createReminder(engine, { title: "Stretch", dueAt: nine(sunday - 1), recurrence: "daily" });
  await passUntil(nine(sunday - 1) + MINUTE);
  // A repeating reminder that went off already carries its next due time. Adding 24 hours would
  // give ten o'clock on Sunday.
  await vi.waitFor(() => expect(reminders(engine)).toMatchObject([{ state: "fired", dueAt: nine(sunday) }]));
  await passUntil(nine(sunday) + MINUTE);
  await vi.waitFor(() => expect(notices(engine)).toEqual(["Reminder: Stretch", "Reminder: Stretch"]));
});
