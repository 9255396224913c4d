/*
 * Follows a snapshot from the app state into the encrypted store and back: what is built, how it
 * merges into a live state, what counts as valid, how it shrinks to fit, and when it is saved. One
 * fixture state and the snapshot built from it serve all the groups, and tests that need other
 * values spread them into copies. The vault tests use a LocalStore on a fake IndexedDB, while the
 * keeper tests collect saves in an array and drive fake timers.
 */
import { IDBFactory } from "fake-indexeddb";
import { afterEach, beforeEach, describe, expect, test, vi } from "vitest";
import { makeMessage } from "../../testing/local-message";
import { makeConversation, makeUser } from "../../testing/records";
import type { ConversationSummary } from "../engine/reading/conversation-summaries";
import { type AppState, INITIAL_APP_STATE, type KnownUser } from "../state/app-state";
import { AppStateStore } from "../state/app-state-store";
import { StorageFullError } from "./database";
import { LocalStore } from "./local-store";
import { SealedValues } from "./sealed-values";
import {
  buildSnapshot,
  isSnapshot,
  mergeSnapshotIntoState,
  type Snapshot,
  SnapshotKeeper,
  SnapshotVault,
} from "./snapshot";

const user = (id: string, displayName: string): KnownUser => ({
  id,
  displayName,
  username: id,
  avatarColor: 0,
  statusText: null,
});
const windowOf = (...ids: string[]) => ({ items: ids.map((id, at) => makeMessage(id, at)), hasMore: false });

const state: AppState = {
  ...INITIAL_APP_STATE,
  phase: "ready",
  synced: true,
  users: { anna: user("anna", "Anna") },
  messages: {
    c1: windowOf("a", "b"),
    c2: windowOf("c"),
    c3: windowOf(),
    c4: { ...windowOf("d"), detached: true },
  },
};
/**
 * Of the five ids, c3 has no messages, c4 is detached and "unknown" has no window, so c2 and c1
 * remain, in the order given rather than that of the state.
 */
const snapshot = buildSnapshot(state, ["c2", "c3", "c4", "unknown", "c1"]);

test("only conversations that show their newest messages are kept", () => {
  expect(snapshot.recent).toEqual(["c2", "c1"]);
  expect(Object.keys(snapshot.messages)).toEqual(["c2", "c1"]);
  // Of 60 messages the newest 50 stay, so the first ten fall away.
  const long = windowOf(...Array.from({ length: 60 }, (_, index) => `${index}`));
  const { messages } = buildSnapshot({ ...state, messages: { long } }, ["long"]);
  expect(messages.long?.map(({ id }) => id)).toEqual(long.items.slice(10).map(({ id }) => id));
});

test("of very long messages only as many are kept as are written down quickly", () => {
  // Lengths are summed from the newest back: c makes 40,000, b 80,000, and a would make 120,000,
  // past the limit of 100,000, so a is cut.
  const items = ["a", "b", "c"].map((id, at) => makeMessage(id, at, { text: "x".repeat(40_000) }));
  const { messages } = buildSnapshot({ ...state, messages: { c: { items, hasMore: false } } }, ["c"]);
  expect(messages.c?.map(({ id }) => id)).toEqual(["b", "c"]);
});

test("what has been written and sent since doesn't come back from a snapshot", () => {
  const summary = { id: "c1", draft: "On my way", unread: 2 } as ConversationSummary;
  expect(buildSnapshot({ ...state, local: { c1: summary } }, []).local).toEqual([{ ...summary, draft: "" }]);
});

test("a snapshot fills only what the state lacks, and not with who was online", () => {
  const live = { ...INITIAL_APP_STATE, users: { ben: user("ben", "Ben") }, messages: { c1: windowOf("z") } };
  const merged = mergeSnapshotIntoState(live, {
    ...snapshot,
    users: [{ ...user("anna", "Anna"), online: true, presence: "dnd" }, user("ben", "Old")],
  });
  const anna = { ...user("anna", "Anna"), online: null, presence: null };
  expect(merged.users).toEqual({ anna, ben: user("ben", "Ben") });
  // The live window must stay the very same object, not a copy or a mix with the snapshot's
  // messages.
  expect(merged.messages.c1).toBe(live.messages.c1);
  // The fixture window says hasMore false, but a restored one always says true and is marked as a
  // preview, since the snapshot may hold only the newest part.
  expect(merged.messages.c2).toEqual({ items: state.messages.c2?.items, hasMore: true, preview: true });
});

