/**
 * The one way to the service's REST API. A client adds the account's token, renews it once when the server
 * refuses it, and gives every failure the form of an `ApiError`, except that an aborted request fails with its
 * signal's reason. No JSON answer reaches a caller before it passed the size limits and the caller's schema.
 */
import * as v from "valibot";
import { isJsonWithinLimits } from "../../../contract/reading/json-limits";
import { parseOutsideJson } from "../../../contract/reading/outside-json";
import { record } from "../../../contract/reading/record";
import { API_UNAVAILABLE } from "../../../desktop/shared/policy";
import { ReadableError } from "../readable-error";

/** Its message is the server's own sentence for people, or one of ours. */
export class ApiError extends ReadableError {
  override readonly name = "ApiError";
  /** The server's own additions to the error, in whatever form it sent them. */
  readonly details?: unknown;
  readonly retryAfterMs?: number;
  /**
   * The service can't be reached: this, and not the status, tells "no network". In the desktop app the host
   * answers in the service's place then, with a status 502 that looks like the server's.
   */
  readonly isUnreachable: boolean;

  constructor(
    /** The HTTP status of the answer, 0 when none arrived. */
    readonly status: number,
    readonly code: string,
    message: string,
    extra: { details?: unknown; retryAfterMs?: number; isUnreachable?: boolean } = {},
  ) {
    super(message);
    this.details = extra.details;
    this.retryAfterMs = extra.retryAfterMs;
    this.isUnreachable = extra.isUnreachable ?? status === 0;
  }

  get isNetwork(): boolean {
    return this.status === 0;
  }

  /** The same request may succeed later. */
  get isTransient(): boolean {
    return this.status === 0 || this.status === 429 || this.status >= 500;
  }
}

/** A service that says nothing for so long is as good as away, also in the middle of its answer. */
const LONGEST_SILENCE = 30_000;
/** Nobody hears how a body gets there: a larger one has so much more time. */
const QUICKLY_SENT = 65_536;
/** An answer with one of these has no body, and none can be made for it. */
const WITHOUT_BODY: readonly number[] = [204, 205, 304];

const UNREACHABLE = "Can't reach the server. Check your connection.";

/** Where a client gets its access token. */
export interface ApiCredentials {
  token(): string | null;
  /** Gets a new token; false when that was refused. Concurrent callers share one attempt. */
  reauthenticate(): Promise<boolean>;
}

/** Bytes that are sealed, or that say nothing besides what they show: `media/metadata/clean-body.ts` sees to it. */
export type SendableBytes = Uint8Array & { readonly isSendable: true };

export interface ApiRequestOptions {
  /** False sends the request without a token; a 401 then goes straight to the caller. */
  auth?: boolean;
  /** Sent as JSON. */
  body?: unknown;
  /** Sent as it is, in place of `body`. */
  raw?: SendableBytes;
  headers?: Record<string, string>;
  signal?: AbortSignal;
  /** The answer may hold ten times as much as others may. */
  isLarge?: boolean;
  /** Lets the request outlive the page. */
  keepalive?: boolean;
}

/** Whoever holds the signed-in account's client. */
export interface ApiOwner {
  readonly api: ApiClient;
}

export class ApiClient {
  constructor(
    /** Without a slash at its end; empty for the page's own origin. */
    readonly base: string,
    readonly credentials?: ApiCredentials,
  ) {}

  async json<Schema extends v.GenericSchema>(
    method: string,
    path: string,
    schema: Schema,
    options: ApiRequestOptions = {},
  ): Promise<v.InferOutput<Schema>> {
    const response = await this.send(method, path, options);
    const text = await orConnectionLost(response.text(), options.signal);
    return readAnswer(text, schema, response.status, options.isLarge ? 10 : 1);
  }

  /** For answers that nobody reads. */
  async call(method: string, path: string, options: ApiRequestOptions = {}): Promise<void> {
    discardBody(await this.send(method, path, options));
  }

  async stream(path: string, options: ApiRequestOptions = {}): Promise<ReadableStream<Uint8Array>> {
    const response = await this.send("GET", path, options);
    if (!response.body) throw new ApiError(response.status, "decode", "The server's answer had no body");
    return response.body;
  }

  async bytes(path: string, options: ApiRequestOptions = {}): Promise<Uint8Array<ArrayBuffer>> {
    return bytesOf(await this.send("GET", path, options), options.signal);
  }

  response(path: string, options: ApiRequestOptions = {}): Promise<Response> {
    return this.send("GET", path, options);
  }

  /** Answers only with a status from 200 to 299. */
  async send(method: string, path: string, options: ApiRequestOptions = {}): Promise<Response> {
    const credentials = options.auth === false ? undefined : this.credentials;
    let token = credentials?.token();
    let mayRenew = true;
    if (credentials && !token) {
      mayRenew = await credentials.reauthenticate();
      token = credentials.token();
    }

    let response = await request(this.base + path, method, options, token);
    if (response.status === 401 && credentials && mayRenew && (await hasOtherToken(credentials, token))) {
      discardBody(response);
      response = await request(this.base + path, method, options, credentials.token());
    }
    if (response.ok) return response;
    const error = await apiErrorFromResponse(response);
    options.signal?.throwIfAborted();
    throw error;
  }
}

