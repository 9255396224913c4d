/**
 * Lets the bridge's isolated world and the page's own world call each other's functions. The two share the document
 * but no objects, so a private event target carries copies across: `CustomEvent` clones its detail for the other side.
 */

type Callable = (...values: unknown[]) => unknown;

/** A value on its way across: data is copied, functions and promises stay where they are and go by number. */
type Packed =
  | { data: unknown }
  | { list: Packed[] }
  | { record: [string, Packed][] }
  | { callable: number }
  | { promise: number };

type Message =
  | { kind: "expose"; name: string; value: Packed }
  | { kind: "call"; callable: number; values: Packed }
  | { kind: "answer"; failed: boolean; value: Packed }
  | { kind: "settle"; promise: number; failed: boolean; value: Packed };

interface WorldLink {
  /** Puts a frozen copy of the value on the other world's `window`. */
  expose(name: string, value: unknown): void;
}

export const GREETING = "vantro-worlds";

/**
 * One end of the link; `side` is "page" or "bridge". The page's end reaches its world as text, so this function uses
 * nothing from around it.
 */
export function linkWorlds(channel: EventTarget, side: string): WorldLink {
  const otherSide = side === "page" ? "bridge" : "page";
  const callables: Callable[] = [];
  const waiting = new Map<number, { resolve(value: unknown): void; reject(reason: unknown): void }>();
  let promises = 0;
  let answer: { failed: boolean; value: Packed } | null = null;

  const tell = (message: Message) => channel.dispatchEvent(new CustomEvent(otherSide, { detail: message }));

  function pack(value: unknown): Packed {
    if (typeof value === "function") return { callable: callables.push(value as Callable) - 1 };
    if (value instanceof Promise) return { promise: follow(value) };
    if (Array.isArray(value)) return { list: value.map(pack) };
    if (Object.prototype.toString.call(value) === "[object Object]") {
      return { record: Object.entries(value as object).map(([key, member]) => [key, pack(member)]) };
    }
    // Refuses what can't be copied; the event itself would lose it without a word.
    return { data: structuredClone(value) };
  }

  function follow(promise: Promise<unknown>): number {
    promises += 1;
    const id = promises;
    const settle = (failed: boolean) => (value: unknown) =>
      void tell({ kind: "settle", promise: id, failed, value: pack(value) });
    // The number must have arrived on the other side first: promises settle only after the present turn.
    promise.then(settle(false), settle(true));
    return id;
  }

  function unpack(packed: Packed): unknown {
    if ("data" in packed) return packed.data;
    if ("list" in packed) return packed.list.map(unpack);
    if ("record" in packed) {
      return Object.fromEntries(packed.record.map(([key, member]) => [key, unpack(member)]));
    }
    if ("callable" in packed) return (...values: unknown[]) => call(packed.callable, values);
    return new Promise((resolve, reject) => waiting.set(packed.promise, { resolve, reject }));
  }

  /** Events are delivered at once, so the answer is there when `tell` returns. */
  function call(callable: number, values: unknown[]): unknown {
    tell({ kind: "call", callable, values: pack(values) });
    const given = answer;
    answer = null;
    if (!given) return undefined;
    const value = unpack(given.value);
    if (given.failed) throw value;
    return value;
  }

  function run(callable: number, values: unknown[]): Message {
    try {
      return { kind: "answer", failed: false, value: pack(callables[callable]?.(...values)) };
    } catch (error) {
      return { kind: "answer", failed: true, value: pack(error) };
    }
  }

  function freeze(value: unknown): unknown {
    if (typeof value !== "object" || value === null) return value;
    for (const member of Object.values(value)) freeze(member);
    return Object.freeze(value);
  }

  channel.addEventListener(side, (event) => {
    const message = (event as CustomEvent<Message>).detail;
    if (message.kind === "call") tell(run(message.callable, unpack(message.values) as unknown[]));
    else if (message.kind === "answer") answer = message;
    else if (message.kind === "settle") {
      const { resolve, reject } = waiting.get(message.promise) ?? {};
      waiting.delete(message.promise);
      (message.failed ? reject : resolve)?.(unpack(message.value));
    } else {
      Object.defineProperty(window, message.name, { value: freeze(unpack(message.value)), enumerable: true });
    }
  });

  return { expose: (name, value) => void tell({ kind: "expose", name, value: pack(value) }) };
}