test("a snapshot without one of its parts is none", () => {
  expect(isSnapshot(snapshot)).toBe(true);
  for (const part of [
    "orgs",
    "conversations",
    "users",
    "local",
    "recent",
    "messages",
    "nav",
    "communities",
  ]) {
    expect(isSnapshot({ ...snapshot, [part]: null })).toBe(false);
  }
  expect(isSnapshot({ ...snapshot, recent: [1] })).toBe(false);
  expect(isSnapshot({ ...snapshot, messages: { c1: {} } })).toBe(false);
});

describe("the vault", () => {
  let store: LocalStore;

  beforeEach(async () => {
    // A new store object also means a new key, for keys are cached by store and kept in its
    // database.
    globalThis.indexedDB = new IDBFactory();
    store = await LocalStore.open();
    await new SnapshotVault(new SealedValues(store, "me")).save(snapshot);
  });

  test("gives back what it sealed, which nobody can read in the database", async () => {
    expect(await new SnapshotVault(new SealedValues(store, "me")).load()).toEqual(snapshot);
    const { data } = (await store.getValue("snapshot")) as { data: Uint8Array };
    expect(new TextDecoder().decode(data)).not.toContain("Anna");
  });

  // Each change fails at another step: the user id is compared, the version is checked by the
  // record's schema, and the damaged bytes fail authentication when decrypted. All three end as
  // null, and reading then erases the record.
  test.each([
    ["another user's", { userId: "you" }],
    ["another version's", { v: 2 }],
    ["a damaged", { data: new Uint8Array(40) }],
  ])("erases %s snapshot", async (_, change) => {
    await store.setValue("snapshot", { ...((await store.getValue("snapshot")) as object), ...change });
    expect(await new SnapshotVault(new SealedValues(store, "me")).load()).toBeNull();
    expect(await store.getValue("snapshot")).toBeUndefined();
  });

  test("can't be opened with another user's name on it", async () => {
    // Here the record's user id matches the reader, so that comparison passes. The user id is also
    // in the additional data that was sealed, so decryption still fails.
    await store.setValue("snapshot", { ...((await store.getValue("snapshot")) as object), userId: "you" });
    expect(await new SnapshotVault(new SealedValues(store, "you")).load()).toBeNull();
  });

  test("drops the conversations opened longest ago until the rest fits", async () => {
    // Built to be as long as what the vault writes once c1, the last in the list, is dropped.
    // Characters count as bytes here, which holds for ASCII text.
    const withoutOldest = JSON.stringify({
      ...snapshot,
      recent: ["c2"],
      messages: { c2: snapshot.messages.c2 },
    });
    const load = async (maxBytes: number) => {
      await new SnapshotVault(new SealedValues(store, "me"), maxBytes).save(snapshot);
      return (await new SnapshotVault(new SealedValues(store, "me")).load())?.recent;
    };
    // Exactly the limit still fits. One byte less drops c2 too and leaves only the lists, and with
    // 10 bytes not even these fit, so the earlier snapshot is erased.
    expect(await load(withoutOldest.length)).toEqual(["c2"]);
    expect(await load(withoutOldest.length - 1)).toEqual([]);
    expect(await load(10)).toBeUndefined();
  });

  test("does the same where the disk is full, and gives up on other failures", async () => {
    const vault = new SnapshotVault(new SealedValues(store, "me"));
    // The key was already cached by the save in the setup, so the next call to setValue is the
    // snapshot's own write, not the key's.
    const write = vi.spyOn(store, "setValue");
    write.mockRejectedValueOnce(new StorageFullError(""));
    await vault.save(snapshot);
    expect((await vault.load())?.recent).toEqual(["c2"]);

    write.mockRejectedValueOnce(new DOMException("", "InvalidStateError"));
    await expect(vault.save(snapshot)).rejects.toThrow();
    // Now each attempt fails, with two conversations, one and none, and the vault erases the older
    // snapshot instead of leaving it.
    write.mockRejectedValue(new StorageFullError(""));
    await vault.save(snapshot);
    expect(await vault.load()).toBeNull();
  });

  test("keeps the people and conversations of the last time where thousands leave no room", async () => {
    const ids = Array.from({ length: 5000 }, (_, index) => `c${index}`);
    const many: Snapshot = {
      ...snapshot,
      conversations: ids.map((id, at) =>
        makeConversation(id, { type: "DM", createdAt: at, members: [makeUser(`with ${id}`)] }),
      ),
      users: ids.map((id) => makeUser(`with ${id}`)),
    };
    // Half the full size makes the estimate from 200 conversations exceed the limit, so the
    // shortened lists are used.
    const maxBytes = JSON.stringify(many).length / 2;
    await new SnapshotVault(new SealedValues(store, "me"), maxBytes).save(many);
    const kept = await new SnapshotVault(new SealedValues(store, "me")).load();
    expect(kept?.messages).toEqual(snapshot.messages);
    // c1 and c2 rank first because they are in the recent list, and c4999 follows as the one
    // created last.
    expect(kept?.conversations.map(({ id }) => id)).toEqual(expect.arrayContaining(["c1", "c2", "c4999"]));
    expect(kept?.conversations).toHaveLength(200);
    expect(kept?.users.map(({ id }) => id).toSorted()).toEqual(
      kept?.conversations.map(({ id }) => `with ${id}`).toSorted(),
    );
  });
});

