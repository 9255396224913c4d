/**
 * Everything that the app keeps of one account on this device. Few things reach the disk: the device's record, the
 * sealed session and the encrypted snapshot. All the rest lives as long as the page, and comes back from the snapshot
 * and the service.
 */
import type { AttachmentRef } from "../../../contract/messages/attachment-ref";
import type { QueueItem } from "../../../contract/messages/message-records";
import { textFinder } from "../../../contract/text/searching";
import { type DeviceRecord, openDeviceRecord, sealDeviceRecord } from "../account/keys/device-record";
import type { IdentityPin } from "../account/keys/identity-directory";
import type { HeldControl, HeldItem } from "../engine/messages/held-items";
import type { OutboxRecord } from "../engine/messages/outbox-record";
import type { ConversationSummary } from "../engine/reading/conversation-summaries";
import type { LocalMessage } from "../messages/local-message";
import { answerOf, completionOf, deleteDatabase, openDatabase } from "./database";
import { clearMediaCache } from "./media-cache";
import { MessageTable } from "./message-table";

/** The database of the first account on a device. */
export const FIRST_DATABASE = "lyrax-web";
const VERSION = 3;

const PERSISTED_KV_KEYS: ReadonlySet<string> = new Set([
  "device",
  "accountTokenKey",
  "accountTokens",
  "desktopSealedTokens",
  "legacy.imported",
  "snapshot",
  "snapshotKey",
  "waiting",
  "unsentTexts",
  "recoveryKey",
  "callKey",
  "recentSearches",
  "places",
  "emoji",
  "toldRequests",
  "trustedKeys",
  "reminders.shown",
]);

type MessageTest = (message: LocalMessage) => boolean;

export class LocalStore {
  private readonly values = new Map<string, unknown>();
  private readonly messages = new MessageTable();
  private readonly summaries = new Map<string, ConversationSummary>();
  private readonly outboxRecords = new Map<string, OutboxRecord>();
  private readonly pins = new Map<string, IdentityPin>();
  private readonly heldItems = new Map<number, HeldItem>();
  private readonly heldControls = new Map<string, HeldControl>();
  private readonly writeListeners = new Set<(messageIds: string[]) => void>();

  private isClosed = false;

  private constructor(
    readonly name: string,
    /** Besides `kv`, it holds the messages that earlier versions kept on the disk. */
    public legacy: IDBDatabase,
  ) {
    this.letGoWhenAsked();
  }

  static async open(name = FIRST_DATABASE): Promise<LocalStore> {
    return new LocalStore(name, await openDatabase(name, VERSION, createObjectStores));
  }

  static async erase(store: LocalStore | null, name = store?.name ?? FIRST_DATABASE): Promise<void> {
    store?.close();
    await clearMediaCache();
    await deleteDatabase(name);
  }

  close(): void {
    this.isClosed = true;
    this.legacy.close();
  }

  /** Another page deletes or upgrades the database. Opened anew, an erased account would come back. */
  private letGoWhenAsked(): void {
    this.legacy.addEventListener("versionchange", () => this.close());
  }

  async device(): Promise<DeviceRecord | null> {
    return openDeviceRecord(await this.getValue("device"));
  }

  async saveDevice(device: DeviceRecord): Promise<void> {
    await this.setValue("device", sealDeviceRecord(device));
  }

  /** Undefined when there is none. Of a value from the disk nothing is known: check it. */
  async getValue(key: string): Promise<unknown> {
    if (!PERSISTED_KV_KEYS.has(key)) return this.values.get(key);
    return this.onDisk(() => answerOf(this.legacy.transaction("kv").objectStore("kv").get(key)));
  }

  async setValue(key: string, value: unknown): Promise<void> {
    if (PERSISTED_KV_KEYS.has(key)) await this.writeToDisk((kv) => kv.put(value, key));
    else this.values.set(key, value);
  }

  async deleteValue(key: string): Promise<void> {
    if (PERSISTED_KV_KEYS.has(key)) await this.writeToDisk((kv) => kv.delete(key));
    else this.values.delete(key);
  }

