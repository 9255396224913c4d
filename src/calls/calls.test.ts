import * as v from "valibot";
import { beforeEach, expect, test, vi } from "vitest";
import { CallRecord } from "../../contract/conversations/call-records";
import { utf8 } from "../../contract/crypto/bytes";
import { ApiError } from "../application/api/api";
import { isAppBusy } from "../application/busy";
import type { ReceivedControl } from "../application/engine/engine";
import { resetPreferences, updatePreferences } from "../application/preferences/prefs";
import { applyCallRecord } from "../application/state/state-changes";
import { SealedValues } from "../application/storage/sealed-values";
import { makeEngine, type TestEngine } from "../testing/engine";
import { byId, makeConversation, makeUser } from "../testing/records";
import { CALL_ERROR_TEXTS } from "./call-errors";
import { callManager } from "./call-manager";
import type { DeviceIssues, SessionEvents } from "./call-session";
import { hangUp } from "./end-call";
import { keepCallKey, restoreCallKeys } from "./keys/kept-call-key";
import { CALLS } from "./live-calls";
import { pushToTalk, toggleCamera, toggleDeafen, toggleMicrophone } from "./own-media";
import { toggleScreenShare, watchShare } from "./screen-shares";
import { acceptCall, joinCall, startCall } from "./start-call";
import { mediaRoom, supportCalls, TestSession } from "./testing/media-room";

vi.mock("./media/create-call-media", async () => ({
  createCallMedia: (await import("./testing/media-room")).openTestSession,
}));

const KEY = btoa("k".repeat(32));
const PASS = { url: "wss://media.test", token: "pass", room: "call", limits: null };

function makeCall(given: Partial<CallRecord> = {}): CallRecord {
  const plain = {
    id: "call",
    conversationId: "dm",
    createdBy: "me",
    video: false,
    state: "RINGING",
    createdAt: Date.now(),
  };
  return { ...v.parse(CallRecord, plain), ...given };
}

beforeEach(() => {
  vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout", "setInterval", "clearInterval", "Date"] });
  supportCalls();
  mediaRoom.clear();
  sessionStorage.clear();
  return () => {
    vi.useRealTimers();
    vi.unstubAllGlobals();
    resetPreferences();
  };
});

async function makeCaller(answers: Record<string, unknown> = {}, disk?: IDBFactory): Promise<TestEngine> {
  const anna = makeUser("anna");
  const engine = await makeEngine({
    areas: [CALLS],
    disk,
    state: {
      users: byId(anna),
      conversations: byId(
        makeConversation("dm", { members: [makeUser("me"), anna] }),
        makeConversation("group", { type: "GROUP", name: "Trip", memberCount: 3 }),
        makeConversation("room", { type: "CHANNEL", name: "Lounge", voice: true }),
      ),
    },
    answers: {
      "POST /v1/calls": () => ({ call: makeCall(), media: PASS }),
      "POST /v1/calls/*/join": () => ({ call: makeCall({ createdBy: "anna" }), media: PASS }),
      "GET /v1/calls/*": () => ({ call: makeCall({ createdBy: "anna" }) }),
      "POST /v2/messages": { messageId: "m", serverTs: 1 },
      "POST /v1/calls/*/*": {},
      ...answers,
    },
  });
  CALLS.goLive?.(engine);
  return engine;
}

const callOf = (engine: TestEngine) => engine.state.get().call;
const soon = (check: () => unknown) => vi.waitFor(check, { timeout: 20_000, interval: 5 });
const phase = (engine: TestEngine, expected: string) =>
  soon(() => expect(callOf(engine).phase).toBe(expected));
const asked = ({ requests }: TestEngine, route: string) => requests.filter((one) => one.route === route);

const tell = (engine: TestEngine, event: string, call: CallRecord, extra = {}) =>
  engine.receive({ t: "call", event, call, extra });

const receiveKey = (engine: TestEngine, senderUserId = "anna", e2eeKey = KEY) =>
  CALLS.controls?.call_invite?.(engine, {
    payload: { type: "call_invite", callId: "call", e2eeKey },
    conversationId: "dm",
    senderUserId,
  } as ReceivedControl);

