/** What one page is sent, and what it says about it. */
import {
  GenericNack,
  PictureLossIndication,
  type RtcpPacket,
  RtcpPayloadSpecificFeedback,
  RtcpRrPacket,
  RtcpSrPacket,
  RtcpTransportLayerFeedback,
} from "werift";
import type { MediaConnection } from "./connection";
import { DownlinkCapacity } from "./downlink-capacity";
import type { ForwardedTrack } from "./forwarded-track";

export class Downlink {
  /** By the numbers of their streams. */
  private readonly tracks = new Map<number, ForwardedTrack>();
  private readonly capacity = new DownlinkCapacity();

  constructor(private readonly receiver: MediaConnection) {}

  add(track: ForwardedTrack, payloadType: number): number {
    const ssrc = track.sendTo(this.receiver, payloadType, this.capacity);
    this.tracks.set(ssrc, track);
    return ssrc;
  }

  remove(ssrc: number): void {
    this.tracks.get(ssrc)?.stopSendingTo(this.receiver);
    this.tracks.delete(ssrc);
  }

  clear(): void {
    for (const ssrc of this.tracks.keys()) this.remove(ssrc);
  }

  get isWeak(): boolean {
    return this.capacity.isWeak(Date.now());
  }

  /** What the page says may itself have waited on its way here. */
  receiveReport(packet: RtcpPacket, wait: number): void {
    if (packet instanceof RtcpRrPacket || packet instanceof RtcpSrPacket) {
      for (const report of packet.reports) {
        this.tracks.get(report.ssrc)?.receiveReport(this.receiver, report, Date.now() - wait);
      }
    } else if (
      packet instanceof RtcpPayloadSpecificFeedback &&
      packet.feedback instanceof PictureLossIndication
    ) {
      this.tracks.get(packet.feedback.mediaSsrc)?.askKeyFrameFor(this.receiver);
    } else if (packet instanceof RtcpTransportLayerFeedback && packet.feedback instanceof GenericNack) {
      this.tracks.get(packet.feedback.mediaSourceSsrc)?.sendAgain(this.receiver, packet.feedback.lost);
    }
  }
}
