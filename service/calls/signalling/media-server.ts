/**
 * The media server of calls, in the protocol that `livekit-client` speaks. It takes pages in over a socket, tells them of
 * each other, and passes on their sound and pictures, which it can't read: they are encrypted from page to page.
 */
import type { IncomingMessage } from "node:http";
import type { Duplex } from "node:stream";
import { gunzipSync } from "node:zlib";
import {
  Codec,
  DisconnectReason,
  JoinRequest,
  JoinResponse,
  LeaveRequest,
  LeaveRequest_Action,
  ReconnectResponse,
  ServerInfo,
  ServerInfo_Edition,
  SignalResponse,
  WrappedJoinRequest,
  WrappedJoinRequest_Compression,
} from "@livekit/protocol";
import { type WebSocket, WebSocketServer } from "ws";
import type { Guest, MediaRights } from "./guest";
import { Participant } from "./participant";
import { Room } from "./room";

/** From this version of the protocol on, pages agree with the server on their data channels beforehand. */
const SERVER = new ServerInfo({ version: "1.9.0", protocol: 18, edition: ServerInfo_Edition.Standard });
const FORMATS = ["audio/opus", "video/VP8"].map((mime) => new Codec({ mime }));
const PING = { pingInterval: 5, pingTimeout: 15 };
const LONGEST_MESSAGE = 1024 * 1024;
/** More than any offer takes, and little enough that a small request can't fill the memory. */
const LONGEST_JOIN = { maxOutputLength: 1024 * 1024 };

export class MediaServer {
  private readonly rooms = new Map<string, Room>();
  private readonly sockets = new WebSocketServer({ noServer: true, maxPayload: LONGEST_MESSAGE });

  constructor(
    /** Who holds a token; null when it opens nothing, or nothing any more. */
    private readonly admit: (token: string) => Guest | null,
    /** Others share their screens in a room now. */
    private readonly onScreens: (room: string) => void,
    private readonly log: (line: string) => void,
  ) {}

  accept(request: IncomingMessage, socket: Duplex, head: Buffer): void {
    const { searchParams } = new URL(request.url ?? "/", "http://127.0.0.1");
    const guest = this.admit(searchParams.get("access_token") ?? "");
    const join = readJoin(searchParams.get("join_request") ?? "");
    const refusal = this.refusalFor(guest, join);
    if (!guest || !join || refusal) socket.end(`HTTP/1.1 ${refusal}\r\n\r\n`);
    else {
      this.sockets.handleUpgrade(request, socket, head, (page) => {
        if (join.reconnect) this.welcomeBack(page, guest, join);
        else this.welcome(page, guest, join);
      });
    }
  }

  private refusalFor(guest: Guest | null, join: JoinRequest | null): string | null {
    if (!guest) return "401 Unauthorized";
    return join ? null : "400 Bad Request";
  }

  private welcome(page: WebSocket, guest: Guest, join: JoinRequest): void {
    this.remove(guest.room, guest.identity, DisconnectReason.DUPLICATE_IDENTITY);
    const room = this.rooms.get(guest.room) ?? this.openRoom(guest.room);
    const takesAll = join.connectionSettings?.autoSubscribe ?? true;
    const report = (error: unknown) => this.report(guest, error);
    const participant = new Participant(guest, room, page, takesAll, report);
    const others = [...room.participants.values()];
    participant.send({
      case: "join",
      value: new JoinResponse({
        ...PING,
        room: room.describe(),
        participant: participant.describe(true),
        otherParticipants: others.map((other) => other.describe(true)),
        serverInfo: SERVER,
        serverVersion: SERVER.version,
        enabledPublishCodecs: FORMATS,
      }),
    });
    room.add(participant);
    if (join.publisherOffer) participant.takeOffer(join.publisherOffer);
  }

  /** After its socket was cut. Its media went on meanwhile. */
  private welcomeBack(page: WebSocket, guest: Guest, join: JoinRequest): void {
    const room = this.rooms.get(guest.room);
    const participant = room?.participants.get(guest.identity);
    if (!room || participant?.sid !== join.participantSid) {
      const reason = DisconnectReason.STATE_MISMATCH;
      const value = new LeaveRequest({ reason, action: LeaveRequest_Action.RECONNECT });
      page.send(new SignalResponse({ message: { case: "leave", value } }).toBinary());
      page.close();
      return;
    }
    participant.attach(page);
    participant.send({ case: "reconnect", value: new ReconnectResponse({ serverInfo: SERVER }) });
    room.tellEverything(participant);
  }

  private openRoom(name: string): Room {
    const room = new Room(name, {
      onScreens: () => this.onScreens(name),
      onEmpty: () => {
        if (this.rooms.get(name) === room) this.rooms.delete(name);
      },
    });
    this.rooms.set(name, room);
    return room;
  }

  /** Of a page that was stopped in the middle of everything, nothing is heard though its socket is still open. */
  hears(room: string, identity: string): boolean {
    return this.rooms.get(room)?.hears(identity) ?? false;
  }

  sharersIn(room: string): string[] {
    return this.rooms.get(room)?.sharers ?? [];
  }

  setRights(room: string, identity: string, rights: MediaRights): void {
    this.rooms.get(room)?.participants.get(identity)?.setRights(rights);
  }

  turnOffMicrophone(room: string, identity: string): void {
    this.rooms.get(room)?.participants.get(identity)?.turnOffMicrophone();
  }

  remove(name: string, identity: string, reason = DisconnectReason.PARTICIPANT_REMOVED): void {
    const room = this.rooms.get(name);
    const participant = room?.participants.get(identity);
    if (participant) void room?.leave(participant, reason);
  }

  closeRoom(name: string): void {
    for (const identity of [...(this.rooms.get(name)?.participants.keys() ?? [])])
      this.remove(name, identity);
  }

  async stop(): Promise<void> {
    const leaving = [...this.rooms.values()].flatMap((room) =>
      [...room.participants.values()].map((participant) =>
        room.leave(participant, DisconnectReason.SERVER_SHUTDOWN),
      ),
    );
    await Promise.all(leaving);
    // A page that doesn't answer any more must not keep the service from ending.
    for (const page of this.sockets.clients) page.terminate();
    this.sockets.close();
  }

  private report({ room, identity }: Guest, error: unknown): void {
    this.log(`The media of ${identity} in ${room} failed: ${error instanceof Error ? error.stack : error}`);
  }
}

function readJoin(parameter: string): JoinRequest | null {
  try {
    const { compression, joinRequest } = WrappedJoinRequest.fromBinary(Buffer.from(parameter, "base64url"));
    const isPacked = compression === WrappedJoinRequest_Compression.GZIP;
    return JoinRequest.fromBinary(isPacked ? gunzipSync(joinRequest, LONGEST_JOIN) : joinRequest);
  } catch {
    return null;
  }
}