/** Somebody else's device, which only comes and goes. */
function makeGuest(): TestSession {
  const hearNothing = new Proxy({}, { get: () => () => {} });
  return new TestSession(hearNothing as SessionEvents);
}

/** In a call with Anna. */
async function makeTalker(answers: Record<string, unknown> = {}) {
  const engine = await makeCaller(answers);
  void startCall(engine, "dm", false);
  await phase(engine, "outgoing");
  await soon(() => expect(mediaRoom.last().room).toBe("call"));
  const session = mediaRoom.last();
  const anna = makeGuest();
  await anna.connect(PASS, KEY);
  await phase(engine, "connected");
  return { engine, session, anna };
}

test("a call rings, begins with the other one, and leaves nothing behind", async () => {
  const engine = await makeCaller();
  void startCall(engine, "dm", false);
  await soon(() => expect(mediaRoom.last().room).toBe("call"));
  expect([callOf(engine).phase, callOf(engine).connectedAt, isAppBusy()]).toEqual(["outgoing", null, true]);
  const [invitation] = asked(engine, "POST /v2/messages");
  const payload = { type: "call_invite", callId: "call", video: false, e2eeKey: mediaRoom.last().key };
  expect(invitation?.body).toMatchObject({ conversationId: "dm", cls: "control", payload });
  await tell(engine, "alerted", makeCall());
  expect(callOf(engine).alerted).toBe(true);

  const anna = makeGuest();
  await anna.connect(PASS, KEY);
  expect(callOf(engine)).toMatchObject({ phase: "connected", connectedAt: expect.any(Number) });
  expect(callOf(engine).participants).toHaveLength(2);

  hangUp(engine);
  expect(callOf(engine)).toMatchObject({ phase: "ended", endReason: "hangup", participants: [] });
  expect(asked(engine, "POST /v1/calls/call/end")).toHaveLength(1);
  expect(mediaRoom.sessions[0]?.isOver).toBe(true);
  vi.advanceTimersByTime(1500);
  expect([callOf(engine).phase, isAppBusy(), vi.getTimerCount()]).toEqual(["idle", false, 0]);
});

test.each([
  ["its maker", { createdBy: "anna" }, true],
  ["somebody else", { createdBy: "ben" }, false],
  [
    "somebody in the voice room",
    { voiceRoom: true, participants: [{ userId: "anna", deviceId: "a" }] },
    true,
  ],
  ["somebody outside of the voice room", { voiceRoom: true, participants: [] }, false],
  ["its maker, in another conversation", { createdBy: "anna", conversationId: "group" }, false],
  ["its maker, when it is over", { createdBy: "anna", state: "ENDED" }, false],
])("a call's key from %s", async (_, call, isTaken) => {
  const engine = await makeCaller({ "GET /v1/calls/call": { call: makeCall(call) } });
  await receiveKey(engine);
  expect(callManager(engine).keys.get("call")?.key).toBe(isTaken ? KEY : undefined);
});

test("a call comes in, its sound ends with it, and only one call rings at a time", async () => {
  const closed = vi.fn(async () => {});
  const silent = { resume: async () => {}, decodeAudioData: () => new Promise(() => {}), close: closed };
  vi.stubGlobal("AudioContext", function context() {
    return silent;
  });
  vi.stubGlobal("fetch", () => new Promise(() => {}));
  const engine = await makeCaller();
  await tell(engine, "ring", makeCall({ createdBy: "anna" }));
  expect(callOf(engine)).toMatchObject({ phase: "incoming", title: "Anna", isGroup: false });
  expect(asked(engine, "POST /v1/calls/call/alerted")).toHaveLength(1);

  await tell(engine, "ring", makeCall({ id: "other", conversationId: "dm2", createdBy: "ben" }));
  expect(asked(engine, "POST /v1/calls/other/decline")[0]?.body).toEqual({ reason: "busy" });
  const groupCall = makeCall({
    id: "trip",
    conversationId: "group",
    createdBy: "ben",
    conversationType: "GROUP",
  });
  await tell(engine, "ring", groupCall);
  expect(asked(engine, "POST /v1/calls/trip/decline")).toEqual([]);

  await tell(engine, "ended", makeCall({ createdBy: "anna", state: "ENDED", endReason: "missed" }));
  expect([callOf(engine).phase, closed.mock.calls.length]).toEqual(["idle", 1]);
  await tell(engine, "ring", makeCall({ createdBy: "anna" }));
  expect(callOf(engine).phase).toBe("idle");
});

