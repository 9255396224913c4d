/**
 * One long conversation alone on a page, with the real records behind it and no service. A real browser measures its
 * speed there, and shows whether the reader's place holds.
 */
import { createRoot } from "react-dom/client";
import type { DeviceRecord } from "../../../application/account/keys/device-record";
import { ClientEngine } from "../../../application/engine/client-engine";
import { ingest } from "../../../application/engine/messages/receive";
import { loadOlder } from "../../../application/engine/messages/windows";
import { readingPlace } from "../../../application/engine/reading/reading-place";
import type { LocalMessage } from "../../../application/messages/local-message";
import { parseRoute } from "../../../application/navigation/routes";
import { applyAppearance, getPreferences } from "../../../application/preferences/prefs";
import { EngineProvider } from "../../../application/state/engine-context";
import { setMessageWindow, showMessage } from "../../../application/state/state-changes";
import { LocalStore } from "../../../application/storage/local-store";
import { makeMessage } from "../../../testing/local-message";
import { byId, makeConversation, makeUser } from "../../../testing/records";
import ConversationScreen from "../../conversation-screen";
import "../../../styles/main.css";

const OWN_ID = "me";
const NAMES = ["ada", "bo", "cleo", "dev", "eli", "fay"];
const WORDS =
  "the quick way to a calm page is often plain markup and a little patience while people read and write".split(
    " ",
  );
const MINUTE = 60_000;
/** How many messages there are before those that show at first. */
const EARLIER = 1200;
/**
 * Message 0 lies 40,000 minutes back, nearly 28 days, and each number is a minute later. Number
 * 4999 is therefore still more than 24 days old, and what arrives with the present time comes
 * after it.
 */
const START = Date.now() - 40_000 * MINUTE;

/** The same number gives the same message, long or short, with and without reactions. */
function message(number: number): LocalMessage {
  // `Math.imul` keeps the product within 32 bits and `>>> 0` makes it non-negative, so the
  // remainders below can serve as lengths and indexes.
  const roll = Math.imul(number + 7, 2_654_435_761) >>> 0;
  // A roll that 3 divides gives 3 to 92 words, any other 3 to 16, so that a few tall rows stand
  // among many short ones.
  const length = 3 + (roll % (roll % 3 === 0 ? 90 : 14));
  const text = Array.from({ length }, (_, at) => WORDS[(roll + at * 7) % WORDS.length]).join(" ");
  // Each page of 60 begins with somebody's second message.
  const sender = Math.floor((number + 1) / 3) % (NAMES.length + 1);
  // Three messages in a row share a sender: 2, 3 and 4 are from "bo". At 59, 60 and 61 the
  // remainder is 6, one past the last name, which makes them the user's own.
  return makeMessage(`m${number}`, START + number * MINUTE, {
    senderUserId: NAMES[sender] ?? OWN_ID,
    outgoing: sender === NAMES.length,
    status: sender === NAMES.length ? "READ" : "RECEIVED",
    text: `${number} ${text}`,
    reactions: roll % 5 === 0 ? { "👍": NAMES.slice(0, 1 + (roll % 4)) } : {},
  });
}

/**
 * The place in the list becomes the avatar colour, "ada" 0 up to the user's own 6.
 */
const people = [...NAMES, OWN_ID].map((id, avatarColor) => makeUser(id, { avatarColor }));
const device = { userId: OWN_ID, deviceId: "here", username: OWN_ID } as DeviceRecord;
const engine = new ClientEngine(device, await LocalStore.open(), "", []);

/** Shows the last ones; those before them are on the device. */
async function open(count: number): Promise<void> {
  // Negative numbers go to the store alone and not into the state, so they appear only once older
  // messages are loaded.
  for (let number = -EARLIER; number < 0; number++) await engine.store.putMessage(message(number));
  const items = Array.from({ length: count }, (_, number) => message(number));
  for (const item of items) await engine.store.putMessage(item);
  const conversation = makeConversation("c1", {
    type: "GROUP",
    name: "Saturday crew",
    memberCount: people.length,
  });
  Object.assign(readingPlace(engine), { conversationId: "c1", isReady: true });
  // Sets at once what the screen needs to find a synced account with one open conversation. With
  // "whole" in the query, `hasMore` is false and the conversation counts as complete.
  engine.state.update((state) => ({
    ...state,
    phase: "ready",
    synced: true,
    me: { ...makeUser(OWN_ID), ...device, statusText: null, deviceFingerprint: "", deviceName: "" },
    users: byId(...people),
    conversations: byId(conversation),
    messages: { c1: { items, hasMore: !query.has("whole"), historyReady: true, opening: 1 } },
  }));
}

/**
 * `open` reads this as well, so it must be set before the call further down; earlier, reading it
 * would throw.
 */
const query = new URLSearchParams(location.search);
const count = Number(query.get("n") ?? 60);
/**
 * The first number not shown yet: with 60 messages, m0 to m59 are there and m60 arrives first.
 */
let next = count;

const page = {
  /** As the service's socket brings it. */
  async arrive(): Promise<void> {
    // Only id, sender and text are used. An own message is given to "ada", so that each arrival
    // comes from somebody else: m60, the first by default, is such a one.
    const { id, senderUserId, text } = message(next);
    next += 1;
    const draw = engine.state.hold();
    const event = {
      id,
      conversationId: "c1",
      senderUserId: senderUserId === OWN_ID ? "ada" : senderUserId,
      senderDeviceId: null,
      cls: "message" as const,
      payload: { type: "text", text },
      sentAt: Date.now(),
      serverTs: Date.now(),
      mentionAll: false,
      importedBy: null,
    };
    // What `hold` gave back is called even when taking in the message fails, so the hold doesn't
    // outlast the call.
    await ingest(engine, event).finally(draw);
  },
  /** As when the reader has come near the top. */
  loadOlder: () => loadOlder(engine, "c1"),
  // An id outside the loaded window gives back the same state, so nothing changes.
  change(id: string, given: Partial<LocalMessage>): void {
    engine.state.update((state) => {
      const known = state.messages.c1?.items.find((item) => item.id === id);
      return known ? showMessage(state, { ...known, ...given }) : state;
    });
  },
  // Takes the message out of the loaded window only; the store isn't touched.
  remove(id: string): void {
    engine.state.update((state) =>
      setMessageWindow(state, "c1", state.messages.c1?.items.filter((item) => item.id !== id) ?? []),
    );
  },
  // Goes through an event on the window, so the page needs no hold on the screen's components.
  jump: (id: string) => window.dispatchEvent(new CustomEvent("vantro:jump-to-message", { detail: id })),
};
export type TimelinePage = typeof page;

applyAppearance({ ...getPreferences(), theme: "light", reducedMotion: query.has("still") ? "on" : "off" });
// The records are in place before the first rendering, which thus shows messages and no empty
// conversation.
await open(count);
// Set before anything is rendered: whoever waits for a message row can count on `window.timeline`
// being there.
Object.assign(window, { timeline: page });

const container = document.createElement("div");
container.style.cssText = "display: grid; height: 100dvh";
document.body.append(container);
createRoot(container).render(
  <EngineProvider engine={engine}>
    <ConversationScreen conversationId="c1" route={parseRoute("/dms/c/c1")} />
  </EngineProvider>,
);
