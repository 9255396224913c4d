/** Calls between people who write to each other, as their pages go through them. */
import * as v from "valibot";
import { beforeEach, describe, expect, it, test } from "vitest";
import { CallJoin, CallRecord } from "../../contract/conversations/call-records";
import { ActiveCallSummary } from "../../contract/conversations/conversation-records";
import { callBetween, startCall } from "../testing/calls";
import { request } from "../testing/client";
import { newPerson, type Person } from "../testing/people";
import { serviceForFile } from "../testing/running";
import { type Listener, listen } from "../testing/socket";
import { ask, openDirect, secondDevice } from "../testing/talk";

const service = await serviceForFile();
let ada: Person;
let ben: Person;
let adas: Listener;
let bens: Listener;

let number = 0;
beforeEach(async () => {
  number++;
  ada = await newPerson(service, `Ada${number}`);
  ben = await newPerson(service, `Ben${number}`);
  [adas, bens] = await Promise.all([listen(service, ada), listen(service, ben)]);
  return () => Promise.all([adas.close(), bens.close()]);
});

/** What a page has heard of a call: its events in their order. */
const events = (page: Listener) => page.heard("call").map(({ event }) => event);
const lastEvent = (page: Listener) => page.heard("call").at(-1);
const answers = (person: Person, route: string, body?: object) =>
  request(service.origin, route, body, person.token);

describe("a call between two", () => {
  it("rings, is answered, and ends for both", async () => {
    const conversationId = await openDirect(service, ada, ben);
    const { call, joinedExisting } = await startCall(service, ada, conversationId);
    expect({ state: call.state, joinedExisting }).toEqual({ state: "RINGING", joinedExisting: false });
    await expect.poll(() => events(bens)).toEqual(["updated", "ring"]);
    // It is the first that Ben hears of Ada: his page needs their conversation before the call.
    expect(bens.heard("conv.updated").at(-1)).toEqual({ t: "conv.updated", conversationId });
    expect(lastEvent(bens)).toMatchObject({
      call: { id: call.id, createdBy: ada.userId, participants: [{ userId: ada.userId }] },
      from: { displayName: ada.name },
    });
    await ask(service, ben, `POST /v1/calls/${call.id}/alerted`);
    await expect.poll(() => events(adas)).toEqual(["updated", "alerted"]);

    await service.pass(5000);
    await ask(service, ben, `POST /v1/calls/${call.id}/join`);
    await expect
      .poll(() => lastEvent(adas).call)
      .toMatchObject({ state: "ACTIVE", alertedAt: expect.any(Number) });
    const { conversation } = await ask(service, ben, `GET /v1/conversations/${conversationId}`);
    expect(conversation.activeCall).toMatchObject({ id: call.id, participantIds: [ada.userId, ben.userId] });

    await service.pass(40_000);
    await ask(service, ada, `POST /v1/calls/${call.id}/end`);
    await expect.poll(() => lastEvent(bens)).toMatchObject({ event: "ended", call: { endReason: "hangup" } });
    const { calls } = await ask(service, ben, `GET /v1/conversations/${conversationId}/calls?limit=50`);
    expect(calls).toEqual([lastEvent(bens).call]);
    expect(calls[0].endedAt - calls[0].answeredAt).toBeGreaterThanOrEqual(40_000);
    expect(await answers(ben, `POST /v1/calls/${call.id}/join`)).toMatchObject({ status: 410 });
  });

  it.each<[string, string, () => unknown]>([
    [
      "declined",
      "declined",
      () => ask(service, ben, `POST /v1/calls/${callId}/decline`, { reason: "declined" }),
    ],
    ["busy", "declined", () => ask(service, ben, `POST /v1/calls/${callId}/decline`, { reason: "busy" })],
    ["missed", "updated", () => service.pass(45_000)],
    ["hangup", "updated", () => ask(service, ada, `POST /v1/calls/${callId}/end`)],
  ])("that nobody answers ends as %s", async (endReason, before, happens) => {
    callId = (await startCall(service, ada, await openDirect(service, ada, ben))).call.id;
    await happens();
    await expect
      .poll(() => lastEvent(bens))
      .toMatchObject({ event: "ended", call: { endReason, answeredAt: null } });
    await expect.poll(() => events(adas).slice(-2)).toEqual([before, "ended"]);
    const { calls } = await ask(service, ben, "GET /v1/calls/active");
    expect(calls).toEqual([]);
  });
  let callId = "";

  it("is one call when both ring each other at the same moment", async () => {
    const conversationId = await openDirect(service, ada, ben);
    const joined = await Promise.all([ada, ben].map((person) => startCall(service, person, conversationId)));
    expect(new Set(joined.map(({ call }) => call.id)).size).toBe(1);
    expect(joined.map(({ joinedExisting }) => joinedExisting).sort()).toEqual([false, true]);
    // To a page that is still calling, the other's ring is a second call.
    const [{ call }] = joined;
    for (const person of [ada, ben]) {
      await ask(service, person, `POST /v1/calls/${call.id}/decline`, { reason: "busy" });
    }
    expect((await ask(service, ada, `GET /v1/calls/${call.id}`)).call.state).toBe("ACTIVE");
  });

  it("moves to another device, and the first one has no more say in it", async () => {
    const laptop = await secondDevice(service, ben);
    const onLaptop = await listen(service, laptop);
    const { id } = await callBetween(service, ada, ben);
    await expect
      .poll(() => lastEvent(onLaptop).call.participants)
      .toContainEqual({ userId: ben.userId, deviceId: ben.deviceId });

    await ask(service, laptop, `POST /v1/calls/${id}/join`);
    const moved = { event: "ended", call: { state: "ACTIVE", endReason: "joined_elsewhere" } };
    await expect.poll(() => lastEvent(bens)).toMatchObject(moved);
    await ask(service, ben, `POST /v1/calls/${id}/end`);
    const { call } = await ask(service, ada, `GET /v1/calls/${id}`);
    expect(call).toMatchObject({ state: "ACTIVE", endReason: null });
    expect(call.participants.map(({ deviceId }: Person) => deviceId)).toEqual([
      ada.deviceId,
      laptop.deviceId,
    ]);
    expect(events(adas)).not.toContain("ended");
    await onLaptop.close();
  });

  it("begins anew from a device that has forgotten it with its key", async () => {
    const { id, conversationId } = await callBetween(service, ada, ben);
    const again = await startCall(service, ada, conversationId);
    expect(again).toMatchObject({ joinedExisting: false, call: { state: "RINGING" } });
    await expect.poll(() => events(bens).slice(-3)).toEqual(["ended", "updated", "ring"]);
    expect((await ask(service, ben, `GET /v1/calls/${id}`)).call.endReason).toBe("lost");
    // The other side knows no less than before, and asks the caller for the key.
    expect((await startCall(service, ben, conversationId)).joinedExisting).toBe(true);
  });

  it("ends when somebody stays away who lost the connection", async () => {
    const { id } = await callBetween(service, ada, ben);
    const seen = async () => (await ask(service, ada, `GET /v1/calls/${id}`)).call;
    await service.pass(1000);
    await service.pass(45_000);
    expect(await seen()).toMatchObject({ state: "ACTIVE" });
    await service.pass(5000);
    expect(await seen()).toMatchObject({ state: "ENDED", endReason: "lost" });
  });
});

