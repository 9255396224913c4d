/**
 * The account's one socket to the service. It signs in, notices when the line is dead, comes back with growing pauses,
 * and hands on the service's frames strictly one after another.
 */
import type { Connection } from "../../state/app-state";
import { type ClientFrame, decodeFrame, type ServerFrame } from "./server-frames";

const HEARTBEAT_MS = 25_000;
/** A line without any frame for this long is dead, whatever the system says. */
const SILENCE_MS = 70_000;
const FIRST_PAUSE_MS = 1000;
const LONGEST_PAUSE_MS = 30_000;
const MOST_DOUBLINGS = 10;
/** The service closes with these when the token is no longer good. */
const UNAUTHORIZED: readonly number[] = [4401, 4001];
const REPLACED = 4000;

type Socket = Pick<WebSocket, "send" | "close" | "readyState" | "addEventListener">;

export interface RealtimeSocketOptions {
  /** Asked anew at each connection. */
  url(): string;
  token(): string | null;
  onFrame(frame: ServerFrame): Promise<void> | void;
  onState(state: Connection): void;
  /** Gets a new token; false when that was refused. */
  onUnauthorized(): Promise<boolean>;
  createSocket?(url: string): Socket;
}

export class RealtimeSocket {
  private socket: Socket | null = null;
  private stopped = true;
  private attempt = 0;
  /** A new token was tried and hasn't been welcomed yet: one more refusal must not lead to a tight loop. */
  private triesNewToken = false;
  private retryTimer: ReturnType<typeof setTimeout> | undefined;
  private heartbeat: ReturnType<typeof setInterval> | undefined;
  private lastFrameAt = 0;
  private frames: Promise<void> = Promise.resolve();
  private state: Connection = "offline";

  constructor(private readonly options: RealtimeSocketOptions) {}

  start(): void {
    if (!this.stopped) return;
    this.stopped = false;
    this.attempt = 0;
    window.addEventListener("online", this.reconnectNow);
    window.addEventListener("offline", this.wentOffline);
    this.connect();
  }

  stop(): void {
    this.stopped = true;
    clearTimeout(this.retryTimer);
    window.removeEventListener("online", this.reconnectNow);
    window.removeEventListener("offline", this.wentOffline);
    this.drop(1000, "bye");
    this.report("offline");
  }

  /** Answers whether the frame was sent. */
  send(frame: ClientFrame): boolean {
    if (this.state !== "online" || this.socket?.readyState !== WebSocket.OPEN) return false;
    this.socket.send(JSON.stringify(frame));
    return true;
  }

  readonly reconnectNow = (): void => {
    if (this.stopped) return;
    this.attempt = 0;
    this.drop(REPLACED, "reconnecting");
    this.connect();
  };

  /** Ends when every frame received so far has been handled. */
  idle(): Promise<void> {
    return this.frames;
  }

  private connect(): void {
    clearTimeout(this.retryTimer);
    if (this.stopped) return;
    if (!this.options.token()) {
      void this.renewToken();
      return;
    }
    this.report(this.attempt === 0 ? "connecting" : "reconnecting");
    const { createSocket = (url) => new WebSocket(url) } = this.options;
    let socket: Socket;
    try {
      socket = createSocket(this.options.url());
    } catch {
      this.retry();
      return;
    }
    this.socket = socket;
    // A line can also die before the service has welcomed this page, and nobody tells of it.
    this.lastFrameAt = Date.now();
    this.heartbeat = setInterval(() => this.beat(), HEARTBEAT_MS);
    const whileCurrent =
      <Event>(listen: (event: Event) => void) =>
      (event: Event) => {
        if (this.socket === socket) listen(event);
      };
    socket.addEventListener(
      "open",
      whileCurrent(() => this.signIn(socket)),
    );
    socket.addEventListener(
      "message",
      whileCurrent(({ data }: MessageEvent) => this.receive(data)),
    );
    socket.addEventListener(
      "close",
      whileCurrent(({ code }: CloseEvent) => this.closed(code)),
    );
  }

  private signIn(socket: Socket): void {
    const frame: ClientFrame = { t: "auth", token: this.options.token() ?? "" };
    socket.send(JSON.stringify(frame));
  }

  private receive(data: unknown): void {
    this.lastFrameAt = Date.now();
    const frame = decodeFrame(data);
    if (frame?.t === "hello") this.welcomed();
    if (!frame || frame.t === "pong") return;
    // One frame that can't be handled must not hold up those behind it.
    this.frames = this.frames
      .then(() => this.options.onFrame(frame))
      .catch((error) => {
        console.error(`A frame "${frame.t}" couldn't be handled`, error);
      });
  }

  private welcomed(): void {
    this.attempt = 0;
    this.triesNewToken = false;
    this.report("online");
  }

  private beat(): void {
    if (Date.now() - this.lastFrameAt <= SILENCE_MS) {
      this.send({ t: "ping" });
      return;
    }
    this.drop(REPLACED, "stale");
    this.retry();
  }

  private closed(code: number): void {
    this.forget();
    if (this.stopped) return;
    if (UNAUTHORIZED.includes(code)) void this.renewToken();
    else this.retry();
  }

  private async renewToken(): Promise<void> {
    this.report("reconnecting");
    const renewed = await this.options.onUnauthorized().catch(() => false);
    // Somebody may have connected, or stopped, in the meantime.
    if (this.socket) return;
    this.retry(renewed && !this.triesNewToken);
    this.triesNewToken = renewed;
  }

  private retry(atOnce = false): void {
    if (this.stopped) return;
    clearTimeout(this.retryTimer);
    this.report(navigator.onLine === false ? "offline" : "reconnecting");
    const longest = Math.min(LONGEST_PAUSE_MS, FIRST_PAUSE_MS * 2 ** this.attempt);
    this.attempt = Math.min(MOST_DOUBLINGS, this.attempt + 1);
    // Spread at random, so that a service that comes back isn't met by everybody at once.
    this.retryTimer = setTimeout(() => this.connect(), atOnce ? 0 : Math.random() * longest);
  }

  private readonly wentOffline = (): void => this.report("offline");

  private drop(code: number, reason: string): void {
    const { socket } = this;
    this.forget();
    socket?.close(code, reason);
  }

  private forget(): void {
    this.socket = null;
    clearInterval(this.heartbeat);
  }

  private report(state: Connection): void {
    if (state === this.state) return;
    this.state = state;
    this.options.onState(state);
  }
}