  private writeToDisk(write: (kv: IDBObjectStore) => void): Promise<void> {
    return this.onDisk(() => {
      const transaction = this.legacy.transaction("kv", "readwrite");
      write(transaction.objectStore("kv"));
      // Else it is given up with a page that ends before it has heard of the write.
      transaction.commit();
      return completionOf(transaction);
    });
  }

  private async onDisk<Answer>(attempt: () => Promise<Answer>): Promise<Answer> {
    try {
      return await attempt();
    } catch (error) {
      // After one write to a full disk the browser closes the database for good, also once there is room again.
      const isClosed = error instanceof DOMException && error.name === "InvalidStateError";
      if (!isClosed || this.isClosed) throw error;
      this.legacy = await openDatabase(this.name, VERSION, createObjectStores);
      this.letGoWhenAsked();
      return attempt();
    }
  }

  /** Lists only what lives in memory. */
  async valuesWithPrefix(prefix: string): Promise<{ key: string; value: unknown }[]> {
    return [...this.values].filter(([key]) => key.startsWith(prefix)).map(([key, value]) => ({ key, value }));
  }

  async message(id: string): Promise<LocalMessage | null> {
    return this.messages.get(id) ?? null;
  }

  async messageIds(): Promise<string[]> {
    return this.messages.ids();
  }

  async putMessage(message: LocalMessage): Promise<void> {
    await this.putMessages([message]);
  }

  async putMessages(messages: readonly LocalMessage[]): Promise<void> {
    for (const message of messages) this.messages.put(message);
    const ids = messages.map(({ id }) => id);
    for (const listener of [...this.writeListeners]) listener(ids);
  }

  async removeMessage(id: string): Promise<void> {
    this.messages.remove(id);
  }

  /** Removes all that match, however many they are, and answers them. */
  async takeMessages(matches: MessageTest): Promise<LocalMessage[]> {
    return this.messages.take(matches);
  }

  /** Answers whether the message was new. */
  async insertMessageIfAbsent(message: LocalMessage): Promise<boolean> {
    if (this.messages.get(message.id)) return false;
    await this.putMessage(message);
    return true;
  }

  onMessagesWritten(listener: (messageIds: string[]) => void): () => void {
    this.writeListeners.add(listener);
    return () => this.writeListeners.delete(listener);
  }

  /** The newest messages before a time or before another message, oldest first. */
  async latestMessages(
    conversationId: string,
    count: number,
    before: number | Pick<LocalMessage, "sortTs" | "id"> = Number.MAX_SAFE_INTEGER,
  ): Promise<LocalMessage[]> {
    const place = typeof before === "number" ? { sortTs: before, id: "" } : before;
    return this.messages.before(conversationId, place, count);
  }

  async threadReplies(): Promise<LocalMessage[]> {
    return this.messages.threadReplies();
  }

  async newestMessage(conversationId: string, matches: MessageTest): Promise<LocalMessage | null> {
    return this.messages.newest(matches, 1, conversationId)[0] ?? null;
  }

  /**
   * The user's own messages up to a server time of which a reader isn't known to have read them. Messages that the
   * service never accepted can't have been read.
   */
  async outgoingUpTo(conversationId: string, time: number, readerId: string): Promise<LocalMessage[]> {
    const isUnreadByReader: MessageTest = ({ outgoing, serverTs, sortTs, readBy }) =>
      outgoing && serverTs !== null && Math.max(serverTs, sortTs) <= time && !readBy.includes(readerId);
    return this.messages.newest(isUnreadByReader, undefined, conversationId).reverse();
  }

  async findMessages(matches: MessageTest, limit = 50, conversationId?: string): Promise<LocalMessage[]> {
    return this.messages.newest(matches, limit, conversationId);
  }

  async searchMessages(text: string, limit = 50, conversationId?: string): Promise<LocalMessage[]> {
    const contains = textFinder(text);
    return this.messages.newest(
      (message) => !message.deleted && message.kind === "text" && contains(message.text),
      limit,
      conversationId,
    );
  }

  async searchPinned(text: string, limit: number): Promise<LocalMessage[]> {
    const contains = textFinder(text);
    return this.messages.newest((message) => isPinned(message) && contains(message.text), limit);
  }

  async pinnedMessages(conversationId: string): Promise<LocalMessage[]> {
    return this.messages.newest(isPinned, undefined, conversationId);
  }

