/** One request as the routes see it, and the answer that they may give instead of plain JSON. */
import type { IncomingMessage, ServerResponse } from "node:http";
import * as v from "valibot";
import { ApiFailure } from "./failure";

const JSON_LIMIT = 256 * 1024;

export class Call {
  constructor(
    readonly request: IncomingMessage,
    readonly url: URL,
    /** As the areas name it, such as "GET /v1/devices". */
    readonly route: string,
    /** The path's named segments, percent-decoded. */
    readonly params: Readonly<Record<string, string>>,
  ) {}

  /** A named segment of the route's own path. */
  param(name: string): string {
    const value = this.params[name];
    if (value === undefined) throw new Error(`This route has no segment "${name}"`);
    return value;
  }

  /** The service's own address, as this request reached it. */
  get origin(): string {
    return `http://127.0.0.1:${this.request.socket.localPort}`;
  }

  /** The client has hung up. */
  get isAbandoned(): boolean {
    return this.request.socket.destroyed;
  }

  get token(): string | null {
    return /^Bearer (\S+)$/i.exec(this.request.headers.authorization ?? "")?.[1] ?? null;
  }

  /**
   * The body as JSON of the given form. A request without a body counts as an empty object. Ask who is signed in only
   * afterwards: a session can end while a slow client still sends.
   */
  async json<S extends v.GenericSchema>(schema: S, limit = JSON_LIMIT): Promise<v.InferOutput<S>> {
    const text = (await this.bytes(limit)).toString("utf8");
    // Without this word in front of it, a browser sends a text from any web site.
    if (text !== "" && !/^application\/json\b/i.test(this.request.headers["content-type"] ?? "")) {
      throw new ApiFailure(415, "not_json", "The request has to be JSON, and to say so.");
    }
    let value: unknown;
    try {
      value = text === "" ? {} : JSON.parse(text);
    } catch {
      throw new ApiFailure(400, "invalid_json", "The request isn't valid JSON.");
    }
    // A text that is too long must not reach the patterns, some of which take minutes for it.
    const result = v.safeParse(schema, value, { abortEarly: true, message: "" });
    if (result.success) return result.output;
    const [issue] = result.issues;
    const field = v.getDotPath(issue) ?? "body";
    // Some rules say it in words that are meant for people.
    const message = issue.message || `The request has a wrong value: ${field}${limitOf(issue)}.`;
    throw new ApiFailure(400, "invalid_request", message, { field });
  }

  /** The body as a page's own form sends it. */
  async form(limit: number): Promise<URLSearchParams> {
    return new URLSearchParams((await this.bytes(limit)).toString("utf8"));
  }

  async bytes(limit: number): Promise<Buffer> {
    if (Number(this.request.headers["content-length"] ?? 0) > limit) throw tooLarge(limit);
    const chunks: Buffer[] = [];
    let size = 0;
    // Destroying the request would take the connection with it, and the refusal would never arrive.
    for await (const chunk of this.request.iterator({ destroyOnReturn: false })) {
      size += chunk.length;
      if (size > limit) throw tooLarge(limit);
      chunks.push(chunk);
    }
    return Buffer.concat(chunks);
  }
}

/** Before long work: nothing is done for who has hung up. */
export function checkWaits({ isAbandoned }: Call): void {
  if (isAbandoned) throw new ApiFailure(499, "hung_up", "Nobody waits for this answer any more.");
}

function tooLarge(limit: number): ApiFailure {
  return new ApiFailure(413, "too_large", "The request is too large.", { limit });
}

/** Whoever writes a program hears of it here first. */
function limitOf({ type, requirement, input }: v.BaseIssue<unknown>): string {
  if (type !== "max_length") return "";
  return ` (at most ${requirement} ${typeof input === "string" ? "characters" : "entries"})`;
}

/** An answer that isn't JSON with status 200. */
export class Answer {
  constructor(
    readonly status: number,
    readonly headers: Readonly<Record<string, string>>,
    readonly body: Buffer,
  ) {}

  static json(value: unknown, status = 200, headers: Record<string, string> = {}): Answer {
    return Answer.writtenJson(Buffer.from(JSON.stringify(value)), status, headers);
  }

  static writtenJson(body: Buffer, status = 200, headers: Record<string, string> = {}): Answer {
    const type = { "content-type": "application/json; charset=utf-8", "cache-control": "no-store" };
    return new Answer(status, { ...type, ...headers }, body);
  }

  static failure(failure: ApiFailure): Answer {
    const { code, message, details, retryAfter } = failure;
    const headers: Record<string, string> = {};
    if (retryAfter !== undefined) headers["retry-after"] = String(Math.ceil(retryAfter));
    return Answer.json({ error: { code, message, details } }, failure.status, headers);
  }

  /** Sends the answer; with `cut` the connection breaks in the middle of the body. */
  send(request: IncomingMessage, response: ServerResponse, cut = false): void {
    // What is left of a body that nobody read must not hold up the connection's next request.
    request.resume();
    response.writeHead(this.status, { ...this.headers, "content-length": this.body.length });
    if (cut) {
      response.write(this.body.subarray(0, Math.floor(this.body.length / 2)), () => response.destroy());
    } else {
      response.end(request.method === "HEAD" ? undefined : this.body);
    }
  }
}
