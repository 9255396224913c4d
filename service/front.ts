/** Takes requests off the network: troubles that tests ordered come first, then the areas' routes. */
import type { IncomingMessage, ServerResponse } from "node:http";
import type { Duplex } from "node:stream";
import { setTimeout as delay } from "node:timers/promises";
import { ApiFailure, refusalOf } from "./failure";
import { Answer, Call } from "./http";
import type { Router } from "./router";
import type { Troubles } from "./trouble";

export type TakeSocket = (request: IncomingMessage, socket: Duplex, head: Buffer) => unknown;

export class Front {
  constructor(
    private readonly router: Router,
    private readonly troubles: Troubles,
    private readonly sockets: ReadonlyMap<string, TakeSocket>,
    /** Of the app's own pages. */
    private readonly webOrigins: readonly string[],
    /** Paths that the pages of any website may ask. */
    private readonly forAllPages: ReadonlySet<string>,
    /** Resolves when what was changed can't be lost any more. */
    private readonly kept: () => Promise<void>,
    private readonly log: (line: string) => void,
  ) {}

  async answer(request: IncomingMessage, response: ServerResponse): Promise<void> {
    const url = addressOf(request);
    if (!url) return Answer.failure(unreadableAddress()).send(request, response);
    const method = request.method ?? "GET";
    const trouble = this.troubles.take(method, url.pathname);
    if (trouble?.kind === "refuse") {
      const { status, code, message, retryAfter } = trouble;
      Answer.failure(new ApiFailure(status, code, message, undefined, retryAfter)).send(request, response);
      return;
    }
    const own = await this.handle(request, method, url);
    const result = this.forAllPages.has(url.pathname) ? readableByAll(own) : own;
    if (trouble?.kind === "delay") await delay(trouble.ms);
    result.send(request, response, trouble?.kind === "cut");
  }

  async upgrade(request: IncomingMessage, socket: Duplex, head: Buffer): Promise<void> {
    // Nobody else listens yet, and a connection that breaks now must not take the service with it.
    socket.on("error", () => socket.destroy());
    const pathname = addressOf(request)?.pathname ?? "";
    const trouble = this.troubles.take("GET", pathname);
    if (trouble?.kind === "delay") await delay(trouble.ms);
    const take = this.sockets.get(pathname);
    if (trouble?.kind === "cut") socket.destroy();
    else if (trouble?.kind === "refuse") socket.end(`HTTP/1.1 ${trouble.status} Refused\r\n\r\n`);
    else if (!isMeantForThisMachine(request)) socket.end("HTTP/1.1 421 Misdirected Request\r\n\r\n");
    else if (!this.isOwnPage(request)) socket.end("HTTP/1.1 403 Forbidden\r\n\r\n");
    else if (!take) socket.end("HTTP/1.1 404 Not Found\r\n\r\n");
    else await take(request, socket, head);
  }

  /**
   * Any web site can have its visitors' browsers write to this machine. It doesn't get the answers, but it could lock
   * people out by wrong passwords. Browsers say where a request comes from, and other programs needn't.
   */
  private isOwnPage({ headers }: IncomingMessage): boolean {
    const { origin, host } = headers;
    return origin === undefined || origin === `http://${host}` || this.webOrigins.includes(origin);
  }

  private async handle(request: IncomingMessage, method: string, url: URL): Promise<Answer> {
    let name = method;
    try {
      if (!isMeantForThisMachine(request)) {
        throw new ApiFailure(421, "wrong_host", "This service answers on its own machine only.");
      }
      const isForAll = this.forAllPages.has(url.pathname);
      if (!isForAll && !this.isOwnPage(request)) throw foreignPage();
      if (isForAll && method === "OPTIONS") return new Answer(204, {}, Buffer.alloc(0));
      const route = this.router.find(method, url.pathname);
      name = route.name;
      const result = await route.handler(new Call(request, url, route.name, route.params));
      await this.kept();
      return result instanceof Answer ? result : Answer.json(result);
    } catch (error) {
      const refusal = refusalOf(error);
      if (refusal) return Answer.failure(refusal);
      // The route's name, not the address: some addresses are secrets. A client that left is no failure.
      if (!request.readableAborted) {
        this.log(`${name} failed: ${error instanceof Error ? error.stack : error}`);
      }
      const message = "The server had a problem. Try again in a moment.";
      return Answer.failure(new ApiFailure(500, "internal", message));
    }
  }
}

/** Read by itself, a path that begins with two slashes would name another machine. */
function addressOf({ url = "/" }: IncomingMessage): URL | null {
  const own = "http://127.0.0.1";
  const address = url.startsWith("/") ? own + url : url;
  return URL.canParse(address, own) ? new URL(address, own) : null;
}

function unreadableAddress(): ApiFailure {
  return new ApiFailure(400, "invalid_request", "This address can't be read.");
}

function foreignPage(): ApiFailure {
  return new ApiFailure(403, "foreign_origin", "This service answers Vantro's own pages only.");
}

/** Browsers keep the answer from a foreign page without these, and ask first whether it may send its token. */
function readableByAll({ status, headers, body }: Answer): Answer {
  const access = { "access-control-allow-origin": "*", "access-control-allow-headers": "authorization" };
  return new Answer(status, { ...headers, ...access }, body);
}

/** Any web site can let a name of its own lead to this machine, and its pages would then read the answers. */
function isMeantForThisMachine({ headers }: IncomingMessage): boolean {
  return /^(?:127\.0\.0\.1|localhost)(?::\d+)?$/i.test(headers.host ?? "");
}