test.each([
  [
    "this person answers on another device",
    "updated",
    { participants: [{ userId: "me", deviceId: "phone" }] },
  ],
  ["another device declines", "dismissed", {}],
])("it stops ringing when %s", async (_, event, change) => {
  const engine = await makeCaller();
  await tell(engine, "ring", makeCall({ createdBy: "anna" }));
  await tell(engine, event, makeCall({ createdBy: "anna", ...change }));
  expect(callOf(engine).phase).toBe("idle");
});

test.each([
  ["rings", "alerted", {}, { phase: "outgoing", alerted: true }],
  ["is busy", "declined", { reason: "busy" }, { phase: "ended", endReason: "busy", error: null }],
])("the other side %s before the service has answered the caller", async (_, event, extra, expected) => {
  let answer = (_: unknown) => {};
  const engine = await makeCaller({ "POST /v1/calls": () => new Promise((done) => (answer = done)) });
  const starting = startCall(engine, "dm", false);
  await soon(() => expect(asked(engine, "POST /v1/calls")).toHaveLength(1));
  await tell(engine, event, makeCall(), extra);
  answer({ call: makeCall(), media: PASS });
  await starting;
  expect(callOf(engine)).toMatchObject(expected);
});

test("two who call each other at the same moment are in one call, and nobody is busy", async () => {
  let answer = (_: unknown) => {};
  const engine = await makeCaller({ "POST /v1/calls": () => new Promise((done) => (answer = done)) });
  void startCall(engine, "dm", false);
  await soon(() => expect(asked(engine, "POST /v1/calls")).toHaveLength(1));
  const annas = makeCall({ createdBy: "anna" });
  await tell(engine, "ring", annas);
  await receiveKey(engine);
  answer({ call: annas, media: PASS, joinedExisting: true });
  await soon(() => expect(mediaRoom.last()).toMatchObject({ room: "call", key: KEY }));
  expect(asked(engine, "POST /v1/calls/call/decline")).toEqual([]);
  expect(asked(engine, "POST /v2/messages")).toEqual([]);
});

test("who waits for a call's key is in the call as soon as it comes", async () => {
  const engine = await makeCaller();
  const joining = joinCall(engine, "dm", "call", false);
  await soon(() => expect(callOf(engine).waitingForKey).toBe(true));
  const before = Date.now();
  await receiveKey(engine);
  // No time passes here by itself.
  await joining;
  expect([mediaRoom.last().key, callOf(engine).waitingForKey, Date.now() - before]).toEqual([KEY, false, 0]);
});

test("without its key nobody stays in a call; the key is asked for twice", async () => {
  const engine = await makeCaller();
  const joining = joinCall(engine, "dm", "call", false);
  await vi.advanceTimersByTimeAsync(11_000);
  await joining;
  expect(callOf(engine)).toMatchObject({ phase: "ended", error: CALL_ERROR_TEXTS.NO_KEY });
  const requests = asked(engine, "POST /v2/messages").map(
    ({ body }) => (body as { payload: unknown }).payload,
  );
  expect(requests).toEqual(Array(2).fill({ type: "call_key_request", callId: "call" }));
  expect(asked(engine, "POST /v1/calls/call/leave")).toHaveLength(1);
});

test.each([
  [{ joinedExisting: false }, "end"],
  [{ joinedExisting: true }, "leave"],
])("who hangs up before the service has answered %j is not left in the call", async (given, way) => {
  let answer = (_: unknown) => {};
  const engine = await makeCaller({ "POST /v1/calls": () => new Promise((done) => (answer = done)) });
  const starting = startCall(engine, "dm", false);
  await soon(() => expect(asked(engine, "POST /v1/calls")).toHaveLength(1));
  hangUp(engine);
  answer({ call: makeCall(), media: PASS, ...given });
  await starting;
  expect(asked(engine, `POST /v1/calls/call/${way}`)).toHaveLength(1);
  expect([callOf(engine).phase, mediaRoom.last().isOver]).toEqual(["ended", true]);
});

