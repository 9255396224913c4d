/*
 * Drives the meeting routes of a running service as several signed-in people, over HTTP for
 * requests and over sockets for what their pages hear. Most steps go through the same helpers: a
 * community with a voice room, a body from fieldsOf, then plan and listed, which check the answers
 * against the shared contract. The tests share one service and one organizer but set up a
 * community each, so that lists and logs don't mix. They also share the clock, which only moves
 * forward, so times are taken from inMinutes when they are needed.
 */
import { randomUUID } from "node:crypto";
import * as v from "valibot";
import { expect, test } from "vitest";
import { MeetingRecord } from "../../contract/communities/meeting-records";
import { request } from "../testing/client";
import { newPerson, type Person, passTime } from "../testing/people";
import { serviceForFile } from "../testing/running";
import { listen } from "../testing/socket";
import { ask, newCommunity, newRole, type TestCommunity } from "../testing/talk";

const MINUTE = 60_000;
const DAY = 24 * 60 * MINUTE;
const WEEK = 7 * DAY;

/**
 * How far pass has moved the service's clock ahead of the real one, in milliseconds. Without it
 * inMinutes would give times that the service holds to be long gone. The single seconds of
 * service.pass aren't added here.
 */
let passed = 0;

const service = await serviceForFile();
const ada = await newPerson(service, "Ada");

/**
 * Gives the whole answer with its status and code, for requests that are meant to be refused.
 * Where the content matters, the tests use ask.
 */
const send = (person: Person, route: string, body?: object) =>
  request(service.origin, route, body, person.token);

/**
 * Time should be moved through here and not by passTime directly, or inMinutes falls behind.
 * Callers name at least the people who make requests after the jump.
 */
async function pass(milliseconds: number, ...people: Person[]): Promise<void> {
  passed += milliseconds;
  await passTime(service, milliseconds, ...people);
}

/** On the minute, by the service's clock. */
const inMinutes = (minutes: number) => Math.ceil((Date.now() + passed) / MINUTE) * MINUTE + minutes * MINUTE;

/**
 * The room has voice because meetings can't be planned in any other kind. Only public rooms take
 * members in by themselves; to a private one they have to be added.
 */
async function newRoom({ orgId, owner }: TestCommunity, name: string, kind = "PUBLIC"): Promise<string> {
  const body = { name, kind, voice: true, autoJoin: kind === "PUBLIC" };
  return (await ask(service, owner, `POST /v1/orgs/${orgId}/channels`, body)).channel.id;
}

/**
 * What is in more comes last and wins. The end is worked out from the startsAt parameter though,
 * so a start given through more would leave the end where it was. Passing undefined for startsAt
 * picks the default, an hour from now.
 */
const fieldsOf = (roomId: string, startsAt = inMinutes(60), more: object = {}) => ({
  roomId,
  title: "Repotting hour",
  description: null,
  startsAt,
  endsAt: startsAt + 30 * MINUTE,
  timeZone: "UTC",
  participantIds: [] as string[],
  ...more,
});

async function plan(person: Person, { orgId }: TestCommunity, fields: object): Promise<MeetingRecord> {
  return v.parse(
    MeetingRecord,
    (await ask(service, person, `POST /v1/orgs/${orgId}/meetings`, fields)).meeting,
  );
}
async function listed(person: Person, { orgId }: TestCommunity): Promise<MeetingRecord[]> {
  const { meetings } = await ask(service, person, `GET /v1/orgs/${orgId}/meetings`);
  return v.parse(v.array(MeetingRecord), meetings);
}

