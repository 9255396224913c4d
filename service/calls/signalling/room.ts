/** The people of one call, as far as their media go. */
import {
  ConnectionQuality,
  ConnectionQualityInfo,
  ConnectionQualityUpdate,
  type DisconnectReason,
  type ParticipantInfo,
  ParticipantUpdate,
  Room as RoomInfo,
  SpeakerInfo,
  SpeakersChanged,
} from "@livekit/protocol";
import type { Offered } from "./negotiation";
import type { Company, Participant } from "./participant";
import { newSid } from "./sid";
import { Silence } from "./silence";

const LOOK_EVERY_MS = 400;
/** Of the way from silence to the loudest: about 50 decibels below it. */
const SPEAKING_LEVEL = 0.6;
/** How long a page that has lost its socket may take to come back. */
const RETURN_MS = 15_000;
/** A page that is still there says something over its other connection meanwhile. */
const SILENCE_MS = 4000;

export class Room implements Company {
  readonly sid = newSid("RM_");
  readonly participants = new Map<string, Participant>();
  /** As the others were told of them at last, by their identities. */
  private readonly gone = new Map<string, ParticipantInfo>();
  private readonly createdAt = Date.now();
  private readonly speaking = new Set<Participant>();
  private readonly silences = new Map<Participant, Silence>();
  /** As everybody was told. Who comes back still shows how it was before they went. */
  private readonly qualities = new Map<Participant, ConnectionQuality>();
  /** Since their socket was lost. */
  private readonly absences = new Map<Participant, Silence>();
  private readonly timer = setInterval(() => this.look(), LOOK_EVERY_MS);
  private knownSharers = "";

  constructor(
    private readonly name: string,
    private readonly events: { onScreens(): void; onEmpty(): void },
  ) {}

  describe(): RoomInfo {
    return new RoomInfo({
      sid: this.sid,
      name: this.name,
      numParticipants: this.participants.size,
      creationTime: BigInt(Math.floor(this.createdAt / 1000)),
    });
  }

  add(participant: Participant): void {
    const { identity } = participant.guest;
    this.participants.set(identity, participant);
    this.gone.delete(identity);
    this.tell(participant);
  }

  /** Tells a page whose socket was away how everybody is, and who has left meanwhile. */
  tellEverything(participant: Participant): void {
    const here = [...this.participants.values()].map((other) => other.describe(true));
    const value = new ParticipantUpdate({ participants: [...this.gone.values(), ...here] });
    participant.send({ case: "update", value });
    // The next look then tells who has fallen silent.
    for (const other of this.participants.values()) this.speaking.add(other);
  }

  hears(identity: string): boolean {
    const participant = this.participants.get(identity);
    return participant !== undefined && this.qualities.get(participant) !== ConnectionQuality.LOST;
  }

  /** The identities of those who share a screen. */
  get sharers(): string[] {
    return [...this.participants.values()]
      .filter(({ publications }) =>
        [...publications.values()].some(({ isScreen, media }) => isScreen && media),
      )
      .map(({ guest }) => guest.identity);
  }

  offeredTo(participant: Participant): readonly Offered[] {
    return this.others(participant).flatMap((other) =>
      [...other.publications.values()].flatMap((publication) => {
        const track = publication.media;
        return track ? [{ publication, track, owner: other.sid }] : [];
      }),
    );
  }

  tell(participant: Participant): void {
    const isHere = this.has(participant);
    const value = new ParticipantUpdate({ participants: [participant.describe(isHere)] });
    for (const other of this.participants.values()) other.send({ case: "update", value });
  }

  tellTracks(participant: Participant): void {
    this.tell(participant);
    for (const other of this.others(participant)) other.catchUp();
    const sharers = this.sharers.join();
    if (sharers === this.knownSharers) return;
    this.knownSharers = sharers;
    this.events.onScreens();
  }

  /** Settles when nothing is left of the participant's connection. */
  leave(participant: Participant, reason?: DisconnectReason): Promise<void> {
    if (this.has(participant)) {
      const { identity } = participant.guest;
      this.participants.delete(identity);
      this.gone.set(identity, participant.describe(false));
      this.speaking.delete(participant);
      this.silences.delete(participant);
      this.qualities.delete(participant);
      this.absences.delete(participant);
      this.tellTracks(participant);
      if (this.participants.size === 0) {
        clearInterval(this.timer);
        this.events.onEmpty();
      }
    }
    return participant.close(reason);
  }

  private has(participant: Participant): boolean {
    return this.participants.get(participant.guest.identity) === participant;
  }

  private others(participant: Participant): Participant[] {
    return [...this.participants.values()].filter((other) => other !== participant);
  }

  private look(): void {
    this.tellSpeakers();
    for (const participant of this.participants.values()) {
      participant.repeatMutes();
      this.lookFor(participant);
    }
    this.tellConnections();
  }

  private lookFor(participant: Participant): void {
    const { lostAt, packetsHeard } = participant;
    if (lostAt === null) return void this.absences.delete(participant);
    const isSilent = silenceIn(this.absences, participant).measure(packetsHeard) > SILENCE_MS;
    if (isSilent || Date.now() - lostAt > RETURN_MS) void this.leave(participant);
  }

  /** The others see why somebody's picture stands still. */
  private tellConnections(): void {
    const updates: ConnectionQualityInfo[] = [];
    for (const participant of this.participants.values()) {
      const quality = this.qualityOf(participant);
      if (quality === this.qualities.get(participant)) continue;
      this.qualities.set(participant, quality);
      updates.push(new ConnectionQualityInfo({ participantSid: participant.sid, quality }));
    }
    if (updates.length === 0) return;
    const value = new ConnectionQualityUpdate({ updates });
    for (const participant of this.participants.values())
      participant.send({ case: "connectionQuality", value });
  }

  private qualityOf(participant: Participant): ConnectionQuality {
    const isUnheard = silenceIn(this.silences, participant).measure(participant.packetsHeard) > SILENCE_MS;
    return isUnheard ? ConnectionQuality.LOST : ConnectionQuality.EXCELLENT;
  }

  private tellSpeakers(): void {
    const speakers = [...this.participants.values()].flatMap((participant) => {
      const levels = [...participant.publications.values()].map(({ info, media }) => {
        const level = media?.takeLevel() ?? 0;
        return info.muted ? 0 : level;
      });
      const level = Math.max(0, ...levels);
      const active = level > SPEAKING_LEVEL;
      const wasActive = this.speaking.delete(participant);
      if (active) this.speaking.add(participant);
      if (!active && !wasActive) return [];
      return [new SpeakerInfo({ sid: participant.sid, level: active ? level : 0, active })];
    });
    if (speakers.length === 0) return;
    const value = new SpeakersChanged({ speakers });
    for (const participant of this.participants.values())
      participant.send({ case: "speakersChanged", value });
  }
}

function silenceIn(silences: Map<Participant, Silence>, participant: Participant): Silence {
  const silence = silences.get(participant) ?? new Silence();
  silences.set(participant, silence);
  return silence;
}