test("a call whose beginning isn't answered doesn't ring on without its caller", async () => {
  const begun = makeCall({ participants: [{ userId: "me", deviceId: "here" }] });
  const engine = await makeCaller({
    "POST /v1/calls": new ApiError(0, "network", "Away"),
    "GET /v1/calls/active": { calls: [begun] },
  });
  await startCall(engine, "dm", false);
  expect(callOf(engine)).toMatchObject({ phase: "ended", endReason: "error" });
  await soon(() => expect(asked(engine, "POST /v1/calls/call/leave")).toHaveLength(1));
});

test("without a microphone nobody is called, but a call can be answered", async () => {
  const engine = await makeCaller();
  mediaRoom.devices = { microphone: "denied", camera: null };
  await startCall(engine, "dm", false);
  expect(callOf(engine).error).toBe(CALL_ERROR_TEXTS.device("microphone", "denied"));
  expect(asked(engine, "POST /v1/calls")).toEqual([]);
  vi.advanceTimersByTime(4000);
  expect(callOf(engine).phase).toBe("idle");

  await tell(engine, "ring", makeCall({ createdBy: "anna" }));
  await receiveKey(engine);
  void acceptCall(engine);
  await soon(() => expect(mediaRoom.last().room).toBe("call"));
  expect(callOf(engine)).toMatchObject({ micOn: false, devices: { microphone: "denied" } });
  mediaRoom.devices = { microphone: null, camera: null };
  await toggleMicrophone(engine);
  expect(callOf(engine)).toMatchObject({ micOn: true, devices: { microphone: null } });
});

test.each([
  [{ joinMuted: true }, { micOn: false, deafened: false }],
  [
    { pushToTalk: true, pttKey: "F8" },
    { micOn: false, deafened: false },
  ],
  [{ joinDeafened: true }, { micOn: false, deafened: true }],
])("who joins with %j is never heard before they want to be", async (preferences, expected) => {
  updatePreferences(preferences);
  const { engine, session } = await makeTalker();
  expect(callOf(engine)).toMatchObject(expected);
  expect([session.wasHeard, session.isDeafened]).toEqual([false, expected.deafened]);
  // Whoever unmutes wants to hear as well.
  await toggleMicrophone(engine);
  expect(callOf(engine)).toMatchObject({ micOn: true, deafened: false });
  expect([session.wasHeard, session.isDeafened]).toEqual([true, false]);
});

test.each([
  ["mutes", toggleMicrophone],
  ["turns all sound off", toggleDeafen],
])("who %s while the devices still open is not heard", async (_, turnOff) => {
  let open = (_: DeviceIssues) => {};
  mediaRoom.devices = new Promise((done) => (open = done));
  const engine = await makeCaller();
  void startCall(engine, "dm", false);
  await turnOff(engine);
  open({ microphone: null, camera: null });
  await soon(() => expect(mediaRoom.last().room).toBe("call"));
  expect([callOf(engine).micOn, mediaRoom.last().wasHeard]).toEqual([false, false]);
});

test("all sound off and on again restores the microphone, and a short press of the key to talk ends", async () => {
  const { engine } = await makeTalker();
  await toggleDeafen(engine);
  expect(callOf(engine)).toMatchObject({ micOn: false, deafened: true });
  await toggleMicrophone(engine);
  expect(callOf(engine)).toMatchObject({ micOn: true, deafened: false });
  updatePreferences({ pushToTalk: true, pttKey: "F8" });
  await pushToTalk(engine, false);
  await Promise.all([pushToTalk(engine, true), pushToTalk(engine, false)]);
  expect(callOf(engine).micOn).toBe(false);
});

test("with all sound on again nobody is heard who is to be silent", async () => {
  updatePreferences({ joinDeafened: true, joinMuted: true, pttKey: "F8" });
  const { engine, session } = await makeTalker();
  await toggleDeafen(engine);
  expect(callOf(engine)).toMatchObject({ deafened: false, micOn: false });
  expect(session.wasHeard).toBe(false);

  updatePreferences({ pushToTalk: true });
  await pushToTalk(engine, true);
  await toggleDeafen(engine);
  await pushToTalk(engine, false);
  await toggleDeafen(engine);
  expect(callOf(engine)).toMatchObject({ deafened: false, micOn: false });
});

