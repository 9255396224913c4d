/**
 * Sends what waits, oldest first and one after another. What the service can't take now is tried again later; what it
 * refuses fails with the reason beside it.
 */
import { parseMessagePayload } from "../../../../contract/messages/message-payload";
import { isJsonObject } from "../../../../contract/reading/record";
import { HOUR_MS } from "../../../../contract/time/durations";
import { UnsentMessagesError } from "../../account/errors";
import { ApiError } from "../../api/api";
import { postingErrorText } from "../../messages/posting-rules";
import { errorMessageOr } from "../../readable-error";
import type { AppState } from "../../state/app-state";
import { SharedLoad } from "../connection/shared-load";
import { type Engine, type EngineArea, engineMemory } from "../engine";
import { setComposerNotice } from "./composer-notice";
import { keepWaiting, noteUnsent, showFailed, unsentChanges, unsentMessages } from "./keep-waiting";
import { markEdited, markFailed, markSent, markWritten } from "./message-status";
import { ownChangeBegins, ownChangeEnds } from "./newest-change";
import { tellNotSent } from "./not-sent";
import type { OutboxRecord } from "./outbox-record";
import { postOutgoingMessage } from "./post-message";

/** The waits after each failure that a later attempt may mend. After the last one, the next failure is final. */
const OUTBOX_RETRY_DELAYS = [2000, 5000, 15_000, 30_000, 60_000];
const OFFLINE_RETRY_MS = 5000;
const SHORTEST_TIMER = 300;
const LONGEST_TIMER = 60_000;
const SLOW_MODE_MARGIN = 250;
const SLOW_MODE_WAIT = 5000;
/** The service refuses messages that claim to be much older. */
const SENT_AT_RESTAMP_AGE = 20 * HOUR_MS;

const runs = engineMemory((engine) => new SharedLoad(() => run(engine)));
const memory = engineMemory(() => ({
  timer: undefined as ReturnType<typeof setTimeout> | undefined,
  /** What waits for nothing but the service, and is due as soon as it is back. */
  unreached: new Set<string>(),
}));

/** Records that are queued while a run is under way go out with the next one. */
export function kickOutbox(engine: Engine): void {
  if (!engine.live.aborted) void runs(engine).again();
}

/** Ends when nothing is being sent. */
export async function outboxSettled(engine: Engine): Promise<void> {
  await runs(engine).again();
}

export async function queueRecord(engine: Engine, record: OutboxRecord): Promise<void> {
  ownChangeBegins(engine, record);
  await engine.store.putOutbox(record);
  if (record.visible) noteUnsent(engine, record.messageId);
  // On the disk first: from here on the message is the user's, whatever happens to this page.
  await keepWaiting(engine);
  kickOutbox(engine);
}

/** In the order in which they were written, whatever the clock said then. */
async function waitingRecords({ store }: Engine): Promise<OutboxRecord[]> {
  return (await store.outbox()).filter(({ held }) => !held);
}

/** Somebody has put the clock right that was ahead. Until that time came, these would stand behind all that is said. */
async function dateAnew(engine: Engine): Promise<void> {
  const now = Date.now();
  const wrong = (await waitingRecords(engine)).filter(({ createdAt }) => createdAt > now);
  for (const [place, record] of wrong.entries()) {
    await engine.store.putOutbox({ ...record, createdAt: now });
    if (record.visible) await markWritten(engine, record.messageId, now + place);
  }
}

async function run(engine: Engine): Promise<void> {
  await dateAnew(engine);
  const tried = new Set<string>();
  /** Where something waits for a later attempt. What was written after it must not overtake it. */
  const blocked = new Set<string>();
  for (;;) {
    const record = (await waitingRecords(engine)).find(({ messageId }) => !tried.has(messageId));
    if (!record || engine.live.aborted) break;
    tried.add(record.messageId);
    const lanes = lanesOf(record);
    const mustWait = waitOf(record) > 0 || lanes.some((lane) => blocked.has(lane));
    const outcome = mustWait ? "delayed" : await sendOne(engine, record);
    if (outcome === "unreachable") break;
    if (outcome === "delayed") for (const lane of lanes) blocked.add(lane);
  }
  if (tried.size > 0) await keepWaiting(engine);
  await scheduleNext(engine);
}