test("those invited answer, and answer again when the meeting moves", async () => {
  const community = await newCommunity(service, ada, "Ben", "Cem");
  const [ben, cem] = community.members as [Person, Person];
  const room = await newRoom(community, "Shed");
  const requestId = randomUUID();
  // Both calls of plan send this same object, and with it the same requestId, from which the
  // service derives the meeting's id. That is how the second call finds the first meeting.
  const fields = fieldsOf(room, undefined, { participantIds: [ben.userId], requestId });
  const meeting = await plan(ada, community, fields);
  // Its first answer was lost.
  expect((await plan(ada, community, fields)).id).toBe(meeting.id);
  expect(await listed(ada, community)).toHaveLength(1);
  expect(meeting).toMatchObject({
    organizer: { id: ada.userId, name: "Ada" },
    room: { id: room, name: "Shed" },
    participants: [{ id: ben.userId, name: "Ben", response: "pending" }],
    myResponse: null,
    canEdit: true,
  });

  // Cem isn't invited, yet his page hears of the answer, since changes are told to the whole
  // community. It has to listen before Ben answers, or the event could be missed.
  const page = await listen(service, cem);
  await ask(service, ben, `POST /v1/meetings/${meeting.id}/respond`, { response: "accepted" });
  await page.next("meeting.updated");
  expect(await listed(ben, community)).toMatchObject([{ myResponse: "accepted", canEdit: false }]);
  // The room is public, so Cem sees the meeting and is told that he isn't invited, where a hidden
  // meeting would give a 404.
  const refused = await send(cem, `POST /v1/meetings/${meeting.id}/respond`, { response: "accepted" });
  expect([refused.status, refused.code]).toEqual([403, "not_invited"]);
  expect((await send(ben, `PUT /v1/meetings/${meeting.id}`, { rev: 1, title: "Mine" })).status).toBe(403);
  expect((await send(ben, `POST /v1/meetings/${meeting.id}/cancel`, {})).status).toBe(403);

  const change = (changes: object) => ask(service, ada, `PUT /v1/meetings/${meeting.id}`, changes);
  // Still rev 1, because Ben's answer didn't raise it. A new title leaves the start alone, so his
  // answer stands.
  expect((await change({ rev: 1, title: "Pruning" })).meeting).toMatchObject({
    rev: 2,
    title: "Pruning",
    participants: [{ response: "accepted" }],
  });
  const stale = await send(ada, `PUT /v1/meetings/${meeting.id}`, { rev: 1, title: "Late" });
  expect([stale.status, stale.code]).toEqual([409, "stale_meeting"]);
  // A single minute already counts as a move and sets Ben's answer back to pending.
  const later = { startsAt: meeting.startsAt + MINUTE, endsAt: meeting.endsAt + MINUTE };
  expect((await change({ rev: 2, ...later })).meeting.participants).toMatchObject([{ response: "pending" }]);

  await ask(service, ada, `POST /v1/meetings/${meeting.id}/cancel`, {});
  // What was called off stays in the list until its time is over, so that people see it was
  // cancelled.
  expect(await listed(ben, community)).toMatchObject([{ cancelled: true }]);
  // The newest entry comes first. Ben's answer isn't among the four, since answers aren't logged.
  const { entries } = await ask(service, ada, `GET /v1/orgs/${community.orgId}/audit`);
  expect(entries.map(({ action }: { action: string }) => action).slice(0, 4)).toEqual([
    "meeting.cancelled",
    "meeting.updated",
    "meeting.updated",
    "meeting.created",
  ]);
  await page.close();
});

test("a meeting in a closed room is nobody else's business", async () => {
  const community = await newCommunity(service, ada, "Dora", "Emil", "Gast");
  const [dora, emil, guest] = community.members as [Person, Person, Person];
  const { orgId } = community;
  await ask(service, ada, `PATCH /v1/orgs/${orgId}/members/${guest.userId}`, { role: "GUEST" });
  const open = await newRoom(community, "Lounge");
  const secret = await newRoom(community, "Board", "PRIVATE");
  // Dora has to be let into the private room by hand before she can be invited there.
  await ask(service, ada, `PUT /v1/conversations/${secret}/members/${dora.userId}`, { role: "MEMBER" });
  const meeting = await plan(ada, community, fieldsOf(secret, undefined, { participantIds: [dora.userId] }));

  expect(await listed(dora, community)).toHaveLength(1);
  // Neither may enter the room, and both get a 404: a 403 would tell them that there is a meeting.
  for (const person of [emil, guest]) {
    expect(await listed(person, community)).toEqual([]);
    expect((await send(person, `GET /v1/meetings/${meeting.id}`)).status).toBe(404);
  }
  const { activity } = await ask(service, emil, `GET /v1/orgs/${orgId}/activity`);
  expect(activity.some(({ action }: { action: string }) => action === "meeting.create")).toBe(false);

  const place = `POST /v1/orgs/${orgId}/meetings`;
  // Dora may enter and Emil may not, so the message names him alone.
  const invitation = fieldsOf(secret, undefined, { participantIds: [dora.userId, emil.userId] });
  const excluding = await send(ada, place, invitation);
  expect(excluding.body.error.message).toBe("Emil can't open the room #Board.");
  await newRole(service, community, "Listener", [], emil);
  await ask(service, ada, `POST /v1/orgs/${orgId}/voice-bans`, { userId: emil.userId });
  // Each refused row breaks one rule, and the last shows that the same fields pass without the
  // fault. Guests are turned away before the room is looked at, hence the 403. Emil, now banned
  // from voice, can't plan even in the public room.
  for (const [person, body, status] of [
    [guest, fieldsOf(open), 403],
    [emil, fieldsOf(secret), 400],
    [emil, fieldsOf(open), 400],
    [dora, fieldsOf(community.channels.general ?? ""), 400],
    [dora, fieldsOf(open, inMinutes(-8)), 400],
    [dora, { ...fieldsOf(open), endsAt: inMinutes(-8) }, 400],
    [dora, { ...fieldsOf(open), timeZone: "Moon/Crater" }, 400],
    [dora, fieldsOf(open), 200],
  ] as const) {
    expect((await send(person, place, body)).status).toBe(status);
  }

  // The meeting outlives its room and shows none. Dora has planned a second one by now, so this
  // one is found by its id.
  await ask(service, ada, `DELETE /v1/conversations/${secret}`, { confirmName: "Board" });
  expect((await listed(dora, community)).find(({ id }) => id === meeting.id)?.room).toBeNull();
  expect((await listed(emil, community)).map(({ id }) => id)).not.toContain(meeting.id);
});