function request(
  url: string,
  method: string,
  options: ApiRequestOptions,
  token?: string | null,
): Promise<Response> {
  const headers = new Headers(options.headers);
  headers.set("accept", "application/json");
  if (token) headers.set("authorization", `Bearer ${token}`);
  let body: string | Uint8Array<ArrayBuffer> = "";
  if (options.raw) {
    headers.set("content-type", "application/octet-stream");
    body = new Uint8Array(options.raw);
  } else if (options.body !== undefined) {
    headers.set("content-type", "application/json");
    body = JSON.stringify(options.body);
  }
  const { signal, keepalive } = options;
  const silence = new AbortController();
  const listen: Listen = (news, longest = LONGEST_SILENCE) => {
    const timer = setTimeout(() => silence.abort(), longest);
    return orConnectionLost(news, signal).finally(() => clearTimeout(timer));
  };
  const init: RequestInit = {
    method,
    headers,
    body: body || undefined,
    signal: signal ? AbortSignal.any([signal, silence.signal]) : silence.signal,
    keepalive,
    credentials: "omit",
    cache: "no-store",
  };
  const longest = LONGEST_SILENCE * Math.max(1, body.length / QUICKLY_SENT);
  return listen(fetch(url, init), longest).then((response) => heardThroughout(response, listen));
}

/** Waits for something new from the service. It fails as a lost connection when that takes too long. */
type Listen = <News>(news: Promise<News>, longest?: number) => Promise<News>;

/** The same answer, whoever reads its body and however long that is. A reader who takes their time isn't silence. */
function heardThroughout(response: Response, listen: Listen): Response {
  if (!response.body || WITHOUT_BODY.includes(response.status)) return response;
  const reader = response.body.getReader();
  const source: UnderlyingDefaultSource<Uint8Array> = {
    async pull(controller) {
      const { done, value } = await listen(reader.read());
      if (done) controller.close();
      else controller.enqueue(value);
    },
    cancel: (reason) => reader.cancel(reason),
  };
  return new Response(new ReadableStream(source, { highWaterMark: 0 }), response);
}

/** Another request may have renewed the token while this one was under way. */
async function hasOtherToken(credentials: ApiCredentials, refused?: string | null): Promise<boolean> {
  const current = credentials.token();
  return (Boolean(current) && current !== refused) || (await credentials.reauthenticate());
}

/** Waits for an answer or its body. A connection that breaks is told apart from a caller who gave up. */
async function orConnectionLost<Value>(answer: Promise<Value>, signal?: AbortSignal): Promise<Value> {
  try {
    return await answer;
  } catch {
    signal?.throwIfAborted();
    throw new ApiError(0, "network", UNREACHABLE);
  }
}

/** For whoever also looks at the answer's headers. A connection that breaks here is told as everywhere. */
export async function bytesOf(response: Response, signal?: AbortSignal): Promise<Uint8Array<ArrayBuffer>> {
  return new Uint8Array(await orConnectionLost(response.arrayBuffer(), signal));
}

function discardBody(response: Response): void {
  response.body?.cancel().catch(() => {});
}

/** Reads the text of a JSON answer. */
export function readAnswer<Schema extends v.GenericSchema>(
  text: string,
  schema: Schema,
  status: number,
  /** How much more than usual the answer may hold. */
  scale = 1,
): v.InferOutput<Schema> {
  const refuse = (message: string) => new ApiError(status, "decode", message);
  let value: unknown;
  try {
    value = parseOutsideJson(text);
  } catch {
    throw refuse("The server's answer couldn't be read");
  }
  if (!isJsonWithinLimits(value, true, scale)) {
    throw refuse("The server's answer is too complex to read safely. Try a smaller page.");
  }
  const answer = v.safeParse(schema, value, { abortEarly: true });
  if (!answer.success) throw refuse("The server's answer wasn't what this app expects");
  return answer.output;
}

const ServiceError = record({
  error: record({ code: v.string(), message: v.string(), details: v.optional(v.unknown()) }),
});

async function apiErrorFromResponse(response: Response): Promise<ApiError> {
  const { status } = response;
  const retryAfterMs = retryAfter(response.headers.get("retry-after"));
  const body = await response.text().catch(() => "");
  const sent = v.safeParse(v.pipe(v.string(), v.parseJson(), ServiceError), body);
  if (sent.success) {
    const { code, message, details } = sent.output.error;
    return new ApiError(status, code, message, { details, retryAfterMs });
  }
  if (status >= 500) {
    const isUnreachable = status === 502 && body === API_UNAVAILABLE;
    const message = isUnreachable ? UNREACHABLE : "The server had a problem. Try again in a moment.";
    return new ApiError(status, "server", message, { retryAfterMs, isUnreachable });
  }
  return new ApiError(status, "http", `Request failed (${status})`, { retryAfterMs });
}

function retryAfter(header: string | null): number | undefined {
  const seconds = Number(header);
  return seconds > 0 && Number.isFinite(seconds) ? seconds * 1000 : undefined;
}