/** Messages follow each other in their conversation, and changes to a message follow it and each other. */
function lanesOf({ cls, conversationId, messageId, payloadJson }: OutboxRecord): string[] {
  if (cls === "message") return [conversationId, messageId];
  const { type, target } = parseMessagePayload(payloadJson) ?? {};
  return [target ?? `${conversationId} ${type}`];
}

async function scheduleNext(engine: Engine): Promise<void> {
  const waiting = await waitingRecords(engine);
  const own = memory(engine);
  clearTimeout(own.timer);
  if (waiting.length === 0 || engine.live.aborted) return;
  const wait = Math.min(...waiting.map(waitOf));
  own.timer = setTimeout(() => kickOutbox(engine), Math.min(LONGEST_TIMER, Math.max(SHORTEST_TIMER, wait)));
}

type Outcome = "done" | "delayed" | "unreachable";

async function sendOne(engine: Engine, record: OutboxRecord): Promise<Outcome> {
  const isOld = Date.now() - record.createdAt > SENT_AT_RESTAMP_AGE;
  try {
    const sentAt = isOld ? Date.now() : record.createdAt;
    const serverTs = await postOutgoingMessage(engine, { ...record, sentAt }, record.audience);
    await engine.store.removeOutbox(record.messageId);
    ownChangeEnds(engine, record, serverTs);
    if (record.visible) await markSent(engine, record.messageId, serverTs, isOld ? sentAt : undefined);
    else await markEdited(engine, record.payloadJson, serverTs);
    return "done";
  } catch (error) {
    // The session's end isn't the message's fault: it goes out after signing in again.
    if (engine.live.aborted) return "unreachable";
    return await handleFailure(engine, record, error);
  }
}

async function handleFailure(engine: Engine, record: OutboxRecord, error: unknown): Promise<Outcome> {
  if (error instanceof ApiError) {
    const { unreached } = memory(engine);
    // A session that has really ended has stopped the sending; otherwise it only couldn't be renewed yet.
    if (error.isUnreachable || error.status === 401) {
      unreached.add(record.messageId);
      await putOff(engine, record, error, OFFLINE_RETRY_MS);
      return "unreachable";
    }
    if (error.code === "slowmode") {
      const now = Date.now();
      await putOff(engine, record, error, slowModeNextAttempt(error, now) - now);
      return "delayed";
    }
    // A message says that it has failed, and can be sent again. Of a change nobody would ever know.
    const delay = OUTBOX_RETRY_DELAYS[record.attempts] ?? (record.visible ? undefined : LONGEST_TIMER);
    if (error.isTransient && delay !== undefined) {
      if (error.retryAfterMs === undefined) unreached.add(record.messageId);
      const tried = { ...record, attempts: record.attempts + 1 };
      await putOff(engine, tried, error, Math.max(delay, error.retryAfterMs ?? 0));
      return "delayed";
    }
  }
  try {
    await giveUp(engine, record, error);
    return "done";
  } catch (failure) {
    if (!(failure instanceof ApiError)) throw failure;
    ownChangeBegins(engine, record);
    await putOff(engine, record, failure, OFFLINE_RETRY_MS);
    return "delayed";
  }
}

/** Unless it was deleted while it was being sent. */
async function putOff(
  { store }: Engine,
  record: OutboxRecord,
  { message: lastError }: ApiError,
  wait: number,
): Promise<void> {
  const isWanted = (await store.outbox()).some(({ messageId }) => messageId === record.messageId);
  const times = { nextAttemptAt: Date.now() + wait, waitsUntil: performance.now() + wait };
  if (isWanted) await store.putOutbox({ ...record, lastError, ...times });
}

/** By whichever clock gets there first: one can be set, and the other may stand still while the machine sleeps. */
function waitOf({ nextAttemptAt, waitsUntil = 0 }: OutboxRecord): number {
  return Math.min(nextAttemptAt - Date.now(), waitsUntil - performance.now());
}