test("a lost connection is sought again for a while, and then all but the own shared screen is as it was", async () => {
  const times: number[] = [];
  const { engine, session, anna } = await makeTalker({
    "POST /v1/calls/*/join": () => {
      times.push(Date.now());
      if (times.length < 5) throw new ApiError(503, "down", "Down");
      return { call: makeCall(), media: PASS };
    },
  });
  await toggleMicrophone(engine);
  await toggleScreenShare(engine);
  await anna.startShare({ quality: "standard", audio: false });
  const lostAt = Date.now();
  session.lose("SERVER_SHUTDOWN");
  expect(callOf(engine).phase).toBe("reconnecting");
  await vi.advanceTimersByTimeAsync(19_500);
  expect(times.map((time) => time - lostAt)).toEqual([1000, 3000, 7000, 13_000, 19_000]);
  await phase(engine, "connected");
  const { micOn, watching, screenSharing, notice } = callOf(engine);
  expect([micOn, watching]).toEqual([false, expect.any(String)]);
  // Nobody goes on presenting what the others don't see.
  expect([screenSharing, notice]).toEqual([false, expect.stringContaining("Share it again")]);
  expect(mediaRoom.last()).toMatchObject({ room: "call", wasHeard: false, watched: watching });
});

test("what is turned off while the connection is away stays off", async () => {
  const { engine, session } = await makeTalker();
  await toggleCamera(engine);
  session.lose(null);
  await toggleMicrophone(engine);
  expect(callOf(engine)).toMatchObject({ phase: "reconnecting", micOn: false });
  let open = (_: DeviceIssues) => {};
  mediaRoom.devices = new Promise((done) => (open = done));
  await vi.advanceTimersByTimeAsync(1000);
  await soon(() => expect(mediaRoom.last()).not.toBe(session));
  await toggleCamera(engine);
  open({ microphone: null, camera: null });
  await soon(() => expect(mediaRoom.last().room).toBe("call"));
  expect(mediaRoom.last()).toMatchObject({ wasHeard: false, camera: false });
  expect(callOf(engine)).toMatchObject({ micOn: false, cameraOn: false });
});

test.each([
  ["the call has ended meanwhile", new ApiError(410, "call_ended", "Over"), "ended", 0],
  ["the service stays away", new ApiError(0, "network", "Away"), "lost", 1],
])("it is given up when %s", async (_, refusal, endReason, farewells) => {
  const { engine, session } = await makeTalker({ "POST /v1/calls/*/join": refusal });
  session.lose(null);
  while (callOf(engine).phase === "reconnecting") await vi.advanceTimersByTimeAsync(500);
  expect(callOf(engine)).toMatchObject({ phase: "ended", endReason });
  expect(asked(engine, "POST /v1/calls/call/end")).toHaveLength(farewells);
});

test("who is taken out of a call doesn't end it for the others", async () => {
  const { engine, session } = await makeTalker();
  session.lose("PARTICIPANT_REMOVED");
  expect(callOf(engine)).toMatchObject({ phase: "ended", endReason: "removed" });
  await tell(engine, "ended", makeCall({ endReason: "joined_elsewhere" }));
  expect(callOf(engine).endReason).toBe("joined_elsewhere");
  expect(asked(engine, "POST /v1/calls/call/end")).toEqual([]);
});

test("the other side of a direct call has half a minute to come back", async () => {
  const { engine, anna } = await makeTalker();
  await anna.disconnect();
  vi.advanceTimersByTime(1000);
  expect(callOf(engine).peerReconnecting).toBe(true);
  await makeGuest().connect(PASS, KEY);
  expect(callOf(engine)).toMatchObject({ phase: "connected", peerReconnecting: false });
  await mediaRoom.last().disconnect();
  vi.advanceTimersByTime(30_000);
  expect(callOf(engine)).toMatchObject({ phase: "ended", endReason: "lost" });
});

