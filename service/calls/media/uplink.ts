/** Sorts what one page sends: each packet goes to the track and the size that it belongs to. */
import { type RtcpPacket, RtcpSrPacket, type RtpPacket } from "werift";
import { Arrivals } from "./arrivals";
import type { MediaConnection } from "./connection";
import { type Layer, newLayer, noteClock } from "./forwarded-stream";
import type { ForwardedTrack } from "./forwarded-track";

/** Only the first packets of a stream say where it belongs, and they say it by the first two. */
export const EXTENSIONS = {
  section: "urn:ietf:params:rtp-hdrext:sdes:mid",
  size: "urn:ietf:params:rtp-hdrext:sdes:rtp-stream-id",
  level: "urn:ietf:params:rtp-hdrext:ssrc-audio-level",
  number: "http://www.ietf.org/id/draft-holmer-rmcat-transport-wide-cc-extensions-01",
};

interface Section {
  track: ForwardedTrack;
  /** The names of its sizes, the smallest first. */
  sizes: readonly string[];
}

export class Uplink {
  private readonly sections = new Map<string, Section>();
  private readonly streams = new Map<number, { track: ForwardedTrack; layer: Layer }>();
  private readonly extensions = new Map<number, string>();
  private readonly arrivals: Arrivals;

  constructor(sender: MediaConnection) {
    this.arrivals = new Arrivals(sender);
  }

  learnExtension(id: number, uri: string): void {
    this.extensions.set(id, uri);
  }

  add(section: string, track: ForwardedTrack, sizes: readonly string[]): void {
    this.sections.set(section, { track, sizes });
  }

  remove(section: string): void {
    const removed = this.sections.get(section)?.track;
    this.sections.delete(section);
    for (const [ssrc, { track }] of this.streams) if (track === removed) this.streams.delete(ssrc);
  }

  receive(packet: RtpPacket): void {
    const said = new Map(
      packet.header.extensions.map(({ id, payload }) => [this.extensions.get(id), payload]),
    );
    const number = said.get(EXTENSIONS.number);
    if (number?.length === 2) this.arrivals.note(number.readUInt16BE(), packet.header.ssrc);
    const stream = this.streams.get(packet.header.ssrc) ?? this.meet(packet.header.ssrc, said);
    if (!stream) return;
    const [level] = said.get(EXTENSIONS.level) ?? [];
    // Told in decibels below the loudest, in seven bits.
    if (level !== undefined) stream.track.noteLevel(1 - (level & 0x7f) / 127);
    stream.track.forward(stream.layer, packet);
  }

  private meet(ssrc: number, said: ReadonlyMap<string | undefined, Buffer>) {
    const section = this.sections.get(String(said.get(EXTENSIONS.section)));
    if (!section) return null;
    const rank = section.sizes.indexOf(String(said.get(EXTENSIONS.size)));
    const stream = { track: section.track, layer: newLayer(ssrc, rank) };
    this.streams.set(ssrc, stream);
    return stream;
  }

  /** The sender's own reports; those of a receiver concern what it is sent. */
  receiveReport(packet: RtcpPacket): void {
    const stream = packet instanceof RtcpSrPacket && this.streams.get(packet.ssrc);
    if (!stream) return;
    noteClock(stream.layer, packet.senderInfo);
    stream.track.passClock(packet);
  }
}
