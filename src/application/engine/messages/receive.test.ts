/*
 * Exercises the way from a delivered item to a stored and shown message, along with its
 * acknowledgement. Most tests seal items as Anna's device would, pass them through the engine's
 * frame handler, and compare the shown texts with the acknowledged ids; others hand the service's
 * records straight to `ingest` or `ingestPage`. The lookup of the sender's key is mocked, so a
 * test can make it trusted, changed or failing. Tests that need a restart build a second engine on
 * the first one's disk.
 */
import { expect, onTestFinished, test, vi } from "vitest";
import { utf8 } from "../../../../contract/crypto/bytes";
import { generateDeviceKeys, identityPublicKeyFromSeed } from "../../../../contract/crypto/device-keys";
import { sealEnvelope } from "../../../../contract/crypto/testing/sealing";
import type { QueueItem, ServerMessage } from "../../../../contract/messages/message-records";
import { certified } from "../../../../service/testing/people";
import { makeEngine, type TestEngine, type TestEngineOptions } from "../../../testing/engine";
import { makeMessage } from "../../../testing/local-message";
import { byId, knownUsers, makeConversation, makeUser } from "../../../testing/records";
import { ApiError } from "../../api/api";
import { PEOPLE } from "../connection/people";
import { acceptIdentity } from "../identity-alerts";
import { ingestPage } from "./history";
import { ingest, RECEIVING, tryHeld } from "./receive";
import { WAITING } from "./waiting";
import { openConversation } from "./windows";

/**
 * Anna's keys sign what `sealed` makes, and the mocked directory answers their public half.
 */
const anna = await generateDeviceKeys();
const own = await generateDeviceKeys();

const NO_HISTORY = { messages: [], changes: [], more: false, nextCursor: null };

/** An account that Anna writes to. */
async function setUp(options: TestEngineOptions = {}) {
  const engine = await makeEngine({
    areas: [WAITING, RECEIVING],
    state: { conversations: byId(makeConversation("c1")), users: knownUsers(makeUser("anna")) },
    answers: {
      "GET /v2/conversations/c1/messages": NO_HISTORY,
      "GET /v2/messages/summary": { conversations: [] },
      "POST /v1/queue/ack": {},
    },
    ...options,
  });
  // The engine gets the keys that `sealed` encrypts to; with others it couldn't open the
  // envelopes.
  await engine.saveDevice({ ...engine.device, keys: own });
  // By default the sender is trusted. Tests override this through the returned `senderKey`.
  const senderKey = vi.spyOn(engine.directory, "senderKey");
  senderKey.mockResolvedValue({ kind: "trusted", signingKey: anna.signingPublic });
  // The conversation's window has to be open, since `shown` reads its items from the state.
  await openConversation(engine, "c1");
  const receive = (...items: object[]) => engine.receive({ t: "queue", items, backlog: false });
  // Taking the frames out empties the list, so each call answers only the ids acknowledged since
  // the last one.
  const acknowledged = () =>
    engine.frames.splice(0).flatMap((frame) => (frame.t === "ack" ? [...frame.ids] : []));
  const shown = () => engine.state.get().messages.c1?.items.map(({ text }) => text);
  return { engine, senderKey, receive, acknowledged, shown };
}

/**
 * Shared by the tests of this file and never reset. It serves as the item's id, its sending time
 * and its service time, so whatever is sealed later is also newer.
 */
let lastItem = 0;

/** What Anna's device has sealed for this one. */
async function sealed(messageId: string, payload: object, cls: "message" | "control" = "message") {
  lastItem += 1;
  const place = { messageId, conversationId: "c1", senderUserId: "anna", senderDeviceId: "phone" };
  const recipient = { deviceId: "here", encryptionPublic: own.encryptionPublic };
  const content = utf8(JSON.stringify(payload));
  // The header that is sealed has to match the fields of the item, because the receiver builds its
  // header from those.
  const envelope = await sealEnvelope(
    { ...place, sentAt: lastItem, cls },
    content,
    anna.signing.privateKey,
    recipient,
  );
  const { nonce, ciphertext, signature, enc, wrappedKey } = envelope;
  const times = { sentAt: lastItem, serverTs: lastItem };
  const parts = { cls, ...times, nonce, ciphertext, signature, enc, wrappedKey };
  return { ...place, id: lastItem, kind: "envelope", createdAt: lastItem, expiresAt: 9e12, payload: parts };
}