test("a shared screen shows by itself until the user closes it", async () => {
  const { engine, session, anna } = await makeTalker();
  await anna.startShare({ quality: "standard", audio: false });
  const [share] = callOf(engine).shares;
  expect([callOf(engine).watching, session.watched]).toEqual([share?.key, share?.key]);
  watchShare(engine, null);
  const ben = makeGuest();
  await ben.connect(PASS, KEY);
  await ben.startShare({ quality: "standard", audio: false });
  expect(callOf(engine)).toMatchObject({ watching: null, watchDismissed: true });
  for (const sharer of [anna, ben]) await sharer.stopShare();
  await ben.startShare({ quality: "standard", audio: false });
  expect(callOf(engine).watching).toBe(callOf(engine).shares[0]?.key);
});

test("a shared screen keeps to the qualities that the call allows", async () => {
  const { engine, session } = await makeTalker();
  await toggleScreenShare(engine, { quality: "max60", audio: true });
  expect(callOf(engine)).toMatchObject({ screenSharing: true, shareQuality: "high", shareAudio: true });
  await toggleScreenShare(engine);
  expect([session.sharing, callOf(engine).shareQuality]).toEqual([false, null]);
  mediaRoom.sharesSound = false;
  await toggleScreenShare(engine, { quality: "high", audio: true });
  expect(callOf(engine)).toMatchObject({ screenSharing: true, shareAudio: false });
});

test("who may speak or may no longer hears of it, and who is silenced can't turn their microphone on", async () => {
  const engine = await makeCaller();
  void startCall(engine, "room", false);
  await phase(engine, "connected");
  const session = mediaRoom.last();
  const saysThat = (words: string) => expect.stringContaining(words);
  session.allow("none");
  await soon(() => expect(callOf(engine)).toMatchObject({ listenOnly: true, micOn: false }));
  expect(callOf(engine).notice).toEqual(saysThat("only listen"));
  session.allow("allowed");
  expect(callOf(engine)).toMatchObject({ listenOnly: false, notice: saysThat("can speak") });
  session.allow("silenced");
  await toggleMicrophone(engine);
  expect(callOf(engine)).toMatchObject({ listenOnly: false, silenced: true, micOn: false });
  expect(callOf(engine).notice).toEqual(saysThat("muted you"));
  session.allow("allowed");
  expect(callOf(engine).notice).toEqual(saysThat("can speak"));
  await toggleMicrophone(engine);
  expect(callOf(engine)).toMatchObject({ silenced: false, micOn: true });
});

test("after an interruption a missed call rings, and a call that is over ends", async () => {
  const answers = { "GET /v1/calls/active": { calls: [makeCall({ createdBy: "anna" })] } };
  const engine = await makeCaller(answers);
  await engine.receive({ t: "queue.drained" });
  await phase(engine, "incoming");
  engine.answers["GET /v1/calls/*"] = { call: makeCall({ state: "ENDED" }) };
  await engine.receive({ t: "queue.drained" });
  await phase(engine, "idle");
});

test.each([
  ["begun", "me"],
  ["joined", "anna"],
])(
  "who has %s a group's call comes back to it after a reload, and nothing is kept of one that is over",
  async (_, createdBy) => {
    const call = makeCall({ conversationId: "group", conversationType: "GROUP", createdBy });
    const answers = {
      "POST /v1/calls": { call, media: PASS, joinedExisting: createdBy !== "me" },
      "POST /v1/calls/*/join": { call, media: PASS },
      "GET /v1/calls/*": { call },
    };
    const engine = await makeCaller(answers);
    void startCall(engine, "group", false);
    if (createdBy !== "me") {
      const sent = { callId: "call", conversationId: "group", fromUserId: createdBy, key: KEY };
      callManager(engine).keys.accept(sent);
    }
    await phase(engine, "connected");
    const { key } = mediaRoom.last();
    await soon(async () => expect(await engine.store.getValue("callKey")).toBeDefined());
    engine.stop();

    const back = await makeCaller(answers, engine.disk);
    CALLS.refreshed?.(back);
    await soon(() => expect(callManager(back).keys.get("call")).not.toBeNull());
    void joinCall(back, "group", "call", false);
    await phase(back, "connected");
    expect(mediaRoom.last().key).toBe(key);
    await tell(back, "ended", { ...call, state: "ENDED" });
    await soon(async () => expect(await back.store.getValue("callKey")).toBeUndefined());
  },
);

