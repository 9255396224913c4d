/** What one page receives of a track: one unbroken stream, made from whichever size is the largest. */
import { randomInt } from "node:crypto";
import { RtcpSenderInfo, RtcpSrPacket, RtpHeader } from "werift";
import type { MediaConnection } from "./connection";

/** Some seconds of a camera, half a second of the sharpest screen. */
const REMEMBERED = 512;
/** Video and its clock go by 90 ticks a millisecond. */
const TICKS_PER_MS = 90;

/** One stream as it comes in: a microphone, or one size of a picture. */
export interface Layer {
  ssrc: number;
  /** The larger, the better. */
  rank: number;
  lastAt: number;
  /** The same moment by the stream's own clock and by its sender's, which is the same for all sizes. */
  clock: { time: number; milliseconds: number } | null;
  /** When a whole picture was asked for. */
  askedAt: number;
  /** When the sender was asked for what never arrived, by its numbers. */
  missing: Map<number, number>;
}

export function newLayer(ssrc: number, rank: number): Layer {
  return { ssrc, rank, lastAt: 0, clock: null, askedAt: 0, missing: new Map() };
}

export function noteClock(layer: Layer, { ntpTimestamp, rtpTimestamp }: RtcpSenderInfo): void {
  // Seconds with 32 binary places.
  layer.clock = { time: rtpTimestamp, milliseconds: Number((ntpTimestamp * 1000n) >> 32n) };
}

export type Wire = Pick<MediaConnection, "sendRtp" | "sendRtcp">;

interface Sent {
  sequence: number;
  time: number;
  marker: boolean;
  body: Buffer;
}

export class ForwardedStream {
  /** Drawn anew each time: browsers show nothing of a stream that ended once and comes again. */
  readonly ssrc = randomInt(1, 2 ** 31);
  layer: Layer | null = null;
  private readonly header: RtpHeader;
  private readonly sent: Sent[] = [];
  private sequenceShift = 0;
  private timeShift = 0;
  private last = { sequence: 0, time: 0, at: 0 };
  private earliest: number | null = null;

  constructor(
    private readonly receiver: Wire,
    payloadType: number,
  ) {
    this.header = new RtpHeader({ ssrc: this.ssrc, payloadType });
  }

  changeTo(layer: Layer, { sequenceNumber, timestamp }: RtpHeader, now: number): void {
    if (this.layer) {
      this.sequenceShift = (this.last.sequence + 1 - sequenceNumber) & 0xffff;
      this.timeShift = this.shiftBetween(this.layer, layer) ?? this.shiftByArrival(timestamp, now);
      this.earliest = (this.last.time + 1) >>> 0;
    }
    this.layer = layer;
  }

  /** Whatever this is wrong by, the receivers' pictures lag behind the sound. */
  private shiftBetween({ clock: before }: Layer, { clock: after }: Layer): number | null {
    if (!before || !after) return null;
    const passed = Math.round((after.milliseconds - before.milliseconds) * TICKS_PER_MS);
    return (this.timeShift + before.time + passed - after.time) | 0;
  }

  private shiftByArrival(timestamp: number, now: number): number {
    return (this.last.time + Math.max(1, now - this.last.at) * TICKS_PER_MS - timestamp) | 0;
  }

  send({ sequenceNumber, timestamp, marker }: RtpHeader, body: Buffer, now: number): void {
    const sequence = (sequenceNumber + this.sequenceShift) & 0xffff;
    const time = this.timeOf(timestamp);
    const isNewer = ((sequence - this.last.sequence) & 0xffff) < 0x8000;
    if (isNewer) this.last = { sequence, time, at: now };
    const packet = { sequence, time, marker, body };
    this.sent[sequence % REMEMBERED] = packet;
    this.write(packet);
  }

  /** The new size may begin with a picture that has gone out in the old one. */
  private timeOf(timestamp: number): number {
    const time = (timestamp + this.timeShift) >>> 0;
    if (this.earliest !== null && ((time - this.earliest) | 0) < 0) return this.earliest;
    this.earliest = null;
    return time;
  }

  private write({ sequence, time, marker, body }: Sent): void {
    this.header.sequenceNumber = sequence;
    this.header.timestamp = time;
    this.header.marker = marker;
    this.receiver.sendRtp(body, this.header);
  }

  /** Undefined for what never came here, or too long ago. */
  private remembered(sequence: number): Sent | undefined {
    const packet = this.sent[sequence % REMEMBERED];
    return packet?.sequence === sequence ? packet : undefined;
  }

  /** Gives what it was never sent, by the sender's numbers. */
  sendAgain(missed: readonly number[]): number[] {
    const known = missed.flatMap((sequence) => this.remembered(sequence) ?? []);
    for (const packet of known) this.write(packet);
    return missed
      .filter((sequence) => !known.some((packet) => packet.sequence === sequence))
      .map((sequence) => (sequence - this.sequenceShift) & 0xffff);
  }

  /** By the sender's clock the receivers keep sound and picture together. */
  passClock({ ssrc, senderInfo }: RtcpSrPacket): void {
    if (ssrc !== this.layer?.ssrc) return;
    const rtpTimestamp = (senderInfo.rtpTimestamp + this.timeShift) >>> 0;
    const own = new RtcpSenderInfo({ ...senderInfo, rtpTimestamp });
    this.receiver.sendRtcp(new RtcpSrPacket({ ssrc: this.ssrc, senderInfo: own, reports: [] }));
  }
}
