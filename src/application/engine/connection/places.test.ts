/*
 * Checks how the lists of communities and conversations hold up when answers and events cross. The
 * tests feed events to an engine with prepared answers, then read its state or count its requests.
 * An answer can be held back, so that something newer happens between the asking and the answer.
 */
import { expect, onTestFinished, test, vi } from "vitest";
import { makeEngine, type TestEngineOptions } from "../../../testing/engine";
import { byId, makeConversation, makeOrg } from "../../../testing/records";
import { CONVERSATIONS } from "../conversations";
import {
  catchUpOnConversations,
  loadChannels,
  PLACES,
  refreshCommunities,
  refreshConversations,
  showCommunity,
} from "./places";

const channel = (id: string, orgId: string, more = {}) =>
  makeConversation(id, { type: "CHANNEL", orgId, joined: true, ...more });

/** Answers that wait until the test gives them. */
function held() {
  const waiting: ((answer: object) => void)[] = [];
  return {
    answer: () => new Promise((resolve) => waiting.push(resolve)),
    // Waits for a request first, as the engine may not have asked yet, and then answers the one
    // that has waited longest.
    async give(answer: object) {
      await vi.waitFor(() => expect(waiting).not.toHaveLength(0));
      waiting.shift()?.(answer);
    },
  };
}

function open(options: TestEngineOptions) {
  return makeEngine({ areas: [PLACES, CONVERSATIONS], ...options });
}

const requestsOf = (engine: Awaited<ReturnType<typeof open>>, route: string) =>
  engine.requests.filter((request) => request.route === route).length;

test("a list that was asked for before the user left doesn't bring the community back", async () => {
  const [club, shed] = [makeOrg("club"), makeOrg("shed")];
  const channels = [channel("talk", "club"), channel("tools", "shed")];
  const [orgs, conversations] = [held(), held()];
  const engine = await open({
    state: { orgs: [club, shed], conversations: byId(...channels) },
    answers: { "GET /v1/orgs": orgs.answer, "GET /v1/conversations": conversations.answer },
  });
  const refreshes = [refreshCommunities(engine), refreshConversations(engine)];
  await vi.waitFor(() => expect(engine.requests).toHaveLength(2));
  // Both loads have taken their starting time by now. This marks `shed` and its channel `tools` as
  // changed later, so each list is taken in without them.
  await engine.receive({ t: "org.deleted", orgId: "shed", reason: null });
  await orgs.give({ orgs: [club, shed] });
  await conversations.give({ conversations: channels });
  await Promise.all(refreshes);
  const state = engine.state.get();
  expect([state.orgs.map(({ id }) => id), Object.keys(state.conversations)]).toEqual([["club"], ["talk"]]);
});

test("a list that was asked for before the user came doesn't take the channels away again", async () => {
  const conversations = held();
  const engine = await open({
    answers: {
      "GET /v1/conversations": conversations.answer,
      "GET /v1/orgs/club/channels": { channels: [channel("welcome", "club"), channel("talk", "club")] },
    },
  });
  const refresh = refreshConversations(engine);
  await vi.waitFor(() => expect(engine.requests).toHaveLength(1));
  showCommunity(engine, makeOrg("club"));
  // The two channels are new here, so `tellEntered` marks them. Without that, the empty list
  // below, which was asked for earlier, would remove them.
  await loadChannels(engine, "club");
  await conversations.give({ conversations: [] });
  await refresh;
  expect(Object.keys(engine.state.get().conversations)).toEqual(["welcome", "talk"]);
});

test("crowds that come and go don't make everybody load all conversations, but new rights do, soon", async () => {
  vi.useFakeTimers({ shouldAdvanceTime: true });
  onTestFinished(() => void vi.useRealTimers());
  let memberCount = 9999;
  const club = () => makeOrg("club", { memberCount });
  const engine = await open({
    state: { orgs: [club()], conversations: byId(channel("talk", "club")) },
    answers: {
      "GET /v1/orgs": () => ({ orgs: [club()] }),
      "GET /v1/conversations": { conversations: [channel("talk", "club"), channel("given", "club")] },
    },
  });
  // Longer than the 60 seconds that a postponed load of the conversations waits at most.
  const pass = () => vi.advanceTimersByTimeAsync(61_000);
  // One event, and nothing but the count differs, 9999 against 10000: `isAboutMembers` holds and
  // no load is scheduled.
  memberCount += 1;
  await engine.receive({ t: "org.updated" });
  await pass();
  expect(engine.state.get().orgs[0]?.memberCount).toBe(10_000);
  expect(requestsOf(engine, "GET /v1/conversations")).toBe(0);

  // The communities come back as they were, so a changed count can't explain the events, and the
  // conversations are loaded.
  for (const _ of ["a role", "another one"]) await engine.receive({ t: "org.updated" });
  await pass();
  expect(engine.state.get().conversations).toHaveProperty("given");
  await engine.receive({ t: "org.updated" });
  await vi.waitFor(() => expect(requestsOf(engine, "GET /v1/orgs")).toBe(3));
  // The request alone schedules nothing: its answer has to be taken in before there is a postponed
  // load to bring forward.
  await vi.advanceTimersByTimeAsync(100);
  // Whoever is about to be offered every place doesn't wait.
  await catchUpOnConversations(engine);
  await pass();
  // One postponed load brought `given`, and one was brought forward. A timer left running would
  // have made it three.
  expect(requestsOf(engine, "GET /v1/conversations")).toBe(2);
});

test("a conversation that changes while it is read is read again, and several of a community together", async () => {
  const conversation = held();
  const renamed = (name: string) => ({ conversation: channel("talk", "club", { name }) });
  const ids = ["talk", "tools", "plans"];
  const engine = await open({
    state: { orgs: [makeOrg("club")], conversations: byId(...ids.map((id) => channel(id, "club"))) },
    answers: {
      "GET /v1/conversations/talk": conversation.answer,
      "GET /v1/orgs/club/channels": { channels: [channel("talk", "club", { name: "third" })] },
    },
  });
  const names = () => Object.values(engine.state.get().conversations).map(({ name }) => name);
  await engine.receive({ t: "conv.updated", conversationId: "talk" });
  await vi.waitFor(() => expect(engine.requests).toHaveLength(1));
  // Comes while the first answer is held, so that answer may be too old. The second `give` waits
  // for another request.
  await engine.receive({ t: "conv.updated", conversationId: "talk" });
  await conversation.give(renamed("first"));
  await conversation.give(renamed("second"));
  await vi.waitFor(() => expect(names()).toContain("second"));

  // The channels of `club` are now read as one list. It has just `talk`, so `tools` and `plans`
  // go.
  for (const id of ids) await engine.receive({ t: "conv.updated", conversationId: id });
  // The others have gone.
  await vi.waitFor(() => expect(names()).toEqual(["third"]));
});