test("whoever was in several groups' calls comes back to each that goes on, also from an earlier version", async () => {
  const call = (id: string, state: string) => makeCall({ id, state, conversationId: "group" });
  const engine = await makeCaller({
    "GET /v1/calls/first": { call: call("first", "ACTIVE") },
    "GET /v1/calls/over": { call: call("over", "ENDED") },
    "GET /v1/calls/unknown": new ApiError(503, "down", "Down"),
    "GET /v1/calls/last": { call: call("last", "ACTIVE") },
  });
  const keyOf = (callId: string) => ({ callId, conversationId: "group", fromUserId: "me", key: KEY });
  const sealed = new SealedValues(engine.store, engine.device.userId);
  await sealed.write("callKey", utf8(JSON.stringify(keyOf("first"))));
  await Promise.all(["over", "unknown", "last"].map((id) => keepCallKey(engine, keyOf(id))));
  await restoreCallKeys(engine);
  const { keys } = callManager(engine);
  const ids = ["first", "over", "unknown", "last"];
  expect(ids.filter((id) => keys.get(id))).toEqual(["first", "last"]);
  expect(await sealed.read("callKey")).toEqual(["first", "unknown", "last"].map(keyOf));
});

/** In a group's call that this device has begun. */
async function makeHost(answers: Record<string, unknown> = {}) {
  const call = makeCall({ conversationId: "group", conversationType: "GROUP", state: "ACTIVE" });
  const engine = await makeCaller({
    "POST /v1/calls": { call, media: PASS, joinedExisting: false },
    "POST /v1/calls/*/join": { call, media: PASS },
    "GET /v1/calls/*": { call },
    ...answers,
  });
  engine.state.update((state) => applyCallRecord(state, call));
  void startCall(engine, "group", false);
  await phase(engine, "connected");
  await soon(async () => expect(await engine.store.getValue("callKey")).toBeDefined());
  return { engine, call, session: mediaRoom.last() };
}

test.each([
  ["is over", { state: "ENDED", endReason: "hangup" }],
  ["goes on without this person", { endReason: "removed" }],
])("the key of a call that %s goes at once", async (_, change) => {
  const { engine, call } = await makeHost();
  await tell(engine, "ended", { ...call, ...change });
  expect(callManager(engine).keys.get("call")).toBeNull();
  await soon(async () => expect(await engine.store.getValue("callKey")).toBeUndefined());
});

test.each<[string, (host: Awaited<ReturnType<typeof makeHost>>) => unknown]>([
  [
    "goes on with another device",
    ({ engine, call }) => tell(engine, "ended", { ...call, endReason: "joined_elsewhere" }),
  ],
  ["is taken out before hearing of that device", ({ session }) => session.lose("PARTICIPANT_REMOVED")],
  ["hangs up", ({ engine }) => hangUp(engine)],
  ["can't be reached any more", ({ session }) => session.lose("DUPLICATE_IDENTITY")],
])("who has begun a group's call and %s still lets others in, and can come back", async (_, leave) => {
  const host = await makeHost();
  const { engine } = host;
  const { key } = mediaRoom.last();
  await leave(host);
  expect(callOf(engine).phase).toBe("ended");
  await CALLS.controls?.call_key_request?.(engine, {
    payload: { type: "call_key_request", callId: "call" },
    conversationId: "group",
    senderUserId: "me",
  } as ReceivedControl);
  await soon(() => {
    const answer = { type: "call_invite", callId: "call", video: false, e2eeKey: key };
    expect(asked(engine, "POST /v2/messages").at(-1)?.body).toMatchObject({ payload: answer });
  });
  void joinCall(engine, "group", "call", false);
  await phase(engine, "connected");
  expect(mediaRoom.last().key).toBe(key);
});

