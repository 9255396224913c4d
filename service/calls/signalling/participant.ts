/** One page in a call's room: what it says over its socket, what it publishes, and what it gets. */
import {
  type AddTrackRequest,
  type DisconnectReason,
  LeaveRequest,
  LeaveRequest_Action,
  MediaSectionsRequirement,
  MuteTrackRequest,
  ParticipantInfo,
  ParticipantInfo_State,
  ParticipantPermission,
  Pong,
  RequestResponse,
  RequestResponse_Reason,
  type SessionDescription,
  SignalRequest,
  SignalResponse,
  TrackPublishedResponse,
  TrackSource,
  TrackUnpublishedResponse,
  type UpdateSubscription,
} from "@livekit/protocol";
import type { WebSocket } from "ws";
import type { Guest, MediaRights } from "./guest";
import { Negotiation, type Offered } from "./negotiation";
import { isPublishable, Publication } from "./publication";
import { newSid } from "./sid";

/** What a participant has to do with the others. */
export interface Company {
  /** Everything that the others publish. */
  offeredTo(participant: Participant): readonly Offered[];
  /** Tells everybody how the participant is now. */
  tell(participant: Participant): void;
  /** As `tell`, after something has begun or ended that the others receive. */
  tellTracks(participant: Participant): void;
  leave(participant: Participant): void;
}

type Message = SignalResponse["message"];

const MOST_ALIKE = 2;
/** The sound of a screen belongs to its picture. It isn't heard either. */
const SILENT_SOURCES = [TrackSource.CAMERA, TrackSource.SCREEN_SHARE, TrackSource.SCREEN_SHARE_AUDIO];

export class Participant {
  readonly sid = newSid("PA_");
  readonly publications = new Map<string, Publication>();
  /** When its socket was lost. The page may come back. */
  lostAt: number | null = null;
  private readonly joinedAt = Date.now();
  private rights: MediaRights;
  private readonly negotiation: Negotiation;
  /** Tracks of others that the page has asked for, or doesn't want. */
  private readonly choices = new Map<string, boolean>();
  private version = 0;
  private turn: Promise<void> = Promise.resolve();

  constructor(
    readonly guest: Guest,
    private readonly company: Company,
    private socket: WebSocket,
    private readonly takesAll: boolean,
    private readonly report: (error: unknown) => void,
  ) {
    this.rights = guest.rights;
    this.negotiation = new Negotiation(report);
    this.attach(socket);
  }

  describe(isHere: boolean): ParticipantInfo {
    const { identity, name, metadata } = this.guest;
    const { mayPublish, isMuted } = this.rights;
    const published = [...this.publications.values()].filter(({ media }) => media);
    return new ParticipantInfo({
      identity,
      name,
      metadata,
      sid: this.sid,
      state: isHere ? ParticipantInfo_State.ACTIVE : ParticipantInfo_State.DISCONNECTED,
      tracks: published.map(({ info }) => info),
      joinedAt: BigInt(Math.floor(this.joinedAt / 1000)),
      joinedAtMs: BigInt(this.joinedAt),
      version: ++this.version,
      isPublisher: published.length > 0,
      permission: new ParticipantPermission({
        canSubscribe: true,
        canPublish: mayPublish,
        canPublishData: mayPublish,
        // None stand for all.
        canPublishSources: isMuted ? SILENT_SOURCES : [],
      }),
    });
  }

  /** Serves the socket with which the page came, or came back. */
  attach(socket: WebSocket): void {
    this.socket = socket;
    this.lostAt = null;
    socket.on("message", (data) => {
      this.inTurn(() => this.handle(SignalRequest.fromBinary(data as Buffer).message));
    });
    socket.on("error", () => socket.terminate());
    socket.on("close", () => {
      if (this.socket === socket) this.lostAt = Date.now();
    });
  }

  send(message: Message): void {
    if (this.socket.readyState === this.socket.OPEN) {
      this.socket.send(new SignalResponse({ message }).toBinary());
    }
  }

  /**
   * One after the other: an answer must know what was announced before its offer. And whatever a page sends, it is reported
   * here if it can't be read.
   */
  private inTurn(work: () => void | Promise<void>): void {
    this.turn = this.turn.then(work).catch(this.report);
  }

  /** The first offer comes with the request to join. */
  takeOffer(offer: SessionDescription): void {
    this.inTurn(() => this.answer(offer));
  }

  private handle(message: SignalRequest["message"]): void | Promise<void> {
    switch (message.case) {
      case "offer":
        return this.answer(message.value);
      case "addTrack":
        return this.publish(message.value);
      case "mute":
        return this.mute(message.value);
      case "subscription":
        return this.choose(message.value);
      case "updateMetadata": {
        const reason = RequestResponse_Reason.NOT_ALLOWED;
        const { requestId } = message.value;
        return this.send({ case: "requestResponse", value: new RequestResponse({ requestId, reason }) });
      }
      case "pingReq": {
        const times = { lastPingTimestamp: message.value.timestamp, timestamp: BigInt(Date.now()) };
        return this.send({ case: "pongResp", value: new Pong(times) });
      }
      case "leave":
        this.company.leave(this);
    }
  }

