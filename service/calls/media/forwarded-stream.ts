/** What one page receives of a track: one unbroken stream, made from the size that its line can carry. */
import { randomInt } from "node:crypto";
import { RtcpSenderInfo, RtcpSrPacket, RtpHeader } from "werift";
import type { MediaConnection } from "./connection";
import type { DownlinkCapacity } from "./downlink-capacity";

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
  /** When a whole picture was asked for. */
  askedAt: number;
  /** When the sender was asked for what never arrived, by its numbers. */
  missing: Map<number, number>;
}

export function newLayer(ssrc: number, rank: number): Layer {
  return { ssrc, rank, lastAt: 0, askedAt: 0, missing: new Map() };
}

export type Wire = Pick<MediaConnection, "sendRtp" | "sendRtcp">;

interface Sent {
  sequence: number;
  time: number;
  marker: boolean;
  body: Buffer;
  isLost: boolean;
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

  constructor(
    private readonly receiver: Wire,
    payloadType: number,
    readonly capacity: DownlinkCapacity,
  ) {
    this.header = new RtpHeader({ ssrc: this.ssrc, payloadType });
  }

  changeTo(layer: Layer, { sequenceNumber, timestamp }: RtpHeader, now: number): void {
    if (this.layer) {
      const pause = Math.max(1, now - this.last.at) * TICKS_PER_MS;
      this.sequenceShift = (this.last.sequence + 1 - sequenceNumber) & 0xffff;
      this.timeShift = (this.last.time + pause - timestamp) | 0;
    }
    this.layer = layer;
  }

  send({ sequenceNumber, timestamp, marker }: RtpHeader, body: Buffer, now: number): void {
    const sequence = (sequenceNumber + this.sequenceShift) & 0xffff;
    const time = (timestamp + this.timeShift) >>> 0;
    const isNewer = ((sequence - this.last.sequence) & 0xffff) < 0x8000;
    if (isNewer) this.last = { sequence, time, at: now };
    const packet = { sequence, time, marker, body, isLost: false };
    this.sent[sequence % REMEMBERED] = packet;
    this.write(packet);
  }

  private write({ sequence, time, marker, body }: Sent): void {
    this.header.sequenceNumber = sequence;
    this.header.timestamp = time;
    this.header.marker = marker;
    this.receiver.sendRtp(body, this.header);
  }

  /** Gives what it was never sent, by the sender's numbers. */
  sendAgain(missed: readonly number[]): number[] {
    const known = missed.flatMap((sequence) => {
      const packet = this.sent[sequence % REMEMBERED];
      return packet?.sequence === sequence ? [packet] : [];
    });
    for (const packet of known) {
      if (!packet.isLost) this.capacity.noteLost();
      packet.isLost = true;
      if (this.capacity.takesRepeat()) this.write(packet);
    }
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
