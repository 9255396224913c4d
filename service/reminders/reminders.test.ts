/*
 * Drives the reminder routes over HTTP against one running service and moves its time ahead to let
 * reminders go off. The tests share that service and a single reminder id, but each makes its own
 * people, and records are kept by user and id together, so they don't meet. A person has to be
 * connected by socket before their reminders are expected to fire.
 */
import { expect, test, vi } from "vitest";
import { WebSocket } from "ws";
import { request } from "../testing/client";
import { expectOk, newPerson, type Person, passTime } from "../testing/people";
import { serviceForFile } from "../testing/running";

const MINUTE = 60_000;
const DAY = 24 * 60 * MINUTE;
const id = `rem_${"0".repeat(32)}`;
const sealed = "A".repeat(60);

const service = await serviceForFile();

const call = (person: Person, route: string, body?: object) =>
  request(service.origin, route, body, person.token);
const reminderOf = async (person: Person) =>
  (await expectOk(call(person, `GET /v1/reminders/${id}`))).reminder;
/**
 * Reads the current rev first, so that the change isn't refused as stale. A test of staleness has
 * to call the route itself.
 */
const patch = async (person: Person, change: object) => {
  const { rev } = await reminderOf(person);
  return (await expectOk(call(person, `PATCH /v1/reminders/${id}`, { rev, ...change }))).reminder;
};

/** Until somebody is there to be told, nothing goes off. */
async function connect({ token }: Person) {
  const socket = new WebSocket(`${service.origin.replace("http", "ws")}/v1/ws`);
  const frames: string[] = [];
  socket.on("message", (data) => frames.push(JSON.parse(String(data)).t));
  socket.on("open", () => socket.send(JSON.stringify({ t: "auth", token })));
  await vi.waitFor(() => expect(frames).toContain("hello"));
  return frames;
}

test("a reminder goes off when it is due, and again only when it gets another time", async () => {
  const [ada, eve] = [await newPerson(service, "Ada"), await newPerson(service, "Eve")];
  const frames = await connect(ada);
  const dueAt = Date.now() + 10 * MINUTE;
  const body = { id, sealed, dueAt, timeZone: "Europe/Berlin" };
  await expectOk(call(ada, "POST /v1/reminders", body));
  // The same message saved by somebody else gives the same id.
  await expectOk(call(eve, "POST /v1/reminders", { ...body, dueAt: dueAt + DAY }));
  // Another device of hers was as fast.
  await expectOk(call(ada, "POST /v1/reminders", { ...body, dueAt: dueAt + MINUTE }));

  // Ada's reminder was due after 10 minutes and Eve's a day later, so only Ada's goes off. The
  // dueAt checked below is that of her first request: the second one got the known record back
  // unchanged.
  await passTime(service, 11 * MINUTE, ada, eve);
  await vi.waitFor(() => expect(frames).toContain("reminder.due"));
  const fired = await reminderOf(ada);
  expect(fired).toMatchObject({ state: "fired", dueAt, sealed });
  expect(await reminderOf(eve)).toMatchObject({ state: "scheduled", firedAt: null });

  const stale = await call(ada, `PATCH /v1/reminders/${id}`, { rev: fired.rev - 1, state: "done" });
  expect([stale.status, stale.code]).toEqual([409, "stale_reminder"]);
  // The same time again is no new time, so what has fired stays fired.
  expect(await patch(ada, { dueAt })).toMatchObject({ state: "fired" });
  const later = dueAt + 30 * MINUTE;
  expect(await patch(ada, { dueAt: later })).toMatchObject({ state: "scheduled", firedAt: null });
  expect(await patch(ada, { state: "done" })).toMatchObject({ state: "done", dueAt: later });
  // Eve's time, a day and 10 minutes from the start, has now passed by a minute. Ada's has passed
  // too, but a reminder that is done isn't waiting.
  await passTime(service, DAY, ada, eve);
  expect(await reminderOf(eve)).toMatchObject({ state: "fired" });
  expect(await reminderOf(ada)).toMatchObject({ state: "done" });

  // No device of hers has said that it showed it.
  const { firedAt, delivery } = await reminderOf(eve);
  // The delivery read above dates from just after the firing and is null. It turns to "failed"
  // once more than a day has gone by without an ack.
  await passTime(service, 2 * DAY, ada, eve);
  expect([delivery, (await reminderOf(eve)).delivery]).toEqual([null, "failed"]);
  // The ack has to name the very firedAt that is kept, or it changes nothing.
  await expectOk(call(eve, `POST /v1/reminders/${id}/ack`, { firedAt }));
  expect((await reminderOf(eve)).delivery).toBeNull();
});

test("a repeating reminder goes on after each time, until it is dismissed", async () => {
  const finn = await newPerson(service, "Finn");
  await connect(finn);
  const anchor = new Date(Date.now() + 5 * DAY);
  const [anchorDate = "", time = ""] = anchor.toISOString().split("T");
  const repeat = { recurrence: "daily", anchorDate, localTime: time.slice(0, 5) };
  // The seconds are dropped, as localTime has only hours and minutes, so this lies up to a minute
  // before the anchor.
  const first = Date.parse(`${anchorDate}T${repeat.localTime}Z`);
  await expectOk(call(finn, "POST /v1/reminders", { id, sealed, dueAt: first, timeZone: "UTC", repeat }));
  await passTime(service, 7 * DAY, finn);
  expect(await reminderOf(finn)).toMatchObject({ state: "fired" });
  const { dueAt: next } = await reminderOf(finn);
  // In UTC each day has 24 hours, so daily times differ by whole days.
  expect((next - first) % DAY).toBe(0);
  expect(next).toBeGreaterThan(first + DAY);

  // When it fired, dueAt had already moved on to the next time, so the first "done" leaves it
  // there. The second comes before that time and skips it, which adds a day.
  expect(await patch(finn, { state: "done" })).toMatchObject({ state: "scheduled", dueAt: next });
  expect(await patch(finn, { state: "done" })).toMatchObject({ state: "scheduled", dueAt: next + DAY });
  expect(await patch(finn, { state: "dismissed" })).toMatchObject({ state: "dismissed" });
  await passTime(service, 7 * DAY, finn);
  await connect(finn);
  // The last "done" had cleared firedAt, so null shows that it hasn't gone off in the week since.
  expect(await reminderOf(finn)).toMatchObject({ state: "dismissed", firedAt: null });
});

test("refuses what it could never let go off", async () => {
  const gil = await newPerson(service, "Gil");
  const daily = { recurrence: "daily", localTime: "09:00" };
  for (const change of [
    { id: "x:y" },
    { timeZone: "Moon/Crater" },
    { repeat: { ...daily, anchorDate: "2024-02-30" } },
  ]) {
    // Each change spoils one field of the same body. The date 2024-02-30 has the right shape, but
    // there is no such day.
    const body = { id, sealed, dueAt: 1, timeZone: "UTC", ...change };
    expect((await call(gil, "POST /v1/reminders", body)).code).toBe("invalid_request");
  }
});
