/**
 * An encrypted copy of the state's main slices, so that a reload shows the account at once, before the service has
 * answered. It is saved now and then while the account is open, and never outlives its database.
 */
import type { Conversation } from "../../../contract/conversations/conversation-records";
import { joinBytes, utf8 } from "../../../contract/crypto/bytes";
import { isJsonObject } from "../../../contract/reading/record";
import type { ConversationSummary } from "../engine/reading/conversation-summaries";
import type { LocalMessage } from "../messages/local-message";
import type { AppState, KnownUser } from "../state/app-state";
import type { AppStateStore } from "../state/app-state-store";
import { byId } from "../state/by-id";
import { StorageFullError } from "./database";
import type { SealedValues } from "./sealed-values";

const SNAPSHOT_MAX_BYTES = 5 * 1024 * 1024;
/** The conversations whose messages are kept: those opened last. */
const SNAPSHOT_RECENT_LIMIT = 12;
const MESSAGES_KEPT = 50;
/** Of all of them together. To write megabytes down would hold the page up, time and again. */
const LONGEST_TEXTS = 100_000;
const SNAPSHOT_DELAY_MS = 4000;
/** Of the conversations, where there is no room for all. */
const CONVERSATIONS_KEPT = 200;
const SNAPSHOT_SLICES = [
  "me",
  "server",
  "orgs",
  "conversations",
  "users",
  "local",
  "nav",
  "communities",
] as const;

export interface Snapshot extends Pick<AppState, "me" | "server" | "orgs" | "nav" | "communities"> {
  conversations: readonly Conversation[];
  users: readonly KnownUser[];
  local: readonly ConversationSummary[];
  /** Conversation ids, the one opened last first. */
  recent: readonly string[];
  /** The newest messages of each of them. */
  messages: Readonly<Record<string, readonly LocalMessage[]>>;
}

export function buildSnapshot(state: AppState, recentIds: readonly string[]): Snapshot {
  const { me, server, orgs, nav, communities } = state;
  const kept = recentIds
    .flatMap((id) => {
      const window = state.messages[id];
      return window && window.items.length > 0 && !window.detached ? [{ id, items: window.items }] : [];
    })
    .slice(0, SNAPSHOT_RECENT_LIMIT);
  return {
    me,
    server,
    orgs,
    conversations: Object.values(state.conversations),
    users: Object.values(state.users),
    // Drafts are kept by themselves, at once: an older copy would come back after its message was sent.
    local: Object.values(state.local).map((summary) =>
      summary.draft || summary.draftDetails ? { ...summary, draft: "", draftDetails: undefined } : summary,
    ),
    nav,
    communities,
    recent: kept.map(({ id }) => id),
    messages: Object.fromEntries(
      kept.map(({ id, items }) => [
        id,
        newestThatFit(items.filter(({ threadRootId }) => threadRootId === null).slice(-MESSAGES_KEPT)),
      ]),
    ),
  };
}

function newestThatFit(messages: readonly LocalMessage[]): readonly LocalMessage[] {
  let length = 0;
  const last = messages.findLastIndex(({ text }) => {
    length += text.length;
    return length > LONGEST_TEXTS;
  });
  return messages.slice(last + 1);
}

/** What the state holds already is newer and stays. */
export function mergeSnapshotIntoState(state: AppState, snapshot: Snapshot): AppState {
  const previews = Object.entries(snapshot.messages)
    .filter(([, items]) => items.length > 0)
    .map(([id, items]) => [id, { items, hasMore: true, preview: true }] as const);
  const hasConversations = Object.keys(state.conversations).length > 0;
  return {
    ...state,
    me: state.me ?? snapshot.me,
    server: state.server ?? snapshot.server,
    orgs: state.orgs.length > 0 ? state.orgs : snapshot.orgs,
    conversations: hasConversations ? state.conversations : byId(snapshot.conversations),
    // Who was there at that time may have left since.
    users: {
      ...byId(snapshot.users.map((user) => ({ ...user, online: null, presence: null }))),
      ...state.users,
    },
    local: { ...byId(snapshot.local), ...state.local },
    nav: { ...snapshot.nav, ...state.nav },
    communities: { ...snapshot.communities, ...state.communities },
    messages: { ...Object.fromEntries(previews), ...state.messages },
  };
}

export function isSnapshot(value: unknown): value is Snapshot {
  if (!isJsonObject(value)) return false;
  const { orgs, conversations, users, local, recent, messages, nav, communities } = value;
  return (
    [orgs, conversations, users, local].every(Array.isArray) &&
    Array.isArray(recent) &&
    recent.every((id) => typeof id === "string") &&
    isJsonObject(messages) &&
    Object.values(messages).every(Array.isArray) &&
    isJsonObject(nav) &&
    isJsonObject(communities)
  );
}

/** Seals one snapshot into the account's database, as much of it as there is room for. */
export class SnapshotVault {
  constructor(
    private readonly sealed: Pick<SealedValues, "read" | "write" | "erase">,
    private readonly maxBytes = SNAPSHOT_MAX_BYTES,
  ) {}

  /** Null when there is none for this user. One that can't be read is erased. */
  async load(): Promise<Snapshot | null> {
    const snapshot = await this.sealed.read("snapshot");
    if (isSnapshot(snapshot)) return snapshot;
    if (snapshot !== null) await this.sealed.erase("snapshot");
    return null;
  }

