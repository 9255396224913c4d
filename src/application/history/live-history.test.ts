/*
 * Follows the history backup through whole engines that talk to a served page: one person writes,
 * `handOver` brings the backup up to date, and then a restarted engine or a second device restores
 * it. What came back is judged by searches, previews, pins and threads, and by what the service
 * holds or was asked for. The tests share one page but make their own accounts, so their
 * conversations and backups stay apart.
 */
import { expect, test, vi } from "vitest";
import { CallAnswer } from "../../../contract/conversations/call-records";
import type { HistoryKeys } from "../../../contract/crypto/seed-keys";
import { HistoryBackupPage } from "../../../contract/messages/message-records";
import { makeMessage } from "../../testing/local-message";
import { type LivePerson, liveAccount } from "../../testing/two-people";
import { servePage } from "../account/testing/served-page";
import { CALL_LOG } from "../engine/call-log";
import { CONVERSATIONS, openDirectConversation } from "../engine/conversations";
import type { Engine } from "../engine/engine";
import { sendText } from "../engine/messages/compose";
import { OUTBOX, outboxSettled } from "../engine/messages/outbox";
import { deleteForEveryone, editMessage, react, setPinned } from "../engine/messages/own-changes";
import { RECEIVING } from "../engine/messages/receive";
import { threadActivity } from "../engine/messages/threads";
import { WAITING } from "../engine/messages/waiting";
import { openConversation, WINDOWS } from "../engine/messages/windows";
import { SUMMARIES } from "../engine/reading/summary-sync";
import { searchMessages } from "../lists/message-search";
import type { LocalMessage } from "../messages/local-message";
import { findMessages } from "./backup-copies";
import { sealMessage } from "./history-items";
import { importItems } from "./legacy-import";
import { HISTORY } from "./live-history";

const page = servePage();
const TALKING = [WAITING, CONVERSATIONS, WINDOWS, SUMMARIES, OUTBOX, RECEIVING];

/**
 * A restore takes many requests and steps, so this waits far longer than the one second that
 * `vi.waitFor` grants by default.
 */
const soon = <Value>(check: () => Value) => vi.waitFor(check, { timeout: 20_000, interval: 20 });
/**
 * Waits for both halves: the old messages are back, and new changes are being backed up.
 */
const isDone = ({ state }: Engine) =>
  soon(() => expect(state.get().history).toMatchObject({ status: "done", backup: { mode: "on" } }));
const found = async (engine: Engine, text: string) =>
  (await searchMessages(engine, text)).messages.map((message) => message.text);

/**
 * Only the first person runs HISTORY, so the friend's engine adds nothing to any backup. The
 * restore is over before the test writes its first message.
 */
async function someoneWriting(name: string, friend: string) {
  const person = await liveAccount(page.service, name, [...TALKING, CALL_LOG, HISTORY]);
  const other = await liveAccount(page.service, friend, TALKING);
  const id = await openDirectConversation(person.engine, other.userId);
  await openConversation(person.engine, id);
  await isDone(person.engine);
  // Sends one text after the other, which fixes their order. A settled outbox doesn't mean that
  // all has been sent: the last test gets past this while the service refuses messages.
  const write = async (...texts: string[]) => {
    for (const text of texts) await sendText(person.engine, id, text);
    await outboxSettled(person.engine);
  };
  // Looks among the messages shown at the time of the call, so a message has to be asked for by
  // the text it has just then, before an edit or a deletion changes it.
  const message = (text: string) =>
    person.engine.state.get().messages[id]?.items.find((item) => item.text === text) as LocalMessage;
  return { person, other, id, write, message };
}

/**
 * The items as the service has them, still sealed.
 */
const backup = ({ engine }: LivePerson) => engine.api.json("GET", "/v1/history/items", HistoryBackupPage);

