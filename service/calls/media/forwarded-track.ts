/**
 * A microphone, a camera or a screen on its way from one page to the others. The pages encrypt what the packets carry, so
 * only their headers are touched. A camera comes in several sizes, and the pages get the largest that arrives: calls stay on
 * this computer, where no line is slow.
 */
import {
  GenericNack,
  PictureLossIndication,
  RtcpPayloadSpecificFeedback,
  type RtcpSrPacket,
  RtcpTransportLayerFeedback,
  type RtpPacket,
} from "werift";
import { ForwardedStream, type Layer, type Wire } from "./forwarded-stream";
import { readPiece } from "./picture-piece";

/** A size that stays away for that long is replaced by a smaller one. */
const SILENCE_MS = 1000;
/** Whoever has a wrong key asks without end, and each answer costs the sender a whole picture. */
const KEY_FRAME_EVERY_MS = 500;
/** All who receive a track miss what never arrived here, and ask for it. */
const ASK_AGAIN_EVERY_MS = 300;
const MOST_MISSING = 500;

export class ForwardedTrack {
  /** What is sent of it reaches nobody while this is set. */
  isSilenced = false;
  private readonly streams = new Map<Wire, ForwardedStream>();
  /** The smallest first. */
  private layers: readonly Layer[] = [];
  private loudest = 0;

  constructor(
    private readonly sender: Wire,
    readonly isVideo: boolean,
  ) {}

  /** Gives the number of the stream that begins. */
  sendTo(receiver: Wire, payloadType: number): number {
    const stream = new ForwardedStream(receiver, payloadType);
    this.streams.set(receiver, stream);
    return stream.ssrc;
  }

  stopSendingTo(receiver: Wire): void {
    this.streams.delete(receiver);
  }

  forward(layer: Layer, { header, payload }: RtpPacket): void {
    const now = Date.now();
    // What has no payload only tries what the line carries, also in the place of a size that has stopped.
    if (payload.length > 0) layer.lastAt = now;
    if (!this.layers.includes(layer)) {
      this.layers = [...this.layers, layer].sort((one, other) => one.rank - other.rank);
    }
    if (this.isSilenced) return;
    const isLargest = layer === this.layers.findLast(({ lastAt }) => now - lastAt < SILENCE_MS);
    const takers = [...this.streams.values()].filter((stream) => isLargest || stream.layer === layer);
    if (takers.length === 0) return;
    // Passed on also without a payload: the receivers would ask for its number.
    const piece = this.isVideo && payload.length > 0 ? readPiece(payload) : null;
    for (const stream of takers) {
      if (stream.layer !== layer) {
        // Until a picture comes that stands for itself, the other size goes on.
        if (this.isVideo && !piece?.isWhole) {
          this.askKeyFrame(layer);
          continue;
        }
        stream.changeTo(layer, header, now);
      }
      stream.send(header, piece?.body ?? payload, now);
    }
  }

  askKeyFrameFor(receiver: Wire): void {
    const layer = this.streams.get(receiver)?.layer;
    if (layer) this.askKeyFrame(layer);
  }

  private askKeyFrame(layer: Layer): void {
    const now = Date.now();
    if (!this.isVideo || now - layer.askedAt < KEY_FRAME_EVERY_MS) return;
    layer.askedAt = now;
    const feedback = new PictureLossIndication({ senderSsrc: 1, mediaSsrc: layer.ssrc });
    this.sender.sendRtcp(new RtcpPayloadSpecificFeedback({ feedback }));
  }

  /** Only for what never arrived here the sender is asked, and once for all who miss it. */
  sendAgain(receiver: Wire, missed: readonly number[]): void {
    const now = Date.now();
    const stream = this.streams.get(receiver);
    const layer = stream?.layer;
    if (!layer) return;
    if (layer.missing.size > MOST_MISSING) layer.missing.clear();
    const lost = stream.sendAgain(missed).filter((sequence) => {
      return now - (layer.missing.get(sequence) ?? 0) >= ASK_AGAIN_EVERY_MS;
    });
    if (lost.length === 0) return;
    for (const sequence of lost) layer.missing.set(sequence, now);
    const feedback = new GenericNack({ senderSsrc: 1, mediaSourceSsrc: layer.ssrc, lost });
    this.sender.sendRtcp(new RtcpTransportLayerFeedback({ feedback }));
  }

  passClock(report: RtcpSrPacket): void {
    for (const stream of this.streams.values()) stream.passClock(report);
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