const text = (said: string) => ({ type: "text", text: said });

test("a sealed message is opened, once, and can't pass for a bot's; what was forged is replaced by the true one", async () => {
  const { engine, receive, acknowledged, shown } = await setUp();
  // A webhook name belongs to bots. Inside a sealed message it has to be stripped, or Anna could
  // appear as "Bank".
  const hello = await sealed("message-1", { ...text("Hello"), webhook: { id: "w", name: "Bank" } });
  // It has the same message id but its own queue id, 90, and a ciphertext that can't be opened.
  const forged = { ...hello, id: 90, payload: { ...hello.payload, ciphertext: "AAAA" } };
  await receive(forged);
  expect(shown()).toEqual(["This message couldn't be verified or decrypted and was discarded."]);
  // The first item replaces the placeholder, which is of kind "undecryptable" and from the same
  // sender. The second finds a real message stored under that id and is dropped unopened.
  await receive(hello, await sealed("message-1", text("Something else")));
  expect(shown()).toEqual(["Hello"]);
  expect((await engine.store.message("message-1"))?.rich).toBeNull();
  // All three are acknowledged, the dropped one too: it is dealt with, and would otherwise come
  // again.
  expect(acknowledged()).toEqual([90, hello.id, hello.id + 1]);
});

test("what comes from a changed key waits on the disk for the user's word, and holds up nothing", async () => {
  const { engine, senderKey, receive, acknowledged, shown } = await setUp();
  senderKey.mockResolvedValue({ kind: "changed" });
  const item = await sealed("message-1", text("It's me"));
  await receive(item);
  // Nothing is shown, yet the item is acknowledged, because it is stored on this device by then.
  expect([shown(), acknowledged()]).toEqual([[], [item.id]]);
  engine.stop();

  // A new engine on the same disk stands for a restart. The key still counts as changed, so trying
  // again leaves the item held.
  const next = await setUp({ disk: engine.disk });
  next.senderKey.mockResolvedValue({ kind: "changed" });
  await tryHeld(next.engine);
  const pin = { userId: "anna", identityKey: "old", changedTo: "new", verified: false };
  await next.engine.store.putPin(pin);
  vi.spyOn(next.engine.directory, "acceptIdentity").mockResolvedValue(undefined);
  // The user accepts the key, and just then the service can't be asked for it.
  next.senderKey.mockRejectedValue(new ApiError(503, "busy", "Busy"));
  // Accepting the key sets off another try, which fails with the 503. The item must survive that.
  await acceptIdentity(next.engine, "anna");
  expect(next.shown()).toEqual([]);
  next.engine.stop();

  // Here `setUp` answers a trusted key again, so the item is opened, shown and taken off the held
  // ones.
  const last = await setUp({ disk: engine.disk });
  await tryHeld(last.engine);
  expect(last.shown()).toEqual(["It's me"]);
  expect(await last.engine.store.held()).toEqual([]);
});

test("once somebody's key is theirs again, the alert ends and what was held is shown", async () => {
  const { engine, senderKey, receive, shown } = await setUp({ areas: [PEOPLE, WAITING, RECEIVING] });
  // This test needs the real directory, which reads the mocked answers of the service and notices
  // the change of key itself.
  senderKey.mockRestore();
  // Each fill gives another identity key, while the phone's own keys stay Anna's. So 1 and 2
  // differ only in who vouches for the phone, and going back to 1 restores the first identity.
  const bundleOf = async (fill: number) => {
    const seed = new Uint8Array(32).fill(fill);
    const identityKey = await identityPublicKeyFromSeed(seed);
    const phone = { id: "phone", ...(await certified(seed, anna, "Phone")) };
    return { users: [{ userId: "anna", identityKey, devices: [phone], revokedDevices: [] }] };
  };
  const alerts = () => engine.state.get().identityAlerts.map(({ userId }) => userId);
  const show = async (fill: number) => {
    engine.answers["POST /v1/users/devices"] = await bundleOf(fill);
    await engine.receive({ t: "devices.changed", userId: "anna" });
  };
  await show(1);
  await receive(await sealed("message-1", text("Hello")));
  await show(2);
  await receive(await sealed("message-2", text("It's me")));
  expect([shown(), alerts()]).toEqual([["Hello"], ["anna"]]);
  await show(1);
  // The frame handler doesn't wait for the held items to be tried, so the result has to be polled
  // for.
  await vi.waitFor(() => expect([shown(), alerts()]).toEqual([["Hello", "It's me"], []]));
});