test("what was said is found again after a start and on another device, and the service can't read it", async () => {
  const { person, write, message } = await someoneWriting("Ada", "Ben");
  await write("the first plan", "a secret plan", "the last word");
  await editMessage(person.engine, message("the first plan"), "the second plan");
  await deleteForEveryone(person.engine, message("a secret plan"));
  await react(person.engine, message("the last word"), "👍");
  await setPinned(person.engine, message("the last word"), true);
  await person.engine.handOver();
  const { items } = await backup(person);
  // An item's tag comes from the message's id, so the edit, the reaction and the pin replace items
  // instead of adding some. The deleted message keeps its item as well.
  expect(items).toHaveLength(3);
  // The bodies are in base64, in which a readable "plan" would go unnoticed, so they are decoded
  // first.
  expect(items.map(({ body }) => atob(body ?? "")).join()).not.toContain("plan");

  const second = await person.secondDevice();
  for (const engine of [second.engine, await person.restart()]) {
    await isDone(engine);
    expect(await found(engine, "plan")).toEqual(["the second plan"]);
    const pinned = await findMessages(engine, (known) => known.pinned, 10);
    expect(pinned).toMatchObject([{ text: "the last word", reactions: { "👍": [person.userId] } }]);
    // The deleted message counts as restored too: `takeCopy` answers true for it, but doesn't put
    // it among the copies that searches look through.
    expect(engine.state.get().history).toMatchObject({ restored: 3, unreadable: 0, backup: { mode: "on" } });
  }
  // Nothing has changed, so nothing goes up again.
  await second.engine.handOver();
  // Items sent anew would take the place of those with the same tags, and the list would still
  // have three. That is why this looks at `next` and not at the length.
  expect((await backup(person)).next).toBe(3);
});

test("after a start the list still says that a call was missed", async () => {
  const { person, other, id } = await someoneWriting("Ina", "Jon");
  const { call } = await other.engine.api.json("POST", "/v1/calls", CallAnswer, {
    body: { conversationId: id, video: false },
  });
  // Ended by the caller before anybody has answered, which makes it a missed call for the other
  // side.
  await other.engine.api.call("POST", `/v1/calls/${call.id}/end`);
  const isToldOf = ({ state }: Engine) =>
    soon(() => expect(state.get().local[id]?.lastPreview).toBe("📞 Missed voice call"));
  // The first engine has to know of the call before it hands over, or the restart would prove
  // nothing about what is kept.
  await isToldOf(person.engine);
  await person.engine.handOver();
  await isToldOf(await person.restart());
});

test("a backup that is older than an edit and a deletion brings neither the old words nor the deleted ones back", async () => {
  const { person, id, write, message } = await someoneWriting("Eve", "Fay");
  await write("plan one", "plan two", "plan three", "bye");
  await person.engine.handOver();
  await editMessage(person.engine, message("plan one"), "idea one");
  await deleteForEveryone(person.engine, message("plan two"));
  await deleteForEveryone(person.engine, message("bye"));
  // The service has the changes now, but there is no `handOver` before the restart, so the backup
  // may still hold the old words.
  await outboxSettled(person.engine);

  const restarted = await person.restart();
  await isDone(restarted);
  expect(restarted.state.get().history.restored).toBeGreaterThan(2);
  // "bye" and "plan two" are deleted and "plan one" is older, so "plan three" is the last message
  // left to show.
  expect(restarted.state.get().local[id]?.lastPreview).toBe("plan three");
  expect([await found(restarted, "plan"), await found(restarted, "idea")]).toEqual([
    ["plan three"],
    ["idea one"],
  ]);
  // And now the backup has learned of it.
  await restarted.handOver();
  // Keeps the second device from getting messages out of the service's conversations, so what it
  // finds has to come from the backup.
  page.service.trouble({ kind: "refuse", path: "/v2/conversations", times: 100, status: 503, code: "down" });
  const second = await person.secondDevice();
  await isDone(second.engine);
  expect(await found(second.engine, "plan")).toEqual(["plan three"]);
});