  private async answer(offer: SessionDescription): Promise<void> {
    const own = [...this.publications.values()];
    const outcome = await this.negotiation.answer(offer, own, this.wanted());
    const { answer, arrived, ended, left, freed } = outcome;
    for (const { info } of ended) this.publications.delete(info.sid);
    for (const publication of arrived) this.applyMute(publication);
    this.send({ case: "answer", value: answer });
    const videos = left.filter(({ publication }) => publication.isVideo).length;
    if (freed > 0) this.askOffer();
    else if (left.length > 0) this.askOffer(left.length - videos, videos);
    if (arrived.length + ended.length > 0) this.company.tellTracks(this);
  }

  private wanted(): readonly Offered[] {
    return this.company
      .offeredTo(this)
      .filter(({ publication }) => this.choices.get(publication.info.sid) ?? this.takesAll);
  }

  /** Lets the page make another offer, with that many more sections to receive on. */
  private askOffer(numAudios = 0, numVideos = 0): void {
    const value = new MediaSectionsRequirement({ numAudios, numVideos });
    this.send({ case: "mediaSectionsRequirement", value });
  }

  catchUp(): void {
    if (this.negotiation.isBehind(this.wanted())) this.askOffer();
  }

  /** Whoever hears nothing of their request is told by their page that the device couldn't be started. */
  private publish(request: AddTrackRequest): void {
    if (!this.rights.mayPublish || !isPublishable(request) || !this.makeRoom(request.source)) return;
    const publication = new Publication(request);
    const { cid, info } = publication;
    this.publications.set(info.sid, publication);
    this.send({ case: "trackPublished", value: new TrackPublishedResponse({ cid, track: info }) });
  }

  /** The next camera may come before the last one has gone. */
  private makeRoom(source: TrackSource): boolean {
    const alike = [...this.publications.values()].filter(({ info }) => info.source === source);
    if (alike.length < MOST_ALIKE) return true;
    const given = alike.find(({ media }) => !media);
    return given !== undefined && this.publications.delete(given.info.sid);
  }

  private mute({ sid, muted }: MuteTrackRequest): void {
    const publication = this.publications.get(sid);
    if (!publication) return;
    publication.isMutedThere = muted;
    publication.info.muted = muted;
    if (!muted) this.applyMute(publication);
    this.company.tell(this);
  }

  private applyMute(publication: Publication): void {
    if (publication.isVideo || !publication.media) return;
    publication.media.isSilenced = this.rights.isMuted;
    if (this.rights.isMuted) this.turnOff(publication);
  }

  /** Holds also against a page that goes on sending. */
  private turnOff(publication: Publication): void {
    publication.info.muted = true;
    if (publication.media) publication.media.isSilenced = true;
    this.orderMute(publication);
  }

  private orderMute({ info: { sid } }: Publication): void {
    this.send({ case: "mute", value: new MuteTrackRequest({ sid, muted: true }) });
  }

  /** A page overlooks orders for what it is only just publishing, and would go on showing its microphone as on. */
  repeatMutes(): void {
    for (const publication of this.publications.values()) {
      if (publication.info.muted && !publication.isMutedThere) this.orderMute(publication);
    }
  }

  /** The person can turn it on again. */
  turnOffMicrophone(): void {
    for (const publication of this.publications.values()) {
      if (!publication.isVideo && !publication.info.muted) this.turnOff(publication);
    }
    this.company.tell(this);
  }

  setRights(rights: MediaRights): void {
    if (rights.mayPublish === this.rights.mayPublish && rights.isMuted === this.rights.isMuted) return;
    this.rights = rights;
    if (!rights.mayPublish) this.withdraw();
    for (const publication of this.publications.values()) this.applyMute(publication);
    this.company.tellTracks(this);
  }

  private withdraw(): void {
    for (const publication of this.publications.values()) {
      const { sid: trackSid } = publication.info;
      this.negotiation.refuse(publication);
      this.send({ case: "trackUnpublished", value: new TrackUnpublishedResponse({ trackSid }) });
    }
    this.publications.clear();
  }

  private choose({ trackSids, subscribe }: UpdateSubscription): void {
    for (const trackSid of trackSids) this.choices.set(trackSid, subscribe);
    this.catchUp();
  }

  get packetsHeard(): number {
    return this.negotiation.packetsHeard;
  }

  /** With a reason the page is told that it has to go. What it still asked for is finished first. */
  async close(reason?: DisconnectReason): Promise<void> {
    if (reason !== undefined) {
      const action = LeaveRequest_Action.DISCONNECT;
      this.send({ case: "leave", value: new LeaveRequest({ reason, action }) });
    }
    this.socket.close();
    await this.turn.then(() => this.negotiation.close()).catch(this.report);
  }
}
