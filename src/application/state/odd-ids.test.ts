/*
 * Takes ids that every plain object already answers to, and uses them for users, conversations,
 * communities and messages. The first test looks them up where nothing was put, the second puts
 * records under them and expects these next to ordinary ones such as "c1" and "anna". The steps of
 * the second build on one another: the metadata brings the conversation, opening it loads a page,
 * later messages join that page, and a single look at the state at the end checks them all.
 */
import { expect, test } from "vitest";
import { effectiveNotifyLevel } from "../../../contract/conversations/notify-rules";
import { EMPTY_WORKSPACE_PREFS } from "../../../contract/conversations/workspace-prefs";
import type { ServerMessage } from "../../../contract/messages/message-records";
import type { ServerInfo } from "../../../contract/server-info";
import { makeEngine } from "../../testing/engine";
import { makeConversation, makeOrg, makeUser } from "../../testing/records";
import { applyMetadata } from "../engine/connection/refresh";
import { refreshThreadCounts } from "../engine/messages/history";
import { ingest } from "../engine/messages/receive";
import { openConversation } from "../engine/messages/windows";
import { bumpSummary } from "../engine/reading/conversation-summaries";
import type { LocalMessage } from "../messages/local-message";
import { withReaction } from "../messages/message-changes";
import { applyPrefOps } from "../preferences/workspace-prefs-changes";
import { type AppState, INITIAL_APP_STATE } from "./app-state";
import { applyCallRecord, applyTyping } from "./state-changes";

/**
 * On a plain object, reading "constructor" finds an inherited function, and assigning to
 * "__proto__" replaces the prototype instead of adding a key.
 */
const ODD_IDS = ["__proto__", "constructor", "toString"];
const SERVER = { features: ["message-collections"] } as unknown as ServerInfo;

/**
 * Finds the records by id from their empty start, so that a new slice of this kind is tested
 * without being named here. A Map also turns into "{}" as JSON, and is left out by its `get`.
 */
const slicesById = (Object.keys(INITIAL_APP_STATE) as (keyof AppState)[]).filter((name) => {
  const value = INITIAL_APP_STATE[name];
  return typeof value === "object" && value !== null && JSON.stringify(value) === "{}" && !("get" in value);
});

test.each(ODD_IDS)("nothing is found under %s where nothing was put", async (id) => {
  const { state } = await makeEngine();
  // Were the filter to match nothing, the checks below would pass without testing anything.
  expect(slicesById.length).toBeGreaterThan(10);
  const found = () => slicesById.filter((name) => (state.get()[name] as Record<string, unknown>)[id]);
  expect(found()).toEqual([]);
  // Spreading into a literal gives each copy the usual prototype again, as ordinary updates do.
  // The second look stays empty only if the prototype is gone once the update is through.
  for (const name of slicesById)
    state.update((current) => ({ ...current, [name]: { ...(current[name] as object) } }));
  expect(found()).toEqual([]);
  expect(effectiveNotifyLevel(EMPTY_WORKSPACE_PREFS, id, id)).toBe("all");
});

test.each(ODD_IDS)("what has the id %s stands beside the others", async (id) => {
  // The odd id is the conversation's and the sender's at once. A payload with text makes a
  // message, while one without, like the reaction below, makes a control message.
  const said = (messageId: string, payload: object, serverTs: number) =>
    ({
      id: messageId,
      conversationId: id,
      senderUserId: id,
      senderDeviceId: "phone",
      cls: "text" in payload ? "message" : "control",
      payload,
      sentAt: serverTs,
      serverTs,
      mentionAll: false,
      importedBy: null,
    }) as ServerMessage;
  const page = { messages: [said(id, { type: "text", text: "odd" }, 1)], changes: [], more: false };
  // Threads and messages are asked for under one path, so the answer depends on the query: reply
  // counts for threads, the page for the rest.
  const engine = await makeEngine({
    answers: {
      "GET /v2/conversations/*/message-collections": ({ route }: { route: string }) =>
        route.includes("kind=threads")
          ? { ...page, messages: [], threads: [{ rootId: id, replyCount: 2 }] }
          : page,
      "GET /v2/messages/summary": { conversations: [] },
      "GET /v1/calls": { calls: [] },
    },
  });
  const { state, store } = engine;
  const members = [makeUser(id), makeUser("anna")];
  // Both conversations carry this same call, so the two entries expected in `calls` can only be
  // told apart by conversation.
  const activeCall = { id: "call", video: false, state: "ACTIVE", startedAt: 1, participantIds: [] };
  const metadata = {
    began: 1,
    server: SERVER,
    orgs: [makeOrg(id), makeOrg("o1")],
    conversations: [
      makeConversation(id, { members, orgId: id, activeCall }),
      makeConversation("c1", { members, activeCall }),
    ],
  };
  state.update((current) => {
    // A computed key makes "__proto__" a property of its own. Written out as a plain key, it would
    // set the prototype.
    const communities = { [id]: { categories: [], channels: [] }, o1: { categories: [], channels: [] } };
    return applyMetadata({ ...current, communities }, metadata);
  });
  state.update((current) => applyTyping(current, id, id, true, 0));
  await openConversation(engine, id);
  await ingest(engine, said("m2", { type: "text", text: "next" }, 2));
  await ingest(engine, said("r1", { type: "reaction", target: id, emoji: "👍", add: true }, 3));
  await refreshThreadCounts(engine, id);
  const odd = await store.message(id);
  if (odd) await bumpSummary(engine, odd);

  const now = state.get();
  // `Object.keys` lists own keys alone: an id that had ended up as the prototype would be missing
  // here.
  expect([now.users, now.conversations, now.calls, now.communities].map((part) => Object.keys(part))).toEqual(
    [
      [id, "anna"],
      [id, "c1"],
      [id, "c1"],
      [id, "o1"],
    ],
  );
  expect(now.users[id]?.username).toBe(id);
  expect(now.messages[id]?.items.map(({ text }) => text)).toEqual(["odd", "next"]);
  const reacted = now.messages[id]?.items[0] as LocalMessage;
  // Here the odd text stands in for the emoji, since reactions are a record too, with the emoji as
  // key.
  expect(Object.entries(withReaction(reacted, "me", id, true).reactions)).toEqual([
    ["👍", [id]],
    [id, ["me"]],
  ]);
  expect(now.typing[id]?.has(id)).toBe(true);
  expect(now.serverThreadCounts[id]?.get(id)).toBe(2);
  expect(now.local[id]?.id).toBe(id);
  expect(applyCallRecord(now, { ...now.calls[id], state: "ENDED" } as never).calls).toEqual({
    c1: now.calls.c1,
  });
  const prefs = applyPrefOps(EMPTY_WORKSPACE_PREFS, [{ op: "notify", conversationId: id, level: "none" }]);
  expect([effectiveNotifyLevel(prefs, id), effectiveNotifyLevel(prefs, "c1")]).toEqual(["none", "all"]);
  // Nothing written under "__proto__" may have reached the prototype that all plain objects share,
  // or "anna" would turn up on an empty one.
  expect(Object.getPrototypeOf({})).toBe(Object.prototype);
  expect(({} as Record<string, unknown>).anna).toBeUndefined();
});