test.each<[string, (session: TestSession) => unknown]>([
  ["the connection turns out to be lost", (session) => session.lose(null)],
  ["the media server has let this device go", (session) => session.lose("PARTICIPANT_REMOVED")],
  ["the library finds its connection again by itself", () => {}],
])("who slept through a minute of a call isn't heard again by themselves: %s", async (_, wake) => {
  const { engine, session } = await makeHost();
  vi.setSystemTime(Date.now() + 62_000);
  wake(session);
  await vi.advanceTimersByTimeAsync(1000);
  expect(callOf(engine)).toMatchObject({ phase: "ended", endReason: "lost" });
  expect([session.isOver, asked(engine, "POST /v1/calls/call/join")]).toEqual([true, []]);
  await vi.advanceTimersByTimeAsync(30_000);
  expect([callOf(engine).phase, isAppBusy(), mediaRoom.sessions.length]).toEqual(["idle", false, 1]);
});

test("whoever had muted themselves and comes back after a long loss is neither heard nor seen", async () => {
  const { engine, session } = await makeHost();
  if (callOf(engine).micOn) await toggleMicrophone(engine);
  vi.setSystemTime(Date.now() + 62_000);
  session.lose(null);
  await vi.advanceTimersByTimeAsync(2000);
  expect(callOf(engine).phase).toBe("idle");
  void joinCall(engine, "group", "call", true);
  await phase(engine, "connected");
  expect(callOf(engine)).toMatchObject({ micOn: false, cameraOn: false });
  expect(mediaRoom.last()).toMatchObject({ wasHeard: false, camera: false });

  // After their own goodbye it is a call like any other.
  hangUp(engine);
  void joinCall(engine, "group", "call", false);
  await phase(engine, "connected");
  expect(callOf(engine).micOn).toBe(true);
});

test("whoever was muted in a call that was lost is heard in the next one", async () => {
  const { engine, session } = await makeTalker();
  await toggleMicrophone(engine);
  vi.setSystemTime(Date.now() + 62_000);
  session.lose(null);
  await vi.advanceTimersByTimeAsync(2000);
  expect(callOf(engine)).toMatchObject({ phase: "idle" });
  engine.answers["POST /v1/calls"] = { call: makeCall({ id: "next" }), media: PASS };
  void startCall(engine, "dm", false);
  await soon(() => expect(mediaRoom.last()).toMatchObject({ room: "call", wasHeard: true }));
  expect(callOf(engine)).toMatchObject({ callId: "next", micOn: true });
});

test("who falls asleep while the connection is sought doesn't come back by themselves, but after a nap they do", async () => {
  const { engine, session } = await makeHost();
  session.lose(null);
  vi.setSystemTime(Date.now() + 30_000);
  await vi.advanceTimersByTimeAsync(1000);
  await phase(engine, "connected");
  mediaRoom.last().lose(null);
  vi.setSystemTime(Date.now() + 62_000);
  await vi.advanceTimersByTimeAsync(7000);
  expect(asked(engine, "POST /v1/calls/call/join")).toHaveLength(1);
  expect(callOf(engine).phase).toBe("idle");
});

test("a lost connection takes no call back from the user's other device", async () => {
  const participants = [{ userId: "me", deviceId: "phone" }];
  const { engine, call, session } = await makeHost();
  engine.answers["GET /v1/calls/*"] = { call: { ...call, participants } };
  session.lose(null);
  await vi.advanceTimersByTimeAsync(1000);
  await soon(() => expect(callOf(engine)).toMatchObject({ phase: "ended", endReason: "joined_elsewhere" }));
  expect(asked(engine, "POST /v1/calls/call/join")).toEqual([]);
});

test("who joins another call while one rings is busy for its caller", async () => {
  const call = makeCall({ id: "lounge", conversationId: "room", voiceRoom: true });
  const engine = await makeCaller({ "POST /v1/calls": { call, media: PASS } });
  await tell(engine, "ring", makeCall({ createdBy: "anna" }));
  void startCall(engine, "room", false);
  await phase(engine, "connected");
  expect(callOf(engine).callId).toBe("lounge");
  expect(asked(engine, "POST /v1/calls/call/decline")[0]?.body).toEqual({ reason: "busy" });
});

test("with the account the call stops", async () => {
  const { engine, session } = await makeTalker();
  engine.stop();
  expect([callOf(engine).phase, session.isOver, isAppBusy()]).toEqual(["idle", true, false]);
  expect(callManager(engine).keys.get("call")).toBeNull();
});
