/**
 * Sends what waits, oldest first and one after another. What the service can't take now is tried again later; what it
 * refuses fails with the reason beside it.
 */
import { ApiError } from "../api/api";
import { postingErrorText } from "../messages/posting-rules";
import { errorMessageOr } from "../readable-error";
import { isJsonObject } from "../records/reading";
import type { AppState } from "../state/app-state";
import { setComposerNotice } from "./composer-notice";
import { type Engine, type EngineArea, engineMemory } from "./engine";
import { markFailed, markSent } from "./message-status";
import type { OutboxRecord } from "./outbox-record";
import { postOutgoingMessage } from "./post-message";
import { SharedLoad } from "./shared-load";
import { keepWaiting } from "./waiting";

/** The waits after each failure that a later attempt may mend. After the last one, the next failure is final. */
export const OUTBOX_RETRY_DELAYS = [2000, 5000, 15_000, 30_000, 60_000];
const OFFLINE_RETRY_MS = 5000;
const SHORTEST_TIMER = 300;
const LONGEST_TIMER = 60_000;
const SLOW_MODE_MARGIN = 250;
const SLOW_MODE_WAIT = 5000;
/** The service refuses messages that claim to be much older. */
const SENT_AT_RESTAMP_AGE = 20 * 60 * 60_000;

const runs = engineMemory((engine) => new SharedLoad(() => run(engine)));
const timers = engineMemory(() => ({ next: undefined as ReturnType<typeof setTimeout> | undefined }));

/** Records that are queued while a run is under way go out with the next one. */
export function kickOutbox(engine: Engine): void {
  if (!engine.live.aborted) void runs(engine).again();
}

/** Ends when nothing is being sent. */
export async function outboxSettled(engine: Engine): Promise<void> {
  await runs(engine).again();
}

export async function queueRecord(engine: Engine, record: OutboxRecord): Promise<void> {
  await engine.store.putOutbox(record);
  // On the disk first: from here on the message is the user's, whatever happens to this page.
  await keepWaiting(engine);
  kickOutbox(engine);
}

async function run(engine: Engine): Promise<void> {
  const { store, live } = engine;
  const waiting = (await store.outbox())
    .filter(({ held }) => !held)
    .sort((one, other) => one.createdAt - other.createdAt);
  /** Conversations in which something waits for a later attempt. What was written after it must not overtake it. */
  const delayed = new Set<string>();
  for (const record of waiting) {
    if (live.aborted) return;
    if (delayed.has(record.conversationId)) continue;
    const outcome = record.nextAttemptAt > Date.now() ? "delayed" : await sendOne(engine, record);
    if (outcome === "unreachable") break;
    if (outcome === "delayed") delayed.add(record.conversationId);
  }
  if (waiting.length > 0) await keepWaiting(engine);
  await scheduleNext(engine);
}

async function scheduleNext(engine: Engine): Promise<void> {
  const waiting = (await engine.store.outbox()).filter(({ held }) => !held);
  const timer = timers(engine);
  clearTimeout(timer.next);
  if (waiting.length === 0 || engine.live.aborted) return;
  const wait = Math.min(...waiting.map(({ nextAttemptAt }) => nextAttemptAt)) - Date.now();
  timer.next = setTimeout(() => kickOutbox(engine), Math.min(LONGEST_TIMER, Math.max(SHORTEST_TIMER, wait)));
}

type Outcome = "done" | "delayed" | "unreachable";

async function sendOne(engine: Engine, record: OutboxRecord): Promise<Outcome> {
  const isOld = Date.now() - record.createdAt > SENT_AT_RESTAMP_AGE;
  try {
    const sentAt = isOld ? Date.now() : record.createdAt;
    const serverTs = await postOutgoingMessage(engine, { ...record, sentAt });
    await engine.store.removeOutbox(record.messageId);
    if (record.visible) await markSent(engine, record.messageId, serverTs);
    return "done";
  } catch (error) {
    // The session's end isn't the message's fault: it goes out after signing in again.
    if (engine.live.aborted) return "unreachable";
    return await handleFailure(engine, record, error);
  }
}

async function handleFailure(engine: Engine, record: OutboxRecord, error: unknown): Promise<Outcome> {
  const { store } = engine;
  const again = (change: Partial<OutboxRecord>) =>
    store.putOutbox({ ...record, lastError: errorMessageOr(error, "Couldn't send this message"), ...change });
  if (error instanceof ApiError) {
    if (error.isUnreachable) {
      await again({ nextAttemptAt: Date.now() + OFFLINE_RETRY_MS });
      return "unreachable";
    }
    if (error.code === "slowmode") {
      await again({ nextAttemptAt: slowModeNextAttempt(error, Date.now()) });
      return "delayed";
    }
    const delay = OUTBOX_RETRY_DELAYS[record.attempts];
    if (error.isTransient && delay !== undefined) {
      const nextAttemptAt = Date.now() + Math.max(delay, error.retryAfterMs ?? 0);
      await again({ attempts: record.attempts + 1, nextAttemptAt });
      return "delayed";
    }
  }
  await giveUp(engine, record, error);
  return "done";
}

export function slowModeNextAttempt({ details, retryAfterMs }: ApiError, now: number): number {
  const { nextPostAt, retryAfter } = isJsonObject(details) ? details : {};
  const told =
    typeof nextPostAt === "number"
      ? nextPostAt
      : now + (typeof retryAfter === "number" ? retryAfter * 1000 : (retryAfterMs ?? SLOW_MODE_WAIT));
  return Math.max(now, told) + SLOW_MODE_MARGIN;
}

async function giveUp(engine: Engine, record: OutboxRecord, error: unknown): Promise<void> {
  const { conversationId, messageId, visible } = record;
  const text = postingErrorText(error, Date.now());
  if (text) setComposerNotice(conversationId, text);
  if (error instanceof ApiError) engine.state.update((state) => learnFrom(state, conversationId, error));
  await engine.store.removeOutbox(messageId);
  if (!visible) return;
  await markFailed(engine, messageId, text ?? errorMessageOr(error, "Couldn't send this message"));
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

export const OUTBOX: EngineArea = {
  goLive(engine) {
    const timer = timers(engine);
    engine.live.addEventListener("abort", () => clearTimeout(timer.next));
    kickOutbox(engine);
  },
  frames: { hello: kickOutbox },
};
