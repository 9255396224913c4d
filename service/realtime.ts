/** The realtime endpoint: one WebSocket a signed-in page, which hears what concerns its user. */
import type { IncomingMessage } from "node:http";
import type { Duplex } from "node:stream";
import * as v from "valibot";
import { type WebSocket, WebSocketServer } from "ws";
import { ApiFailure } from "./failure";

const AUTH_TIMEOUT_MS = 10_000;
/** The client renews its token and comes back at once. */
const UNAUTHORIZED = 4401;
/** What may wait for a page that doesn't read. Past that its connection is cut: it comes back and asks for the rest. */
const UNREAD_LIMIT = 8 * 1024 * 1024;

/** Who is connected: always somebody's device. */
export interface Identity {
  sessionId: string;
  userId: string;
  deviceId: string;
}

export type ServerFrame = { t: string } & Record<string, unknown>;

const clientFrame = v.looseObject({ t: v.string() });
type ClientFrame = v.InferOutput<typeof clientFrame>;
type FrameHandler = (sender: Identity, frame: ClientFrame) => unknown;
type Listener = (identity: Identity) => unknown;

export class Realtime {
  private readonly server = new WebSocketServer({ noServer: true, maxPayload: 1024 * 1024 });
  private readonly connected = new Map<WebSocket, Identity>();
  private readonly handlers = new Map<string, FrameHandler>();
  private readonly onlineListeners: Listener[] = [];
  private readonly offlineListeners: Listener[] = [];

  constructor(
    private readonly identify: (token: string) => Identity | null,
    private readonly log: (line: string) => void,
    /** Holds back what is told of a change until the change is kept. */
    private readonly afterwards: (tell: () => void) => void = (tell) => tell(),
  ) {}

  accept(request: IncomingMessage, socket: Duplex, head: Buffer): void {
    this.server.handleUpgrade(request, socket, head, (client) => this.welcome(client));
  }

  /** Hands an area the client frames of one kind. */
  on(kind: string, handler: FrameHandler): void {
    this.handlers.set(kind, handler);
  }

  /** A page has been welcomed, and can be sent what it missed. Each connection counts, also a second one. */
  onOnline(listener: Listener): void {
    this.onlineListeners.push(listener);
  }

  /** A connection has ended. The user may still have others. */
  onOffline(listener: Listener): void {
    this.offlineListeners.push(listener);
  }

  send(frame: ServerFrame, isMeant: (receiver: Identity) => boolean): void {
    const text = JSON.stringify(frame);
    const meant = this.clientsOf(isMeant);
    this.afterwards(() => {
      for (const client of meant) deliver(client, text);
    });
  }

  sendToUsers(userIds: Iterable<string>, frame: ServerFrame): void {
    const meant = new Set(userIds);
    this.send(frame, ({ userId }) => meant.has(userId));
  }

  sendToDevice(deviceId: string, frame: ServerFrame): void {
    this.send(frame, (receiver) => receiver.deviceId === deviceId);
  }

  countDevices(): number {
    return new Set([...this.connected.values()].flatMap(({ deviceId }) => deviceId ?? [])).size;
  }

  /** Ends connections whose token has stopped being valid. */
  disconnect(isMeant: (identity: Identity) => boolean): void {
    const meant = this.clientsOf(isMeant);
    this.afterwards(() => {
      for (const client of meant) client.close(UNAUTHORIZED, "unauthorized");
    });
  }

  private clientsOf(isMeant: (identity: Identity) => boolean): WebSocket[] {
    return [...this.connected].flatMap(([client, identity]) => (isMeant(identity) ? client : []));
  }

  async stop(): Promise<void> {
    for (const client of this.server.clients) client.terminate();
    await new Promise((resolve) => this.server.close(resolve));
  }

  private welcome(client: WebSocket): void {
    const timeout = setTimeout(() => client.close(UNAUTHORIZED, "no auth frame"), AUTH_TIMEOUT_MS);
    client.on("close", () => {
      clearTimeout(timeout);
      const identity = this.connected.get(client);
      this.connected.delete(client);
      if (identity) this.tell(this.offlineListeners, identity);
    });
    // The protocol's own errors (a frame that is too long, bad text) are followed by the close.
    client.on("error", () => {});
    client.on("message", (data, isBinary) => {
      const frame = isBinary ? null : parseFrame(String(data));
      if (!frame || client.readyState !== client.OPEN) return;
      const identity = this.connected.get(client);
      if (identity) {
        if (frame.t === "ping") deliver(client, '{"t":"pong"}');
        else void this.run(frame.t, () => this.handlers.get(frame.t)?.(identity, frame));
        return;
      }
      clearTimeout(timeout);
      const accepted = frame.t === "auth" && typeof frame.token === "string" && this.identify(frame.token);
      if (!accepted) return client.close(UNAUTHORIZED, "unauthorized");
      this.connected.set(client, accepted);
      deliver(client, '{"t":"hello"}');
      this.tell(this.onlineListeners, accepted);
    });
  }

  private tell(listeners: readonly Listener[], identity: Identity): void {
    for (const listener of listeners) void this.run("A listener of the socket", () => listener(identity));
  }

  /** Nobody waits for what an area does with a frame, so its failure must end here. */
  private async run(name: string, work: () => unknown): Promise<void> {
    try {
      await work();
    } catch (error) {
      if (error instanceof ApiFailure) return;
      this.log(`${name} failed: ${error instanceof Error ? error.stack : error}`);
    }
  }
}

function deliver(client: WebSocket, text: string): void {
  if (client.bufferedAmount > UNREAD_LIMIT) client.terminate();
  else client.send(text);
}

function parseFrame(text: string): ClientFrame | null {
  try {
    return v.parse(clientFrame, JSON.parse(text));
  } catch {
    return null;
  }
}
