/*
 * Checks when a connection request is announced and when it stays quiet: once per request, not
 * over the open conversation with the one who asks, not during a pause, and not again after a
 * restart. The first test calls newIncomingRequests directly. The others send frames to an engine
 * with the CONNECTIONS area and look at its notices, after waiting for the person to appear in the
 * state.
 */
import { expect, test, vi } from "vitest";
import { HOUR_MS } from "../../../contract/time/durations";
import { refreshOwnUser } from "../../application/engine/connection/own-user";
import { readingPlace } from "../../application/engine/reading/reading-place";
import { makeEngine } from "../../testing/engine";
import { byId, makeConversation, makeUser } from "../../testing/records";
import { CONNECTIONS, newIncomingRequests, refreshConnections } from "./known-connections";

/**
 * The time is a small number, since it is compared with the time last told and nothing else.
 */
const ask = (id: string, at: number) => ({ user: makeUser(id), at });
const idsOf = (requests: readonly { user: { id: string } }[]) => requests.map(({ user }) => user.id);

test("a request is told of once, also over restarts, and again when it comes again", () => {
  const [ada, ben] = [ask("ada", 10), ask("ben", 20)];
  // Without a previous list all are taken as known, so the time decides: 10 isn't later than 10,
  // 20 is.
  expect(idsOf(newIncomingRequests(null, [ada, ben], 10))).toEqual(["ben"]);
  // Both times are covered by 20, but ben wasn't in the previous list and counts as new.
  expect(idsOf(newIncomingRequests([ada], [ada, ben], 20))).toEqual(["ben"]);
  // Ada was gone at the last look and is back. She is told of again, although her time of 10 lies
  // before 20.
  expect(idsOf(newIncomingRequests([], [ada], 20))).toEqual(["ada"]);
});

const TOLD = "Ada sent you a connection request. Accept it in Friends › Pending.";

test.each([
  { text: TOLD, open: null, pausedUntil: 0 },
  { text: TOLD, open: "with-ben", pausedUntil: 0 },
  // The banner over the conversation asks already.
  { text: undefined, open: "with-ada", pausedUntil: 0 },
  { text: undefined, open: null, pausedUntil: Number.MAX_SAFE_INTEGER },
])("in $open, with notifications paused until $pausedUntil, a request is told of as $text", async (given) => {
  const list = { connected: [], incoming: [ask("ada", 10)], outgoing: [] };
  // One conversation for each, so that one of the two can be open while ada asks.
  const talks = ["ada", "ben"].map((id) => makeConversation(`with-${id}`, { members: [makeUser(id)] }));
  const engine = await makeEngine({
    areas: [CONNECTIONS],
    state: { server: { features: ["connections"] } as never, conversations: byId(...talks) },
    answers: { "GET /v1/connections": list },
  });
  // Set before the frame arrives, as is the pause below, because both are read at the moment of
  // announcing.
  readingPlace(engine).conversationId = given.open;
  engine.state.update((state) => ({
    ...state,
    me: state.me && { ...state.me, notificationsPausedUntil: given.pausedUntil },
  }));
  await engine.receive({ t: "connections.updated" });
  // The load adds the people to the state and announces right after, with no wait between. Once
  // ada is there, a notice would be too.
  await vi.waitFor(() => expect(engine.state.get().users.ada).toBeDefined());
  // Without any notice this is undefined, which is what the quiet cases expect.
  expect(engine.state.get().notices[0]?.text).toBe(given.text);
});

test("a request that came while notices were paused is told of once they aren't", async () => {
  const keys = { identityKey: "key", fingerprint: "0000" };
  // This object is changed later in the test and is what the server answers with, so changing it
  // changes the next answer.
  const me = { ...makeUser("me"), ...keys, notificationsPausedUntil: Date.now() + HOUR_MS };
  const engine = await makeEngine({
    areas: [CONNECTIONS],
    state: { server: { features: ["connections"] } as never },
    answers: {
      "GET /v1/connections": { connected: [], incoming: [ask("ada", 10)], outgoing: [] },
      "GET /v1/users/me": () => ({ user: me }),
    },
  });
  const notices = () => engine.state.get().notices.map(({ text }) => text);
  // The engine has to know of the pause before the request comes, or the request would be told of
  // at once.
  await refreshOwnUser(engine);
  await engine.receive({ t: "connections.updated" });
  await vi.waitFor(() => expect(engine.state.get().users.ada).toBeDefined());
  expect(notices()).toEqual([]);
  // Ends the pause on the server's side alone. The engine learns of it when the frame below makes
  // it fetch its own user.
  me.notificationsPausedUntil = 0;
  await engine.receive({ t: "user.updated", userId: "me" });
  // Ada is already in the known list by now. She is still told of because her time of 10 is later
  // than the stored 0, which the pause left untouched.
  await vi.waitFor(() => expect(notices()).toEqual([TOLD]));
  // The stored time is now 10, so nothing is waiting and neither this frame nor the refresh below
  // adds a second notice.
  await engine.receive({ t: "user.updated", userId: "me" });
  await refreshConnections(engine);
  expect(notices()).toEqual([TOLD]);
});

test("each account is told of its own requests, and at its next start not again", async () => {
  // Starts an engine, lets one request list arrive and counts the notices. Passing the disk of an
  // earlier engine stands for the next start of the same account.
  const noticesOf = async (incoming: ReturnType<typeof ask>[], disk?: IDBFactory) => {
    const engine = await makeEngine({
      areas: [CONNECTIONS],
      disk,
      state: { server: { features: ["connections"] } as never },
      answers: { "GET /v1/connections": { connected: [], incoming, outgoing: [] } },
    });
    await engine.receive({ t: "connections.updated" });
    await vi.waitFor(() => expect(engine.state.get().users.ada).toBeDefined());
    return { disk: engine.disk, notices: engine.state.get().notices.length };
  };
  const { disk, notices } = await noticesOf([ask("ada", 20)]);
  expect(notices).toBe(1);
  // The time of 10 lies before the 20 that the first account was told of. Were that time shared
  // between accounts, this request would stay quiet.
  expect(await noticesOf([ask("ada", 10)])).toMatchObject({ notices: 1 });
  // Tried again until it holds, as the time told may not be on the disk yet when the first
  // engine's notice is counted. Once it is, 20 isn't later than 20 and the new start stays quiet.
  await vi.waitFor(async () => {
    expect(await noticesOf([ask("ada", 20)], disk)).toMatchObject({ notices: 0 });
  });
});
