/**
 * Chromium's debugging protocol over the pipe that the browser process was started with: typed commands, their
 * answers and events, one `Session` for the browser itself and one for each target.
 */
import type { Readable, Writable } from "node:stream";
// The one complete set of types for the protocol that is installed; the package doesn't export it by name.
import type { Protocol } from "../../node_modules/playwright-core/types/protocol";

export type { Protocol };

type Command = keyof Protocol.CommandParameters;
export type Event = keyof Protocol.Events;

type Listener = (parameters: never) => void;

interface Pending {
  sessionId: string | undefined;
  resolve(result: unknown): void;
  reject(error: Error): void;
}

interface Message {
  id?: number;
  sessionId?: string;
  method?: string;
  params?: unknown;
  result?: unknown;
  error?: { message: string };
}

/** The line to one target, or to the browser process when it has no id. */
export class Session {
  readonly #connection: Connection;
  readonly #id: string | undefined;
  readonly #listeners = new Map<string, Set<Listener>>();
  /** Resolves when the target, or the whole browser, has gone. */
  readonly closed: Promise<void>;
  close: () => void = () => {};

  constructor(connection: Connection, id?: string) {
    this.#connection = connection;
    this.#id = id;
    this.closed = new Promise((resolve) => {
      this.close = resolve;
    });
  }

  /** Fails with Chromium's own message, and with "Target closed" when the target or the browser goes away. */
  send<T extends Command>(
    method: T,
    parameters?: Protocol.CommandParameters[T],
  ): Promise<Protocol.CommandReturnValues[T]> {
    return this.#connection.send(method, parameters, this.#id) as Promise<Protocol.CommandReturnValues[T]>;
  }

  /** Returns the function that removes exactly this listener. */
  on<T extends Event>(event: T, listener: (parameters: Protocol.Events[T]) => void): () => void {
    const listeners = this.#listeners.get(event) ?? new Set();
    this.#listeners.set(event, listeners);
    listeners.add(listener as Listener);
    return () => listeners.delete(listener as Listener);
  }

  /** The line to a target that this one has attached to. */
  child(id: string): Session {
    return this.#connection.session(id);
  }

  deliver(event: string, parameters: unknown): void {
    for (const listener of [...(this.#listeners.get(event) ?? [])]) listener(parameters as never);
  }
}

export class Connection {
  readonly browser = new Session(this);
  readonly #sessions = new Map<string, Session>();
  readonly #pending = new Map<number, Pending>();
  readonly #input: Writable;
  #lastId = 0;
  #closed = false;

  constructor(input: Writable, output: Readable) {
    this.#input = input;
    const parts: Buffer[] = [];
    output.on("data", (chunk: Buffer) => {
      let start = 0;
      for (let end = chunk.indexOf(0); end !== -1; end = chunk.indexOf(0, start)) {
        parts.push(chunk.subarray(start, end));
        this.#receive(JSON.parse(Buffer.concat(parts).toString("utf8")) as Message);
        parts.length = 0;
        start = end + 1;
      }
      if (start < chunk.length) parts.push(chunk.subarray(start));
    });
    output.on("close", () => this.#close());
    // Chromium closes its end when it exits; what was still unsent is rejected by the output's close.
    input.on("error", () => this.#close());
  }

  session(id: string): Session {
    const known = this.#sessions.get(id);
    if (known) return known;
    const session = new Session(this, id);
    this.#sessions.set(id, session);
    return session;
  }

  send(method: string, parameters: unknown, sessionId: string | undefined): Promise<unknown> {
    if (this.#closed || (sessionId !== undefined && !this.#sessions.has(sessionId))) {
      return Promise.reject(new Error("Target closed"));
    }
    this.#lastId += 1;
    const id = this.#lastId;
    return new Promise((resolve, reject) => {
      this.#pending.set(id, { sessionId, resolve, reject });
      this.#input.write(`${JSON.stringify({ id, method, params: parameters, sessionId })}\0`);
    });
  }

  #receive(message: Message): void {
    if (message.id !== undefined) {
      const pending = this.#pending.get(message.id);
      this.#pending.delete(message.id);
      if (message.error) pending?.reject(new Error(message.error.message));
      else pending?.resolve(message.result);
      return;
    }
    if (message.method === undefined) return;
    if (message.method === "Target.attachedToTarget") {
      this.session((message.params as Protocol.Events["Target.attachedToTarget"]).sessionId);
    }
    const receiver = message.sessionId === undefined ? this.browser : this.#sessions.get(message.sessionId);
    receiver?.deliver(message.method, message.params);
    if (message.method === "Target.detachedFromTarget") {
      this.#forget((message.params as Protocol.Events["Target.detachedFromTarget"]).sessionId);
    }
  }

  #forget(sessionId: string): void {
    this.#sessions.get(sessionId)?.close();
    this.#sessions.delete(sessionId);
    this.#rejectPending((pending) => pending.sessionId === sessionId);
  }

  #close(): void {
    this.#closed = true;
    this.#rejectPending(() => true);
    for (const session of [this.browser, ...this.#sessions.values()]) session.close();
  }

  #rejectPending(applies: (pending: Pending) => boolean): void {
    for (const [id, pending] of this.#pending) {
      if (!applies(pending)) continue;
      this.#pending.delete(id);
      pending.reject(new Error("Target closed"));
    }
  }
}