test("a fresh device has the whole backup, however long, and sends none of it back", async () => {
  const { person, other, id } = await someoneWriting("Gil", "Hal");
  const { api, device } = person.engine;
  const file = { id: "f", name: "recipe.pdf", mime: "", size: 1, key: "k", nonce: "n", sha256: "h" };
  const said = { conversationId: id, senderUserId: other.userId, senderDeviceId: "" };
  const own = { ...said, senderUserId: person.userId, outgoing: true };
  // The cake and its answer are the oldest of 2102 messages, so finding them shows that the
  // restore got to the far end of the backup.
  const messages = [
    makeMessage("lemon-cake", 1, { ...own, text: "Lemon cake", attachments: [file], pinned: true }),
    makeMessage("lemon-answer", 2, { ...said, text: "With sugar?", threadRootId: "lemon-cake" }),
    ...Array.from({ length: 2100 }, (_, at) => makeMessage(`message-${at}`, at + 3, said)),
  ];
  // The service takes 150 items at a time, and a message can make more than one. The pinned cake
  // makes two, so the first part of 140 messages becomes 141 items. The last of the 16 parts has
  // two messages.
  for (let start = 0; start < messages.length; start += 140) {
    const part = messages.slice(start, start + 140);
    // The service needs the messages too: `backupToSend` looks there for the oldest one, and if it
    // were missing, the fresh device would send the whole backup.
    await api.call("POST", "/v2/messages/import", { body: { items: part.flatMap(importItems) } });
    const items = await Promise.all(
      part.map((message) => sealMessage(device.history as HistoryKeys, message)),
    );
    await api.call("PUT", "/v1/history/items", { body: { items } });
  }

  // Set up after the uploads above, whose own PUT and import requests would otherwise be counted.
  // The requests still go through.
  const requests = vi.spyOn(globalThis, "fetch");
  const { engine } = await person.secondDevice();
  await isDone(engine);
  // Brings out anything that was still waiting to go up, so that the empty list below isn't just a
  // matter of timing.
  await engine.handOver();
  const sent = requests.mock.calls.map(([place, { method } = {}]) => `${method} ${place}`);
  expect(sent.filter((route) => /PUT|import/.test(route))).toEqual([]);
  expect(await found(engine, "has:file")).toEqual(["Lemon cake"]);
  expect(await findMessages(engine, ({ pinned }) => pinned, 10)).toMatchObject([{ id: "lemon-cake" }]);
  expect(await threadActivity(engine)).toMatchObject([{ rootId: "lemon-cake", replies: 1, unseen: 1 }]);
});

test("where no backup can be had, signing out waits for it, and what is refused for good doesn't hold it up", async () => {
  const { person, write } = await someoneWriting("Cleo", "Dan");
  const { engine } = person;
  // No `times` is given here, and the third `handOver` below gets through without anything being
  // reset.
  const refuse = (status: number, code: string) =>
    page.service.trouble({ kind: "refuse", path: "/v1/history/items", status, code, message: "No." });
  await write("hello");
  refuse(503, "busy");
  // A 503 may pass, so the hand-over fails and the message stays pending, with the service's own
  // words as the error.
  await expect(engine.handOver()).rejects.toMatchObject({ code: "busy" });
  expect(engine.state.get().history.backup).toMatchObject({ pending: 1, error: "No." });
  refuse(403, "history_full");
  // A 403 won't go away by waiting, so this resolves although one message is still pending. For
  // `history_full` the user reads a text of the app's own instead of "No."
  await engine.handOver();
  const full = "The server's storage for your message history is full.";
  expect(engine.state.get().history.backup).toMatchObject({ pending: 1, error: full });
  // The message was kept, not given up: the next hand-over sends it and clears the error.
  await engine.handOver();
  expect(engine.state.get().history.backup).toMatchObject({ pending: 0, error: null });

  // This time the message itself can't be sent, which holds up signing out as well, with a
  // different reason.
  page.service.trouble({ kind: "refuse", path: "/v2/messages", status: 503, code: "busy" });
  await write("one more thing");
  await expect(engine.handOver()).rejects.toThrow("Some of your messages haven't been sent yet");
});