  /** Where it doesn't fit, the messages of the conversations opened longest ago go first. */
  async save(snapshot: Snapshot): Promise<void> {
    const { recent, messages } = snapshot;
    // The lists are long, and so they are written only once.
    const start = utf8(`${this.listsText(snapshot).slice(0, -1)},`);
    for (let kept = recent.length; kept >= 0; kept--) {
      const ids = recent.slice(0, kept);
      const rest = { recent: ids, messages: Object.fromEntries(ids.map((id) => [id, messages[id] ?? []])) };
      const end = utf8(JSON.stringify(rest).slice(1));
      if (start.length + end.length > this.maxBytes) continue;
      try {
        return await this.sealed.write("snapshot", joinBytes(start, end));
      } catch (error) {
        if (!(error instanceof StorageFullError)) throw error;
      }
    }
    await this.sealed.erase("snapshot");
  }

  /** Everything but the messages. Thousands of conversations would leave no room at all: then a part of them stays. */
  private listsText(snapshot: Snapshot): string {
    const count = snapshot.conversations.length;
    if (count <= CONVERSATIONS_KEPT) return textWithoutMessages(snapshot);
    const part = textWithoutMessages(withLastActive(snapshot, CONVERSATIONS_KEPT));
    // To write all of them only to see that they don't fit would hold the page up, time and again.
    if ((part.length / CONVERSATIONS_KEPT) * count > this.maxBytes) return part;
    const whole = textWithoutMessages(snapshot);
    return whole.length > this.maxBytes ? part : whole;
  }
}

function textWithoutMessages({ recent: _, messages: __, ...lists }: Snapshot): string {
  return JSON.stringify(lists);
}

/** The conversations opened or active last, with their people. */
function withLastActive(snapshot: Snapshot, most: number): Snapshot {
  const recent = new Set(snapshot.recent);
  const activity = new Map(snapshot.local.map(({ id, lastActivityAt }) => [id, lastActivityAt]));
  const timed = snapshot.conversations.map((conversation) => {
    const { id, createdAt } = conversation;
    const at = recent.has(id) ? Number.POSITIVE_INFINITY : Math.max(activity.get(id) ?? 0, createdAt);
    return { conversation, at };
  });
  // Two infinite times have no difference.
  const conversations = timed
    .sort((one, other) => (one.at === other.at ? 0 : other.at - one.at))
    .slice(0, most)
    .map(({ conversation }) => conversation);
  const kept = new Set(conversations.map(({ id }) => id));
  const people = new Set([
    ...conversations.flatMap(({ members }) => members ?? []).map(({ id }) => id),
    ...Object.values(snapshot.messages).flatMap((items) => items.map(({ senderUserId }) => senderUserId)),
  ]);
  return {
    ...snapshot,
    conversations,
    local: snapshot.local.filter(({ id }) => kept.has(id)),
    users: snapshot.users.filter(({ id }) => people.has(id)),
  };
}

/** Decides when the state is worth saving. */
export class SnapshotKeeper {
  private recent: readonly string[] = [];
  private timer: ReturnType<typeof setTimeout> | undefined;
  private stopped = true;
  /** The state that was saved last. */
  private seen: AppState | null = null;
  private saves: Promise<void> = Promise.resolve();
  private unsubscribe = () => {};

  constructor(
    private readonly vault: Pick<SnapshotVault, "load" | "save">,
    private readonly state: AppStateStore,
    private readonly delayMs = SNAPSHOT_DELAY_MS,
  ) {}

  async restore(): Promise<Snapshot | null> {
    const snapshot = await this.vault.load();
    if (snapshot) this.recent = snapshot.recent;
    return snapshot;
  }

  opened(conversationId: string): void {
    const others = this.recent.filter((id) => id !== conversationId);
    this.recent = [conversationId, ...others].slice(0, SNAPSHOT_RECENT_LIMIT);
    this.schedule();
  }

  start(): void {
    if (!this.stopped) return;
    this.stopped = false;
    this.unsubscribe = this.state.subscribe(() => {
      if (this.changed(this.state.get())) this.schedule();
    });
    document.addEventListener("visibilitychange", this.saveWhenHidden);
    window.addEventListener("pagehide", this.flush);
  }

  stop(): void {
    this.stopped = true;
    this.unsubscribe();
    clearTimeout(this.timer);
    this.timer = undefined;
    document.removeEventListener("visibilitychange", this.saveWhenHidden);
    window.removeEventListener("pagehide", this.flush);
  }

  private readonly saveWhenHidden = (): void => {
    if (document.visibilityState === "hidden") void this.flush();
  };

  /** Later changes don't put the save off. */
  private schedule(): void {
    if (this.stopped || this.timer !== undefined) return;
    this.timer = setTimeout(this.flush, this.delayMs);
  }

  /** Saves now, after the saves that are still running. Ends when the snapshot is stored, or couldn't be. */
  readonly flush = (): Promise<void> => {
    clearTimeout(this.timer);
    this.timer = undefined;
    // The snapshot only saves time at the next start, and after a failure the next change tries again.
    this.saves = this.saves.then(() => this.save()).catch(() => {});
    return this.saves;
  };

  private async save(): Promise<void> {
    const state = this.state.get();
    // A state that is still loading, or is no longer the user's to see, must not replace a good snapshot.
    if (this.stopped || state.phase !== "ready" || !state.synced) return;
    this.seen = state;
    await this.vault.save(buildSnapshot(state, this.recent));
  }

  private changed(state: AppState): boolean {
    const { seen } = this;
    if (!seen) return true;
    return (
      SNAPSHOT_SLICES.some((slice) => state[slice] !== seen[slice]) ||
      this.recent.some((id) => state.messages[id] !== seen.messages[id])
    );
  }
}
