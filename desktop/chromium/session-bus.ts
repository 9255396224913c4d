/**
 * The bus between the programs of the user's desktop. Only they read what goes over it, while the words of a command stand
 * in the list of processes, for everybody on the machine.
 */
import { EventEmitter } from "node:events";
import { connect, type Socket } from "node:net";
import { type BusMessage, KIND, packMessage, unpackMessage } from "./bus-messages";

const ANSWER_LIMIT = 5_000;
const LINE_END = "\r\n";

/** Of its socket; null where it has none. */
function busPath(): string | null {
  const { DBUS_SESSION_BUS_ADDRESS, XDG_RUNTIME_DIR } = process.env;
  const addresses = DBUS_SESSION_BUS_ADDRESS || `unix:path=${XDG_RUNTIME_DIR || "/nowhere"}/bus`;
  const [, kind, name] = /(?:^|;)unix:(?:[^;]*,)?(path|abstract)=([^,;]+)/.exec(addresses) ?? [];
  if (!name) return null;
  // An abstract name stands in no folder.
  return (kind === "abstract" ? "\0" : "") + decodeURIComponent(name);
}

/** A program on the bus, and what it can be asked. */
interface Call {
  destination: string;
  path: string;
  face: string;
  member: string;
  signature?: string;
  body?: unknown[];
}

const BUS = {
  destination: "org.freedesktop.DBus",
  path: "/org/freedesktop/DBus",
  face: "org.freedesktop.DBus",
};

/** Emits "signal", and "close" once. */
export class SessionBus extends EventEmitter<{ signal: [BusMessage]; close: [] }> {
  readonly #socket: Socket;
  readonly #waiting = new Map<number, (answer: BusMessage | Error) => void>();
  #serial = 0;
  #received: Buffer = Buffer.alloc(0);

  static async open(): Promise<SessionBus> {
    const path = busPath();
    if (path === null) throw new Error("There is no desktop");
    const socket = connect(path);
    // The app doesn't run for its sake.
    socket.unref();
    const bus = new SessionBus(socket);
    await bus.#signIn();
    await bus.call({ ...BUS, member: "Hello" });
    return bus;
  }

  private constructor(socket: Socket) {
    super();
    this.#socket = socket;
    socket.once("close", () => {
      for (const answer of this.#waiting.values()) answer(new Error("The desktop's bus has gone"));
      this.#waiting.clear();
      this.emit("close");
    });
  }

  /** The bus knows from the system who is at the other end, and only hears it confirmed. */
  #signIn(): Promise<void> {
    const socket = this.#socket;
    const userId = Buffer.from(String(process.getuid?.())).toString("hex");
    socket.write(`\0AUTH EXTERNAL ${userId}${LINE_END}`);
    return new Promise((resolve, reject) => {
      socket.on("error", reject);
      socket.setTimeout(ANSWER_LIMIT, () => socket.destroy(new Error("The desktop's bus doesn't answer")));
      socket.once("close", () => reject(new Error("The desktop's bus has hung up")));
      socket.once("data", (greeting) => {
        if (!greeting.toString("latin1").startsWith("OK ")) {
          socket.destroy(new Error("The desktop's bus refuses this user"));
          return;
        }
        socket.setTimeout(0);
        socket.write(`BEGIN${LINE_END}`);
        socket.on("data", (bytes) => this.#receive(bytes));
        resolve();
      });
    });
  }

  #receive(bytes: Buffer): void {
    this.#received = Buffer.concat([this.#received, bytes]);
    try {
      for (let next = unpackMessage(this.#received); next; next = unpackMessage(this.#received)) {
        this.#received = this.#received.subarray(next.length);
        this.#take(next.message);
      }
    } catch (error) {
      this.#socket.destroy(error as Error);
    }
  }

  #take(message: BusMessage): void {
    const { kind, answers, error, body } = message;
    // Whoever has asked comes first: the signal may be about the answer.
    if (kind === KIND.signal) setImmediate(() => this.emit("signal", message));
    this.#waiting.get(answers ?? 0)?.(kind === KIND.error ? new Error(`${error}: ${body[0]}`) : message);
  }

  /** Answers what the other program has answered. */
  async call(call: Call): Promise<unknown[]> {
    const serial = this.send(call);
    const answer = await new Promise<BusMessage | Error>((resolve) => {
      this.#waiting.set(serial, resolve);
      setTimeout(() => resolve(new Error(`${call.destination} doesn't answer`)), ANSWER_LIMIT).unref();
    });
    this.#waiting.delete(serial);
    if (answer instanceof Error) throw answer;
    return answer.body;
  }

  /** Answers the message's number. */
  send(call: Call): number {
    this.#serial += 1;
    this.#socket.write(packMessage({ kind: KIND.call, ...call }, this.#serial));
    return this.#serial;
  }

  /** From now on its signals come here. */
  async listen(face: string): Promise<void> {
    const rule = `type='signal',interface='${face}'`;
    await this.call({ ...BUS, member: "AddMatch", signature: "s", body: [rule] });
  }
}