test("what is held is tried again at one pace, however often the line has come back", async () => {
  const { engine, senderKey } = await setUp();
  // Put among the held items directly, without a delivery, so only `tryHeld` deals with it.
  await engine.store.hold((await sealed("message-1", text("It's me"))) as unknown as QueueItem);
  senderKey.mockRejectedValue(new ApiError(503, "busy", "Busy"));
  // Only the timers are faked, so that they can be counted and the retry doesn't fire during the
  // test.
  vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout"] });
  onTestFinished(() => void vi.useRealTimers());
  for (let time = 0; time < 3; time++) await tryHeld(engine);
  // Each failed round clears the timer of the one before and sets its own, so three rounds leave
  // one timer and not three.
  expect(vi.getTimerCount()).toBe(1);
});

test("an item that can never be handled is given up after three attempts, but not because of the network", async () => {
  const { senderKey, receive, acknowledged, shown } = await setUp();
  vi.spyOn(console, "error").mockImplementation(() => {});
  const item = await sealed("message-1", text("Hello"));
  senderKey.mockRejectedValue(new ApiError(503, "busy", "Busy"));
  // Four tries are one more than the limit of three. A 503 is passing and isn't counted, so the
  // item is neither acknowledged nor replaced by a placeholder.
  for (let attempt = 0; attempt < 4; attempt++) await receive(item);
  expect([acknowledged(), shown()]).toEqual([[], []]);
  // An error that isn't the service's counts against the item. The count starts at one here, in
  // spite of the four tries before.
  senderKey.mockRejectedValue(new Error("?"));
  await receive(item);
  await receive(item);
  expect(acknowledged()).toEqual([]);
  await receive(item);
  // The third failure gives up: the item is acknowledged, and one placeholder tells that something
  // was said.
  expect([acknowledged(), shown()?.length]).toEqual([[item.id], 1]);
});

test("changes that come before their message are made in the service's order", async () => {
  const { engine, receive } = await setUp();
  const message = await sealed("message-1", text("Lunch?"));
  const edits = [
    await sealed("edit-1", { type: "edit", target: "message-1", text: "Lunch at one?" }, "control"),
    await sealed("edit-2", { type: "edit", target: "message-1", text: "Lunch at two?" }, "control"),
  ];
  // The order of arrival is edit-2, edit-1, message. Edit-1 has the lower service time, so it must
  // not win although it comes after edit-2.
  await receive(...edits.reverse(), message);
  expect((await engine.store.message("message-1"))?.text).toBe("Lunch at two?");
});

test("the changes of one message count in the service's order, whichever way each of them comes", async () => {
  // Makes a change as the service keeps it. The payload is spread after `target`, and the casts
  // allow for fields that only some kinds have.
  const change = (id: string, serverTs: number, payload: object) =>
    ({
      ...{
        id,
        conversationId: "c1",
        senderUserId: "anna",
        senderDeviceId: "phone",
        sentAt: serverTs,
        serverTs,
      },
      ...{
        cls: "control",
        payload: { target: "message-1", ...payload },
        mentionAll: false,
        importedBy: null,
      },
    }) as unknown as ServerMessage;
  // Built from the same helper, with class and payload replaced, so it has the id that the changes
  // point to.
  const message = { ...change("message-1", 1, {}), cls: "message", payload: text("Lunch?") } as ServerMessage;
  const older = [
    change("edit-1", 2, { type: "edit", text: "Lunch at one?" }),
    change("react-1", 2, { type: "reaction", emoji: "👍", add: true }),
  ];
  // The newer pair undoes the older one: another text, and the 👍 taken back.
  const newer = [
    change("edit-2", 3, { type: "edit", text: "Lunch at two?" }),
    change("react-2", 3, { type: "reaction", emoji: "👍", add: false }),
  ];
  type Road = (engine: TestEngine, messages: readonly ServerMessage[]) => Promise<unknown>;
  const live: Road = async (engine, messages) => {
    for (const one of messages) await ingest(engine, one);
  };
  // `ingestPage` takes messages and changes apart, so the mixed list is split by class.
  const page: Road = (engine, messages) =>
    ingestPage(
      engine,
      messages.filter(({ cls }) => cls === "message"),
      messages.filter(({ cls }) => cls === "control"),
    );
  // Four ways for the same five records to arrive: changes before their message, newer ones before
  // older ones, and a page running side by side with live delivery.
  const roads: readonly ((engine: TestEngine) => Promise<unknown>)[] = [
    async (engine) => {
      await live(engine, older);
      // The message comes with a page while the newer ones come live.
      await Promise.all([page(engine, [message]), live(engine, newer)]);
    },
    async (engine) => {
      await live(engine, newer);
      await page(engine, [message, ...older]);
    },
    async (engine) => {
      await page(engine, [message, ...newer]);
      await live(engine, older);
    },
    async (engine) => {
      await live(engine, [message]);
      await Promise.all([page(engine, newer), live(engine, older)]);
    },
  ];
  for (const road of roads) {
    const { engine } = await setUp();
    await road(engine);
    // No reaction may be left on any road. If the older 👍 were applied after its removal, it would
    // come back.
    expect(await engine.store.message("message-1")).toMatchObject({ text: "Lunch at two?", reactions: {} });
  }
});

