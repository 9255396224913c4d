/**
 * A microphone, a camera or a screen on its way from one page to the others. The pages encrypt what the packets carry, so
 * only their headers are touched. A camera comes in several sizes; the best one that arrives goes to everybody, in one
 * unbroken stream.
 */
import { randomInt } from "node:crypto";
import {
  GenericNack,
  PictureLossIndication,
  RtcpPayloadSpecificFeedback,
  RtcpSenderInfo,
  RtcpSrPacket,
  RtcpTransportLayerFeedback,
  type RtpPacket,
  Vp8RtpPayload,
} from "werift";
import type { MediaConnection } from "./connection";

/** A size that stays away for that long is replaced by a smaller one. */
const SILENCE_MS = 1000;
/** Whoever has a wrong key asks without end, and each answer costs the sender a whole picture. */
const KEY_FRAME_EVERY_MS = 500;
/** Video and its clock go by 90 ticks a millisecond. */
const TICKS_PER_MS = 90;

/** One stream as it comes in: a microphone, or one size of a picture. */
export interface Layer {
  ssrc: number;
  /** The larger, the better. */
  rank: number;
  lastAt: number;
}

type Wire = Pick<MediaConnection, "sendRtp" | "sendRtcp">;

/** What one page receives of it, by the numbers of that page's connection. */
interface Stream {
  /** Drawn anew each time: browsers show nothing of a stream that ended once and comes again. */
  ssrc: number;
  payloadType: number;
}

export class ForwardedTrack {
  /** What is sent of it reaches nobody while this is set. */
  isSilenced = false;
  private readonly receivers = new Map<Wire, Stream>();
  private layer: Layer | null = null;
  private sequenceShift = 0;
  private timeShift = 0;
  private last = { sequence: 0, time: 0, at: 0 };
  private askedAt = 0;
  private loudest = 0;

  constructor(
    private readonly sender: Wire,
    readonly isVideo: boolean,
  ) {}

  /** Gives the number of the stream that begins. */
  sendTo(receiver: Wire, payloadType: number): number {
    const ssrc = randomInt(1, 2 ** 31);
    this.receivers.set(receiver, { ssrc, payloadType });
    this.askKeyFrame();
    return ssrc;
  }

  stopSendingTo(receiver: Wire): void {
    this.receivers.delete(receiver);
  }

  forward(layer: Layer, { header, payload }: RtpPacket): void {
    const now = Date.now();
    layer.lastAt = now;
    if (this.isSilenced || payload.length === 0) return;
    if (layer !== this.layer && !this.changeTo(layer, header, payload, now)) return;
    const sequence = (header.sequenceNumber + this.sequenceShift) & 0xffff;
    const time = (header.timestamp + this.timeShift) >>> 0;
    const isNewer = ((sequence - this.last.sequence) & 0xffff) < 0x8000;
    if (isNewer) this.last = { sequence, time, at: now };
    header.sequenceNumber = sequence;
    header.timestamp = time;
    // The library has cut the padding off, and the numbers of the extensions hold for the sender alone.
    header.padding = false;
    header.extension = false;
    header.extensions = [];
    const body = this.isVideo ? withoutPictureNumbers(payload) : payload;
    for (const [receiver, { ssrc, payloadType }] of this.receivers) {
      header.ssrc = ssrc;
      header.payloadType = payloadType;
      receiver.sendRtp(body, header);
    }
  }

  /** To a better size, or away from one that has stopped; both only at a picture that stands for itself. */
  private changeTo(layer: Layer, header: RtpPacket["header"], payload: Buffer, now: number): boolean {
    const current = this.layer;
    if (current && layer.rank < current.rank && now - current.lastAt < SILENCE_MS) return false;
    if (this.isVideo && !Vp8RtpPayload.deSerialize(payload).isKeyframe) {
      this.askKeyFrame(layer);
      return false;
    }
    if (current) {
      const pause = Math.max(1, now - this.last.at) * TICKS_PER_MS;
      this.sequenceShift = (this.last.sequence + 1 - header.sequenceNumber) & 0xffff;
      this.timeShift = (this.last.time + pause - header.timestamp) | 0;
    }
    this.layer = layer;
    return true;
  }

  askKeyFrame(layer = this.layer): void {
    const now = Date.now();
    if (!this.isVideo || !layer || now - this.askedAt < KEY_FRAME_EVERY_MS) return;
    this.askedAt = now;
    const feedback = new PictureLossIndication({ senderSsrc: 1, mediaSsrc: layer.ssrc });
    this.sender.sendRtcp(new RtcpPayloadSpecificFeedback({ feedback }));
  }

  /** The sender sends again what a receiver has missed. */
  askAgain(missed: readonly number[]): void {
    if (!this.layer) return;
    const lost = missed.map((sequence) => (sequence - this.sequenceShift) & 0xffff);
    const feedback = new GenericNack({ senderSsrc: 1, mediaSourceSsrc: this.layer.ssrc, lost });
    this.sender.sendRtcp(new RtcpTransportLayerFeedback({ feedback }));
  }

  /** By the sender's clock the receivers keep sound and picture together. */
  passClock(report: RtcpSrPacket): void {
    if (report.ssrc !== this.layer?.ssrc) return;
    const rtpTimestamp = (report.senderInfo.rtpTimestamp + this.timeShift) >>> 0;
    const senderInfo = new RtcpSenderInfo({ ...report.senderInfo, rtpTimestamp });
    for (const [receiver, { ssrc }] of this.receivers) {
      receiver.sendRtcp(new RtcpSrPacket({ ssrc, senderInfo, reports: [] }));
    }
  }

  noteLevel(level: number): void {
    if (!this.isSilenced) this.loudest = Math.max(this.loudest, level);
  }

  /** The loudest moment since the last question, from 0 to 1. */
  takeLevel(): number {
    const level = this.loudest;
    this.loudest = 0;
    return level;
  }
}

/** Each size numbers its pictures on its own: after a change the old numbers would freeze the receivers' picture. */
function withoutPictureNumbers(payload: Buffer): Buffer {
  const [first = 0] = payload;
  return Buffer.concat([Buffer.of(first & 0x7f), Vp8RtpPayload.deSerialize(payload).payload]);
}