describe("the keeper", () => {
  let saved: Snapshot[];
  let store: AppStateStore;
  let keeper: SnapshotKeeper;

  beforeEach(() => {
    vi.useFakeTimers();
    saved = [];
    store = new AppStateStore(state);
    const save = async (next: Snapshot) => void saved.push(next);
    keeper = new SnapshotKeeper({ load: async () => snapshot, save }, store, 4000);
  });

  afterEach(() => {
    // Takes the keeper's listeners off the shared document and window, or it would react to events
    // in later tests.
    keeper.stop();
    vi.useRealTimers();
    vi.restoreAllMocks();
  });

  const change = (part: Partial<AppState>) => store.update((current) => ({ ...current, ...part }));

  test("saves once for many changes, and never for those that a snapshot doesn't hold", async () => {
    keeper.start();
    change({ orgs: [] });
    await vi.advanceTimersByTimeAsync(3000);
    // Comes at 3000 ms without restarting the timer, so the save at 4000 ms already includes it.
    change({ users: {} });
    await vi.advanceTimersByTimeAsync(1000);
    expect(saved).toHaveLength(1);
    expect(saved[0]?.users).toEqual([]);

    change({ typing: { c1: new Map([["anna", 1]]) } });
    // c2 hasn't been opened yet, so its new messages don't count as a change. Opening it schedules
    // a save by itself, and from then on its window is compared.
    change({ messages: { ...state.messages, c2: windowOf("new") } });
    await vi.advanceTimersByTimeAsync(10_000);
    expect(saved).toHaveLength(1);
    keeper.opened("c2");
    await vi.advanceTimersByTimeAsync(4000);
    change({ messages: { ...state.messages, c2: windowOf("newer") } });
    await vi.advanceTimersByTimeAsync(4000);
    expect(saved.slice(1).map(({ messages }) => messages.c2?.[0]?.id)).toEqual(["new", "newer"]);
  });

  test("remembers the twelve conversations opened last, over a reload", async () => {
    const opened = Array.from({ length: 13 }, (_, index) => `r${index}`);
    change({ messages: Object.fromEntries(["c1", ...opened].map((id) => [id, windowOf("a")])) });
    keeper.start();
    await keeper.restore();
    await keeper.flush();
    for (const id of [...opened, "r5"]) keeper.opened(id);
    await keeper.flush();
    // The restored list is c2, c1, but this state has no window for c2. Later r0 falls out as the
    // thirteenth, and opening r5 again moves it to the front without a duplicate.
    expect(saved.map(({ recent }) => recent)).toEqual([
      ["c1"],
      ["r5", "r12", "r11", "r10", "r9", "r8", "r7", "r6", "r4", "r3", "r2", "r1"],
    ]);
  });

  test("saves at once when the page is hidden", async () => {
    keeper.start();
    vi.spyOn(document, "visibilityState", "get").mockReturnValue("hidden");
    document.dispatchEvent(new Event("visibilitychange"));
    // The save runs in a promise chain, so advancing by zero lets it finish without reaching the
    // 4000 ms delay.
    await vi.advanceTimersByTimeAsync(0);
    expect(saved).toHaveLength(1);
  });

  test("saves neither a state that isn't complete nor after it was stopped", async () => {
    keeper.start();
    // The first state fails only on synced, the second only on its phase.
    for (const part of [{ synced: false }, { synced: true, phase: "revoked" as const }]) {
      change(part);
      await keeper.flush();
    }
    change({ phase: "ready" });
    // Cancels the timer that the change to ready has just set. Afterwards changes, openings and
    // even a direct flush must save nothing.
    keeper.stop();
    change({ orgs: [] });
    keeper.opened("c1");
    await keeper.flush();
    await vi.advanceTimersByTimeAsync(10_000);
    expect(saved).toEqual([]);
  });
});
