/** Keeps one page's connection in step with what it publishes and what it wants to receive. */
import { SessionDescription as Description } from "@livekit/protocol";
import { parse, type MediaDescription as Section, type SessionDescription } from "sdp-transform";
import { type ConnectionEvents, MediaConnection, type RemoteEnd } from "../media/connection";
import { Downlink } from "../media/downlink";
import { ForwardedTrack } from "../media/forwarded-track";
import { Uplink } from "../media/uplink";
import { payloadTypeOf, type SectionUse, sends, writeAnswer } from "./answer";
import type { Publication } from "./publication";

interface Media {
  connection: MediaConnection;
  uplink: Uplink;
  downlink: Downlink;
}

/** A publication that arrives, and who sends it. */
export interface Offered {
  publication: Publication;
  track: ForwardedTrack;
  owner: string;
}

/** A publication that the page receives, as the stream of that number. */
interface Received extends Offered {
  ssrc: number;
}

export interface Answered {
  answer: Description;
  /** Own publications that have begun to arrive, and those that have ended. */
  arrived: readonly Publication[];
  ended: readonly Publication[];
  /** What the offer had no room for. */
  left: readonly Offered[];
  /** Sections that became free, and can be used from the next offer on. */
  freed: number;
}

export class Negotiation {
  private media: Media | null = null;
  private readonly received = new Map<string, Received>();

  constructor(private readonly onFailure: ConnectionEvents["onFailure"]) {}

  async answer(
    offer: Description,
    own: readonly Publication[],
    wanted: readonly Offered[],
  ): Promise<Answered> {
    const remote = parse(offer.sdp);
    const media = await this.meet(remote);
    const { arrived, ended } = takeIn(media, remote.media, own);
    const freed = this.free(media, wanted);
    const left = this.fill(
      media,
      remote.media.filter(({ mid }) => !freed.includes(String(mid))),
      wanted,
    );
    const end = media.connection.description;
    const sdp = writeAnswer(remote, offer.id + 1, end, (section) => this.purposeOf(section, own));
    const received = [...this.received].map(([mid, { publication }]) => [mid, publication.info.sid]);
    const midToTrackId = Object.fromEntries(received);
    const answer = new Description({ type: "answer", sdp, id: offer.id, midToTrackId });
    return { answer, arrived, ended, left, freed: freed.length };
  }

  /** Gives the sections whose tracks have ended. Each must be seen empty once before it can carry another. */
  private free({ downlink }: Media, wanted: readonly Offered[]): string[] {
    const over = [...this.received].filter(
      ([, { track }]) => !wanted.some((offered) => offered.track === track),
    );
    for (const [mid, { ssrc }] of over) {
      this.received.delete(mid);
      downlink.remove(ssrc);
    }
    return over.map(([mid]) => mid);
  }

  /** Lets empty sections carry what the page doesn't receive yet. Gives what finds no place. */
  private fill({ downlink }: Media, sections: readonly Section[], wanted: readonly Offered[]): Offered[] {
    const left = wanted.filter(({ track }) => !this.receives(track));
    for (const section of sections) {
      const mid = String(section.mid);
      if (section.direction !== "recvonly" || this.received.has(mid)) continue;
      const isVideo = section.type === "video";
      const place = left.findIndex(({ publication }) => publication.isVideo === isVideo);
      const [offered] = place < 0 ? [] : left.splice(place, 1);
      if (!offered) continue;
      const ssrc = downlink.add(offered.track, payloadTypeOf(section));
      this.received.set(mid, { ...offered, ssrc });
    }
    return left;
  }

  private purposeOf(section: Section, own: readonly Publication[]): SectionUse {
    const mid = String(section.mid);
    if (sends(section)) {
      const publication = own.find(({ info }) => info.mid === mid);
      return { kind: "incoming", pauses: publication?.info.disableDtx === false && !publication.isVideo };
    }
    const received = this.received.get(mid);
    if (!received) return { kind: "empty" };
    const { publication, ssrc, owner } = received;
    const { stream, info } = publication;
    return { kind: "outgoing", ssrc, owner, stream, track: info.sid };
  }

  private receives(track: ForwardedTrack): boolean {
    return [...this.received.values()].some((offered) => offered.track === track);
  }

  /** Whether another offer would change anything for the page. */
  isBehind(wanted: readonly Offered[]): boolean {
    return this.received.size !== wanted.length || wanted.some(({ track }) => !this.receives(track));
  }

  /** Stops taking in what a section carries, whatever the page goes on sending there. */
  refuse({ info }: Publication): void {
    this.media?.uplink.remove(info.mid);
  }

  get packetsHeard(): number {
    return this.media?.connection.packetsHeard ?? 0;
  }

  async close(): Promise<void> {
    this.media?.downlink.clear();
    await this.media?.connection.close();
  }

  private async meet(remote: SessionDescription): Promise<Media> {
    const end = remoteEnd(remote);
    if (this.media) {
      await this.media.connection.meet(end);
      return this.media;
    }
    const connection = await MediaConnection.open(end, {
      onFailure: this.onFailure,
      onRtp: (packet) => this.media?.uplink.receive(packet),
      onRtcp: (packet) => {
        this.media?.uplink.receiveReport(packet);
        this.media?.downlink.receiveReport(packet);
      },
    });
    this.media = { connection, uplink: new Uplink(connection), downlink: new Downlink(connection) };
    return this.media;
  }
}

function remoteEnd(remote: SessionDescription): RemoteEnd {
  const [first] = remote.media;
  const fingerprint = first?.fingerprint ?? remote.fingerprint;
  if (!first?.iceUfrag || !first.icePwd || !fingerprint) throw new Error("The offer names no connection");
  return { user: String(first.iceUfrag), password: first.icePwd, fingerprint };
}

/** Ties the offer's sending sections to what was announced. */
function takeIn(
  { connection, uplink }: Media,
  sections: readonly Section[],
  own: readonly Publication[],
): Pick<Answered, "arrived" | "ended"> {
  const sending = new Map(
    sections
      .filter((section) => section.port > 0 && sends(section))
      .map((section) => [String(section.mid), section]),
  );
  for (const { ext = [] } of sections) for (const { value, uri } of ext) uplink.learnExtension(value, uri);
  const arrived = own.filter((publication) => {
    const section = publication.media
      ? undefined
      : [...sending.values()].find(({ msid }) => msid?.includes(publication.cid));
    if (!section) return false;
    publication.info.mid = String(section.mid);
    publication.media = new ForwardedTrack(connection, publication.isVideo);
    uplink.add(publication.info.mid, publication.media, section.simulcast?.list1?.split(";") ?? []);
    return true;
  });
  const ended = own.filter(({ media, info }) => media && !sending.has(info.mid));
  for (const { info } of ended) uplink.remove(info.mid);
  return { arrived, ended };
}