  async recentSent(limit: number): Promise<LocalMessage[]> {
    return this.messages.newest(
      ({ outgoing, deleted, kind, threadRootId, text }) =>
        outgoing && !deleted && kind === "text" && threadRootId === null && text !== "",
      limit,
    );
  }

  /** Voice messages don't count as files. */
  async searchFiles(text: string, limit: number) {
    const contains = textFinder(text);
    const isWanted = (ref: AttachmentRef) => !ref.voice && contains(ref.name);
    return this.messages
      .newest((message) => !message.deleted && message.attachments.some(isWanted), limit)
      .flatMap((message) => message.attachments.filter(isWanted).map((ref) => ({ message, ref })))
      .slice(0, limit);
  }

  async conversation(id: string): Promise<ConversationSummary | null> {
    return this.summaries.get(id) ?? null;
  }

  async conversations(): Promise<ConversationSummary[]> {
    return [...this.summaries.values()];
  }

  async putConversation(summary: ConversationSummary): Promise<void> {
    this.summaries.set(summary.id, summary);
  }

  async outbox(): Promise<OutboxRecord[]> {
    return [...this.outboxRecords.values()];
  }

  async putOutbox(record: OutboxRecord): Promise<void> {
    this.outboxRecords.set(record.messageId, record);
  }

  async removeOutbox(messageId: string): Promise<void> {
    this.outboxRecords.delete(messageId);
  }

  async pin(userId: string): Promise<IdentityPin | null> {
    return this.pins.get(userId) ?? null;
  }

  async putPin(pin: IdentityPin): Promise<void> {
    this.pins.set(pin.userId, pin);
  }

  /** The people whose new key the user hasn't accepted. */
  async changedPins(): Promise<IdentityPin[]> {
    return [...this.pins.values()].filter((pin) => pin.changedTo !== null);
  }

  async hold(item: QueueItem): Promise<void> {
    const { id: queueId, senderUserId } = item;
    this.heldItems.set(queueId, { queueId, senderUserId, item, heldAt: Date.now() });
  }

  async held(): Promise<HeldItem[]> {
    return [...this.heldItems.values()];
  }

  async releaseHeld(queueId: number): Promise<void> {
    this.heldItems.delete(queueId);
  }

  async holdControl(control: HeldControl): Promise<void> {
    this.heldControls.set(control.id, control);
  }

  /** The service has answered the own change that waits for its message. One that was refused has no time. */
  async settleControl(id: string, serverTs: number): Promise<void> {
    const control = this.heldControls.get(id);
    if (!control) return;
    if (serverTs === 0) this.heldControls.delete(id);
    else this.heldControls.set(id, { ...control, serverTs, isUnsent: false });
  }

  /** The ids of the messages for which changes wait. */
  async awaitedMessages(): Promise<string[]> {
    return [...this.heldControls.values()].map(({ target }) => target);
  }

  /** Hands out, once, the changes that wait for a message, in the order in which the service took them. */
  async takeControls(conversationId: string, target: string): Promise<HeldControl[]> {
    const controls = [...this.heldControls.values()].filter(
      (control) => control.conversationId === conversationId && control.target === target,
    );
    for (const { id } of controls) this.heldControls.delete(id);
    return controls.sort((one, other) => one.serverTs - other.serverTs);
  }
}

function createObjectStores(database: IDBDatabase, oldVersion: number, transaction: IDBTransaction): void {
  if (oldVersion < 1) {
    database.createObjectStore("kv");
    const messages = database.createObjectStore("messages", { keyPath: "id" });
    messages.createIndex("byConversation", ["conversationId", "sortTs"]);
    database.createObjectStore("conversations", { keyPath: "id" });
    database.createObjectStore("outbox", { keyPath: "messageId" });
    database.createObjectStore("pins", { keyPath: "userId" });
    const held = database.createObjectStore("held", { keyPath: "queueId" });
    held.createIndex("bySender", "senderUserId");
    const controls = database.createObjectStore("pendingControls", { keyPath: "id" });
    controls.createIndex("byTarget", ["conversationId", "target"]);
  }
  if (oldVersion < 2) transaction.objectStore("messages").createIndex("byThread", "threadRootId");
}

function isPinned(message: LocalMessage): boolean {
  return message.pinned && !message.deleted;
}
