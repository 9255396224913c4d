/** The realtime endpoint: one WebSocket a signed-in page, which hears what concerns its user. */
import type { IncomingMessage } from "node:http";
import type { Duplex } from "node:stream";
import * as v from "valibot";
import { type WebSocket, WebSocketServer } from "ws";

const AUTH_TIMEOUT_MS = 10_000;
/** The client renews its token and comes back at once. */
const UNAUTHORIZED = 4401;

/** Who holds a valid token. An account has no user before its identity exists, and no device before enrolment. */
export interface Identity {
  sessionId: string;
  userId: string | null;
  deviceId: string | null;
}

export type ServerFrame = { t: string } & Record<string, unknown>;

const clientFrame = v.looseObject({ t: v.string() });
type ClientFrame = v.InferOutput<typeof clientFrame>;
type FrameHandler = (sender: Identity, frame: ClientFrame) => void;

export class Realtime {
  private readonly server = new WebSocketServer({ noServer: true, maxPayload: 1024 * 1024 });
  private readonly connected = new Map<WebSocket, Identity>();
  private readonly handlers = new Map<string, FrameHandler>();

  constructor(
    private readonly identify: (token: string) => Identity | null,
    /** Hears of everybody who connects or leaves. */
    private readonly seen: (identity: Identity) => void,
  ) {}

  accept(request: IncomingMessage, socket: Duplex, head: Buffer): void {
    this.server.handleUpgrade(request, socket, head, (client) => this.welcome(client));
  }

  /** Hands an area the client frames of one kind. */
  on(kind: string, handler: FrameHandler): void {
    this.handlers.set(kind, handler);
  }

  send(frame: ServerFrame, isMeant: (receiver: Identity) => boolean): void {
    const text = JSON.stringify(frame);
    for (const [client, identity] of this.connected) if (isMeant(identity)) client.send(text);
  }

  sendToUsers(userIds: readonly string[], frame: ServerFrame): void {
    this.send(frame, ({ userId }) => userId !== null && userIds.includes(userId));
  }

  isOnline(userId: string): boolean {
    return [...this.connected.values()].some((identity) => identity.userId === userId);
  }

  /** Ends connections whose token has stopped being valid. */
  disconnect(isMeant: (identity: Identity) => boolean): void {
    for (const [client, identity] of this.connected) {
      if (isMeant(identity)) client.close(UNAUTHORIZED, "unauthorized");
    }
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
      if (identity) this.seen(identity);
    });
    // The protocol's own errors (a frame that is too long, bad text) are followed by the close.
    client.on("error", () => {});
    client.on("message", (data, isBinary) => {
      const frame = isBinary ? null : parseFrame(String(data));
      if (!frame || client.readyState !== client.OPEN) return;
      const identity = this.connected.get(client);
      if (identity) {
        if (frame.t === "ping") client.send('{"t":"pong"}');
        else this.handlers.get(frame.t)?.(identity, frame);
        return;
      }
      clearTimeout(timeout);
      const accepted = frame.t === "auth" && typeof frame.token === "string" && this.identify(frame.token);
      if (!accepted) return client.close(UNAUTHORIZED, "unauthorized");
      this.connected.set(client, accepted);
      this.seen(accepted);
      client.send('{"t":"hello"}');
    });
  }
}

function parseFrame(text: string): ClientFrame | null {
  try {
    return v.parse(clientFrame, JSON.parse(text));
  } catch {
    return null;
  }
}