test("a weekly meeting calls everybody each time, until it is called off", async () => {
  const community = await newCommunity(service, ada, "Fay", "Gil");
  const [fay, gil] = community.members as [Person, Person];
  const room = await newRoom(community, "Shed");
  const startsAt = inMinutes(60);
  const weekly = { repeat: "weekly", participantIds: [fay.userId, gil.userId] };
  const { id } = await plan(ada, community, fieldsOf(room, startsAt, weekly));
  await ask(service, gil, `POST /v1/meetings/${id}/respond`, { response: "declined" });

  let pages = await Promise.all([fay, gil].map((person) => listen(service, person)));
  // The start was 60 to 61 minutes away, so now nine to ten are left. Fay hasn't answered and is
  // called; Gil has declined and isn't.
  await pass(51 * MINUTE, ada, fay, gil);
  expect(await pages[0]?.next("meeting.soon")).toEqual({ t: "meeting.soon", meetingId: id });
  expect(pages[1]?.heard("meeting.soon")).toEqual([]);
  expect(await listed(fay, community)).toMatchObject([{ startsAt, repeat: "weekly" }]);
  // Together 91 minutes have passed and the meeting ended after 90 to 91, so the list has gone on
  // to next week's.
  await pass(40 * MINUTE, ada, fay, gil);
  expect(await listed(fay, community)).toMatchObject([{ startsAt: startsAt + WEEK, myResponse: "pending" }]);
  for (const page of pages) await page.close();

  // Nobody was there to be told of the next time. Of the one after it they hear as soon as somebody comes.
  await pass(2 * WEEK - 35 * MINUTE, ada, fay, gil);
  // The clock stands two weeks and 56 minutes after the planning, four to five minutes before the
  // third time. The second went by while no page was open.
  pages = [await listen(service, fay)];
  await service.pass(1000);
  await pages[0]?.next("meeting.soon");
  // Calling it off fixes the meeting at its third time and ends the repeating, so a week later
  // nothing is left to list.
  await ask(service, ada, `POST /v1/meetings/${id}/cancel`, {});
  expect(await listed(fay, community)).toMatchObject([{ cancelled: true, startsAt: startsAt + 2 * WEEK }]);
  await pass(WEEK, ada, fay);
  expect(await listed(fay, community)).toEqual([]);
  for (const page of pages) await page.close();
});

test("a series keeps its turn through an edit that doesn't move it", async () => {
  const community = await newCommunity(service, ada);
  const room = await newRoom(community, "Shed");
  // A fifth weekday of its month, which in February is a fourth one.
  const first = Date.UTC(new Date(inMinutes(0)).getUTCFullYear() + 1, 0, 29, 12);
  const { id } = await plan(ada, community, fieldsOf(room, first, { repeat: "monthly" }));
  // Goes to about a day after the first time, so that the second is the present one.
  await pass(first - inMinutes(0) + DAY, ada);
  const { meeting } = await ask(service, ada, `GET /v1/meetings/${id}`);
  const { startsAt, endsAt } = meeting;
  // From 29 January, four weeks lead to 26 February, the last such weekday of that month.
  expect(startsAt).toBe(first + 4 * WEEK);
  // The start is the one just shown, so this only makes the meeting longer. Had 26 February become
  // the first time, the series would keep to fourth weekdays from then on instead of last ones.
  const change = { rev: 1, title: "Renamed", startsAt, endsAt: endsAt + 15 * MINUTE };
  const { meeting: changed } = await ask(service, ada, `PUT /v1/meetings/${id}`, change);
  expect(changed).toMatchObject({ startsAt, endsAt: change.endsAt, firstStartsAt: first });
});

test("who moves a meeting that starts soon calls everybody again, and who renames it doesn't", async () => {
  const community = await newCommunity(service, ada, "Hal");
  const [hal] = community.members as [Person];
  const room = await newRoom(community, "Shed");
  const page = await listen(service, hal);
  const { id, startsAt, endsAt } = await plan(ada, community, fieldsOf(room, inMinutes(5)));
  const calls: number[] = [];
  // The index doubles as the revision to send: 0 only waits after the planning, 1 renames with the
  // same times, and 2 moves the meeting by two minutes.
  for (const [rev, minutes] of [0, 0, 2].entries()) {
    const times = { startsAt: startsAt + minutes * MINUTE, endsAt: endsAt + minutes * MINUTE };
    if (rev > 0) await ask(service, ada, `PUT /v1/meetings/${id}`, { rev, title: `Party ${rev}!`, ...times });
    await service.pass(1000);
    // The pong comes after whatever the service sent before it, so a call that is missing from the
    // count by then wasn't made.
    page.send({ t: "ping" });
    await page.next("pong");
    calls.push(page.heard("meeting.soon").length);
  }
  expect(calls).toEqual([1, 1, 2]);
  await page.close();
});