test("pages can read all that they are told of a call", async () => {
  const { id, conversationId } = await callBetween(service, ada, ben);
  const joined = await ask(service, ben, `POST /v1/calls/${id}/join`);
  const { conversation } = await ask(service, ben, `GET /v1/conversations/${conversationId}`);
  await ask(service, ben, `POST /v1/calls/${id}/leave`);
  await expect.poll(() => lastEvent(adas).event).toBe("ended");
  const { calls } = await ask(service, ben, `GET /v1/conversations/${conversationId}/calls`);
  const told = adas.heard("call").map(({ call }) => call);
  const problems = [
    v.safeParse(CallJoin, joined),
    v.safeParse(ActiveCallSummary, conversation.activeCall),
    v.safeParse(v.array(CallRecord), [...calls, ...told]),
  ].flatMap(({ issues }) => issues ?? []);
  expect(problems).toEqual([]);
});

test("who is blocked calls nobody, and isn't told", async () => {
  const conversationId = await openDirect(service, ada, ben);
  await ask(service, ben, "POST /v1/blocks", { userId: ada.userId });
  const { call } = await startCall(service, ada, conversationId);
  expect(call.state).toBe("RINGING");
  expect(await answers(ben, "POST /v1/calls", { conversationId })).toMatchObject({ status: 403 });
  expect(await answers(ben, `GET /v1/calls/${call.id}`)).toMatchObject({ status: 404 });
  expect(await answers(ben, `POST /v1/calls/${call.id}/join`)).toMatchObject({ status: 404 });
  expect((await ask(service, ben, "GET /v1/calls/active")).calls).toEqual([]);
  expect(
    (await ask(service, ben, `GET /v1/conversations/${conversationId}`)).conversation.activeCall,
  ).toBeNull();
  await service.pass(45_000);
  await expect.poll(() => lastEvent(adas)).toMatchObject({ event: "ended", call: { endReason: "missed" } });
  expect((await ask(service, ben, `GET /v1/conversations/${conversationId}/calls`)).calls).toEqual([]);
  expect(events(bens)).toEqual([]);
});

test("a block ends the call that goes on", async () => {
  await callBetween(service, ada, ben);
  await ask(service, ben, "POST /v1/blocks", { userId: ada.userId });
  await service.pass(1000);
  await expect.poll(() => lastEvent(adas)).toMatchObject({ event: "ended" });
});

