/**
 * A microphone, a camera or a screen on its way from one page to the others. The pages encrypt what the packets carry, so
 * only their headers are touched. A camera comes in several sizes, and each page gets the best one that its line can carry.
 */
import {
  GenericNack,
  PictureLossIndication,
  RtcpPayloadSpecificFeedback,
  type RtcpReceiverInfo,
  type RtcpSrPacket,
  RtcpTransportLayerFeedback,
  type RtpPacket,
} from "werift";
import type { DownlinkCapacity } from "./downlink-capacity";
import { ForwardedStream, type Layer, type Wire } from "./forwarded-stream";
import { readPiece } from "./picture-piece";

/** A size that stays away for that long is replaced by a smaller one. */
const SILENCE_MS = 1000;
/** Whoever has a wrong key asks without end, and each answer costs the sender a whole picture. */
const KEY_FRAME_EVERY_MS = 500;
/** On a full line it would be late, and the next one asked for before it is there. */
const KEY_FRAME_ON_FULL_LINE_EVERY_MS = 3000;
/** All who receive a track miss what never arrived here, and ask for it. */
const ASK_AGAIN_EVERY_MS = 300;
const MOST_MISSING = 500;
const NOTHING = Buffer.alloc(0);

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
  sendTo(receiver: Wire, payloadType: number, capacity: DownlinkCapacity): number {
    const stream = new ForwardedStream(receiver, payloadType, capacity);
    this.streams.set(receiver, stream);
    return stream.ssrc;
  }

  stopSendingTo(receiver: Wire): void {
    this.streams.delete(receiver);
  }

  forward(layer: Layer, { header, payload }: RtpPacket): void {
    const now = Date.now();
    // What has no payload only tries the line, also in the place of a size that has stopped.
    if (payload.length > 0) layer.lastAt = now;
    if (!this.layers.includes(layer)) {
      this.layers = [...this.layers, layer].sort((one, other) => one.rank - other.rank);
    }
    if (this.isSilenced) return;
    const takers = [...this.streams.values()].filter((stream) => {
      return stream.layer === layer || this.layerFor(stream, now) === layer;
    });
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
      // A picture that comes in sizes gets smaller; of another some are left out, but for their numbers.
      const isLeftOut = piece !== null && this.layers.length === 1 && !stream.takes(piece);
      stream.send(header, isLeftOut ? NOTHING : (piece?.body ?? payload), now);
    }
  }

  /** The largest size that arrives and isn't too large for the page's line. */
  private layerFor({ capacity }: ForwardedStream, now: number): Layer | undefined {
    const arriving = this.arriving(now);
    const largest = (this.layers.at(-1)?.rank ?? 0) - capacity.stepsDown;
    return arriving.findLast(({ rank }) => rank <= largest) ?? arriving[0];
  }

  private arriving(now: number): readonly Layer[] {
    return this.layers.filter(({ lastAt }) => now - lastAt < SILENCE_MS);
  }

  /** Whether something comes of it, but not in that size: the browser holds back what its line can't take. */
  lacks(rank: number): boolean {
    const best = this.arriving(Date.now()).at(-1);
    return best !== undefined && best.rank < rank;
  }

  askKeyFrameFor(receiver: Wire): void {
    const { layer, capacity } = this.streams.get(receiver) ?? {};
    if (layer) this.askKeyFrame(layer, capacity?.stepsDown ? KEY_FRAME_ON_FULL_LINE_EVERY_MS : undefined);
  }

  private askKeyFrame(layer: Layer, every = KEY_FRAME_EVERY_MS): void {
    const now = Date.now();
    if (!this.isVideo || now - layer.askedAt < every) return;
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

  receiveReport(receiver: Wire, report: RtcpReceiverInfo, writtenAt: number): void {
    this.streams.get(receiver)?.receiveReport(report, writtenAt);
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