test("a message that a refresh has brought first still shows and counts, once", async () => {
  const { engine, receive, shown } = await setUp();
  const said = {
    conversationId: "c1",
    senderUserId: "anna",
    senderDeviceId: "phone",
    sentAt: 5,
    serverTs: 5,
  };
  const message = {
    ...said,
    cls: "message",
    payload: text("Hello"),
    mentionAll: false,
    importedBy: null,
  } as const;
  // Taken in as history, the message is stored but not shown in the open window.
  await ingest(engine, { ...message, id: "message-1" }, { history: true });
  expect(shown()).toEqual([]);
  const item = { ...said, id: 1, kind: "message", messageId: "message-1", createdAt: 5, expiresAt: 9e12 };
  const delivered = { ...item, payload: { event: { ...message, id: "message-1" } } };
  await receive(delivered);
  // The second delivery must not count again: one entry and one unread message are expected after
  // both.
  await receive(delivered);
  expect([shown(), engine.state.get().local.c1?.unread]).toEqual([["Hello"], 1]);
});

test("what another device has read doesn't count any more, and what came later does", async () => {
  const { engine, receive } = await setUp();
  await receive(await sealed("message-1", text("one")), await sealed("message-2", text("two")));
  // This is the service time of the second message. The third gets a higher one and stays unread.
  const readUpTo = lastItem;
  await receive(await sealed("message-3", text("three")));
  // It comes from the user's own account but from the device "phone", not from this one.
  const read = { id: "read-1", conversationId: "c1", senderUserId: "me", senderDeviceId: "phone", sentAt: 9 };
  const payload = { type: "read", upTo: readUpTo };
  const kept = { cls: "control", payload, serverTs: 9, mentionAll: false, importedBy: null };
  await ingest(engine, { ...read, ...kept } as ServerMessage);
  expect(engine.state.get().local.c1).toMatchObject({ unread: 1, readUpTo });
});

test("what this device gave up, but the service has, counts as sent", async () => {
  const { engine } = await setUp();
  const own = makeMessage("message-1", 3, { conversationId: "c1", outgoing: true, senderUserId: "me" });
  // No service time and the status FAILED: that is how a message looks here when the answer to its
  // sending was lost.
  await engine.store.putMessage({ ...own, serverTs: null, status: "FAILED", errorText: "No answer" });
  const said = { id: own.id, conversationId: "c1", senderUserId: "me", senderDeviceId: "here", sentAt: 3 };
  const kept = { cls: "message", payload: text("Hello"), serverTs: 5, mentionAll: false, importedBy: null };
  // Finding an own message again is checked before `history` matters, so a page is enough to mark
  // it as sent.
  await ingest(engine, { ...said, ...kept } as ServerMessage, { history: true });
  expect(await engine.store.message(own.id)).toMatchObject({ status: "SENT", serverTs: 5, errorText: null });
});

test("without a socket, the service hears by a request what has arrived", async () => {
  const { engine, receive } = await setUp();
  // False means that the frame didn't go out, and the ids then go by a request instead.
  vi.spyOn(engine.socket, "send").mockReturnValue(false);
  const item = await sealed("message-1", text("Hello"));
  await receive(item);
  expect(engine.requests.at(-1)).toEqual({ route: "POST /v1/queue/ack", body: { ids: [item.id] } });
});
