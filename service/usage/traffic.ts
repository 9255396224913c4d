/** The requests of the last minutes, and how long they took, as Node's own server tells of them. */
import { subscribe, unsubscribe } from "node:diagnostics_channel";
import type { IncomingMessage, ServerResponse } from "node:http";

/**
 * Bounds what describe counts, not what is kept: older entries stay in the list until it is cut.
 */
const WINDOW_MINUTES = 15;
/**
 * The list may grow to twice this before it is cut back to the newest 20,000, so that the copying
 * happens rarely and not with each request.
 */
const MOST_KEPT = 20_000;
/** What takes longer has no number. */
const LONGEST_TOLD_MS = 5000;

interface Served {
  /** Such as "GET /v1/orgs". What follows in an address may be a secret. */
  route: string;
  status: number;
  ms: number;
  /**
   * The moment of finishing on the clock of performance.now, which doesn't jump when the system's
   * time is set. It can't be compared with service.now.
   */
  at: number;
}

interface Told {
  request: IncomingMessage;
  response: ServerResponse;
}

/**
 * Node's channels belong to the whole process, so requests to each HTTP server in it are counted
 * here.
 */
export class Traffic {
  /**
   * Weak, so that a request which never finishes takes its start time with it.
   */
  private readonly began = new WeakMap<IncomingMessage, number>();
  private served: Served[] = [];
  private answeredFor = new Map<string, number>();

  constructor() {
    // Both listeners are arrow functions in fields: they keep their this, and stop can hand over
    // the very same functions, without which unsubscribing does nothing.
    subscribe("http.server.request.start", this.begin);
    subscribe("http.server.response.finish", this.finish);
  }

  stop(): void {
    unsubscribe("http.server.request.start", this.begin);
    unsubscribe("http.server.response.finish", this.finish);
  }

  describe() {
    const since = performance.now() - WINDOW_MINUTES * 60_000;
    const lately = this.served.filter(({ at }) => at > since);
    const { count: requests, serverErrors, p95Ms } = figuresOf(lately);
    // Null when there were no requests, as 0 would claim that all went well. 3 failures among 60
    // give 0.05.
    const errorRate = requests === 0 ? null : serverErrors / requests;
    const byRoute = new Map<string, Served[]>();
    for (const served of lately) {
      const others = byRoute.get(served.route);
      if (others) others.push(served);
      else byRoute.set(served.route, [served]);
    }
    return {
      window: { minutes: WINDOW_MINUTES, requests, serverErrors, errorRate, p95Ms },
      routes: Array.from(byRoute, ([route, served]) => ({ route, ...figuresOf(served) })),
    };
  }

  /** How often each community's own addresses were asked with success since the last look. */
  takeAnswered(): ReadonlyMap<string, number> {
    // The old map goes to the caller and counting goes on in a new one, so no request is lost or
    // counted twice.
    const taken = this.answeredFor;
    this.answeredFor = new Map();
    return taken;
  }

  private readonly begin = (told: unknown): void => {
    this.began.set((told as Told).request, performance.now());
  };

  private readonly finish = (told: unknown): void => {
    const { request, response } = told as Told;
    const at = performance.now();
    // "/v1/orgs/abc/members" gives v1, orgs and abc. Addresses of another form give an empty list
    // and are left out of all figures.
    const [, version, subject, id] = /^\/(v\d)\/([\w-]+)(?:\/([\w-]+))?/.exec(request.url ?? "") ?? [];
    if (!subject) return;
    // Refused and failed requests don't count, so strangers can't drive up a community's number.
    if (subject === "orgs" && id && response.statusCode < 400) {
      this.answeredFor.set(id, (this.answeredFor.get(id) ?? 0) + 1);
    }
    const route = `${request.method} /${version}/${subject}`;
    // A request that had begun before the listening did has no start time and counts as 0 ms.
    this.served.push({ route, status: response.statusCode, ms: at - (this.began.get(request) ?? at), at });
    if (this.served.length > 2 * MOST_KEPT) this.served = this.served.slice(-MOST_KEPT);
  };
}

function figuresOf(served: readonly Served[]) {
  // Without the comparison, sort would order numbers as text, with 100 before 20.
  const times = served.map(({ ms }) => Math.ceil(ms)).sort((one, other) => one - other);
  const total = times.reduce((sum, ms) => sum + ms, 0);
  // The smallest time that at least 95 in 100 stay within: of 10 times the tenth, of 20 the
  // nineteenth. An empty list gives Infinity, which becomes null below.
  const p95 = times[Math.ceil(times.length * 0.95) - 1] ?? Number.POSITIVE_INFINITY;
  return {
    count: served.length,
    clientErrors: served.filter(({ status }) => status >= 400 && status < 500).length,
    serverErrors: served.filter(({ status }) => status >= 500).length,
    avgMs: total / Math.max(1, served.length),
    p95Ms: p95 <= LONGEST_TOLD_MS ? p95 : null,
    maxMs: times.at(-1) ?? 0,
  };
}