/**
 * A wait in seconds holds on every machine, and a moment only on those whose clock is right. The service says it again to
 * whoever asks too early.
 */
export function slowModeNextAttempt({ details, retryAfterMs }: ApiError, now: number): number {
  const { nextPostAt, retryAfter } = isJsonObject(details) ? details : {};
  const wait = retryAfterMs ?? (typeof retryAfter === "number" ? retryAfter * 1000 : undefined);
  if (wait !== undefined) return now + wait + SLOW_MODE_MARGIN;
  const told = typeof nextPostAt === "number" ? nextPostAt : now + SLOW_MODE_WAIT;
  return Math.max(now, Math.min(told, now + LONGEST_TIMER)) + SLOW_MODE_MARGIN;
}

async function giveUp(engine: Engine, record: OutboxRecord, error: unknown): Promise<void> {
  const { conversationId, messageId, visible } = record;
  if (error instanceof ApiError) engine.state.update((state) => learnFrom(state, conversationId, error));
  ownChangeEnds(engine, record);
  if (!visible) for (const { refused } of engine.areas) await refused?.(engine, record, error);
  await engine.store.removeOutbox(messageId);
  if (!visible) return;
  const text = postingErrorText(error, Date.now());
  if (text) setComposerNotice(conversationId, text);
  const reason = text ?? errorMessageOr(error, "");
  await markFailed(engine, messageId, reason || "Couldn't send this message");
  const messages = await unsentMessages(engine);
  showFailed(engine, messages);
  const failed = messages.find(({ id }) => id === messageId);
  if (failed) tellNotSent(engine, { conversationId, threadRootId: failed.threadRootId, messageId }, reason);
}

/** Some refusals tell what this device didn't know yet of the community. */
function learnFrom(state: AppState, conversationId: string, { code, details }: ApiError): AppState {
  const known = isJsonObject(details) ? details : {};
  const changeOrg = (
    orgId: unknown,
    change: (org: AppState["orgs"][number]) => AppState["orgs"][number],
  ) => ({
    ...state,
    orgs: state.orgs.map((org) => (org.id === orgId ? change(org) : org)),
  });
  const orgId = state.conversations[conversationId]?.orgId;
  switch (code) {
    case "rules_not_agreed":
      return changeOrg(known.orgId, (org) => {
        const { channelId = null, count = 0 } = org.rulesChannel ?? {};
        return {
          ...org,
          rulesChannel: { channelId, count, required: true, agreedAt: null, mustAgree: true },
        };
      });
    case "onboarding_not_finished":
      return changeOrg(orgId, (org) => ({ ...org, mustFinishOnboarding: true }));
    case "community_locked_posting":
      if (typeof known.until !== "number") return state;
      return changeOrg(orgId, (org) => ({ ...org, lockedUntil: known.until as number }));
    default:
      return state;
  }
}

/** The service is back: what only waited for it goes out at once. */
async function serviceIsBack(engine: Engine): Promise<void> {
  const { store } = engine;
  const { unreached } = memory(engine);
  for (const record of await store.outbox()) {
    if (unreached.has(record.messageId)) await store.putOutbox({ ...record, nextAttemptAt: 0 });
  }
  unreached.clear();
  kickOutbox(engine);
}

/** For a sign from outside that the network is there again. */
export function reconnect(engine: Engine): void {
  engine.socket.reconnectNow();
  kickOutbox(engine);
}

async function sendRest(engine: Engine): Promise<void> {
  await outboxSettled(engine);
  const isWaiting = (await waitingRecords(engine)).some(({ visible }) => visible);
  const hasChanges = (await unsentChanges(engine)).length > 0;
  if (isWaiting || hasChanges) throw new UnsentMessagesError(isWaiting, hasChanges);
}

export const OUTBOX: EngineArea = {
  handOver: sendRest,
  goLive(engine) {
    engine.live.addEventListener("abort", () => clearTimeout(memory(engine).timer));
    kickOutbox(engine);
  },
  frames: { hello: serviceIsBack },
};