test("who blocks a caller while it rings is rung no more, and the caller just isn't answered", async () => {
  const { call } = await startCall(service, ada, await openDirect(service, ada, ben));
  await ask(service, ben, "POST /v1/blocks", { userId: ada.userId });
  await service.pass(1000);
  await expect.poll(() => lastEvent(bens).event).toBe("dismissed");
  expect((await ask(service, ada, `GET /v1/calls/${call.id}`)).call.state).toBe("RINGING");
});

test("who has to ask before writing can't ring either", async () => {
  await ask(service, ben, "PUT /v1/users/me/messaging", { dmPolicy: "connections" });
  const conversationId = await openDirect(service, ada, ben);
  expect(await answers(ada, "POST /v1/calls", { conversationId })).toMatchObject({ status: 403 });
});

describe("a call in a group", () => {
  let cat: Person;
  let conversationId: string;
  beforeEach(async () => {
    cat = await newPerson(service, `Cat${number}`);
    const body = { name: "Friends", memberIds: [ben.userId, cat.userId] };
    conversationId = (await ask(service, ada, "POST /v1/conversations/group", body)).conversation.id;
  });

  it("stops ringing where it was declined, and everywhere after a while, but goes on", async () => {
    const laptop = await secondDevice(service, ben);
    const [onLaptop, cats] = await Promise.all([listen(service, laptop), listen(service, cat)]);
    const { call } = await startCall(service, ada, conversationId);
    await expect
      .poll(() => [bens, onLaptop, cats].map((page) => lastEvent(page)?.event))
      .toEqual(Array(3).fill("ring"));

    await ask(service, ben, `POST /v1/calls/${call.id}/decline`, { reason: "declined" });
    await expect.poll(() => lastEvent(onLaptop).event).toBe("dismissed");
    expect(events(bens)).not.toContain("dismissed");
    const seenBy = async (person: Person) =>
      (await ask(service, person, "GET /v1/calls/active")).calls[0].state;
    expect([await seenBy(ben), await seenBy(cat)]).toEqual(["ACTIVE", "RINGING"]);

    await service.pass(45_000);
    await expect.poll(() => lastEvent(cats).event).toBe("dismissed");
    const late = await ask(service, cat, `POST /v1/calls/${call.id}/join`);
    expect(late.call).toMatchObject({ state: "ACTIVE", answeredAt: expect.any(Number) });
    await Promise.all([onLaptop.close(), cats.close()]);
  });

  it("ends with the last one, also when the one who began it wants to end it before", async () => {
    const { call } = await startCall(service, ada, conversationId);
    await ask(service, ben, `POST /v1/calls/${call.id}/join`);
    await ask(service, cat, `POST /v1/calls/${call.id}/join`);
    await ask(service, ada, `POST /v1/calls/${call.id}/end`);
    await ask(service, cat, `POST /v1/calls/${call.id}/leave`);
    await expect.poll(() => lastEvent(bens).call.participants).toHaveLength(1);
    expect(events(bens)).not.toContain("ended");
    await ask(service, ben, `POST /v1/calls/${call.id}/leave`);
    const ended = await ask(service, cat, `GET /v1/calls/${call.id}`);
    expect(ended.call.attended.map(({ userId }: Person) => userId)).toEqual(
      [ada, cat, ben].map((one) => one.userId),
    );
  });

  it("rings nobody who was taken out of the group meanwhile", async () => {
    const cats = await listen(service, cat);
    await startCall(service, ada, conversationId);
    await expect.poll(() => lastEvent(bens)?.event).toBe("ring");
    await ask(service, ada, `DELETE /v1/conversations/${conversationId}/members/${ben.userId}`);
    await service.pass(1000);
    await expect.poll(() => lastEvent(bens).event).toBe("dismissed");
    expect(lastEvent(cats).event).toBe("ring");
    await cats.close();
  });

  it("loses whoever is taken out of the group", async () => {
    const { call } = await startCall(service, ada, conversationId);
    await ask(service, ben, `POST /v1/calls/${call.id}/join`);
    await ask(service, ada, `DELETE /v1/conversations/${conversationId}/members/${ben.userId}`);
    await service.pass(1000);
    await expect.poll(() => lastEvent(adas).call.participants).toHaveLength(1);
  });
});

test("calls outlive the service, but not those to which nobody comes back", async () => {
  const { id } = await callBetween(service, ada, ben);
  await service.restart();
  [adas, bens] = await Promise.all([listen(service, ada), listen(service, ben)]);
  await service.pass(10_000);
  const back = await ask(service, ada, `POST /v1/calls/${id}/join`);
  expect(back).toMatchObject({
    call: { id, state: "ACTIVE" },
    media: { url: service.origin.replace("http", "ws") },
  });
  await service.pass(50_000);
  await expect.poll(() => lastEvent(bens)).toMatchObject({ event: "ended", call: { id, endReason: "lost" } });
});
