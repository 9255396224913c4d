/**
 * What people have asked of bots and these haven't answered yet. Nobody waits for longer than minutes, so none of it is
 * kept on the disk.
 */
import type { Socket } from "node:net";
import { newId } from "../../secrets";
import type { Service } from "../../service";
import type { OptionValues } from "./command-form";

/** How long a bot has for its answer. */
const ANSWER_TIME_MS = 3 * 60_000;
/** A bot that works on something doesn't ask for more meanwhile, and is still there. */
const ABSENT_AFTER_MS = 60_000;

export interface Interaction {
  readonly id: string;
  readonly botId: string;
  readonly userId: string;
  readonly channelId: string;
  readonly command: string;
  readonly options: OptionValues;
  readonly askedAt: number;
  /** The bot's program has got it. */
  isTaken: boolean;
  /** What it has answered, as a digest. */
  answer: string | null;
}

const pendingByService = new WeakMap<Service, PendingInteractions>();

export function pendingInteractionsOf(service: Service): PendingInteractions {
  const pending = pendingByService.get(service) ?? new PendingInteractions(() => service.now());
  pendingByService.set(service, pending);
  return pending;
}

class PendingInteractions {
  private readonly interactions = new Map<string, Interaction>();
  /** The programs that wait for something to do, by their bot. */
  private readonly waiting = new Map<string, Set<() => void>>();
  private readonly lastSeen = new Map<string, number>();

  constructor(private readonly now: () => number) {}

  ask(asked: Pick<Interaction, "botId" | "userId" | "channelId" | "command" | "options">): void {
    const fresh = { id: newId("int"), askedAt: this.now(), isTaken: false, answer: null };
    this.interactions.set(fresh.id, { ...fresh, ...asked });
    for (const wake of this.waiting.get(asked.botId) ?? []) wake();
  }

  get(id: string): Interaction | undefined {
    return this.interactions.get(id);
  }

  isThere(botId: string): boolean {
    const seenAt = this.lastSeen.get(botId) ?? Number.NEGATIVE_INFINITY;
    return this.waiting.has(botId) || this.now() - seenAt < ABSENT_AFTER_MS;
  }

  /** Each is handed over once: a bot that leaves something unanswered would else be asked forever. */
  take(botId: string): Interaction[] {
    this.lastSeen.set(botId, this.now());
    const news = this.newsFor(botId);
    for (const interaction of news) interaction.isTaken = true;
    return news;
  }

  /** Until there is something to do, the time is over, or the program hangs up. */
  async news(botId: string, waitMs: number, socket: Socket): Promise<void> {
    this.lastSeen.set(botId, this.now());
    if (waitMs === 0 || this.newsFor(botId).length > 0) return;
    const programs = this.waiting.get(botId) ?? new Set();
    this.waiting.set(botId, programs);
    await new Promise<void>((resolve) => {
      const wake = () => {
        clearTimeout(timer);
        socket.off("close", wake);
        programs.delete(wake);
        if (programs.size === 0) this.waiting.delete(botId);
        resolve();
      };
      const timer = setTimeout(wake, waitMs);
      socket.once("close", wake);
      programs.add(wake);
    });
  }

  /** Takes away whose time is over, and gives those to which no answer came. */
  clear(): Interaction[] {
    const over = [...this.interactions.values()].filter(
      ({ askedAt }) => this.now() - askedAt >= ANSWER_TIME_MS,
    );
    for (const { id } of over) this.interactions.delete(id);
    return over.filter(({ answer }) => answer === null);
  }

  private newsFor(botId: string): Interaction[] {
    return [...this.interactions.values()].filter((one) => one.botId === botId && !one.isTaken);
  }
}
