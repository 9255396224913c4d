/** What one page is sent, and what it says about it. */
import {
  GenericNack,
  PictureLossIndication,
  type RtcpPacket,
  RtcpPayloadSpecificFeedback,
  RtcpTransportLayerFeedback,
} from "werift";
import type { MediaConnection } from "./connection";
import type { ForwardedTrack } from "./forwarded-track";

export class Downlink {
  /** By the numbers of their streams. */
  private readonly tracks = new Map<number, ForwardedTrack>();

  constructor(private readonly receiver: MediaConnection) {}

  add(track: ForwardedTrack, payloadType: number): number {
    const ssrc = track.sendTo(this.receiver, payloadType);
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

  receiveReport(packet: RtcpPacket): void {
    if (packet instanceof RtcpPayloadSpecificFeedback && packet.feedback instanceof PictureLossIndication) {
      this.tracks.get(packet.feedback.mediaSsrc)?.askKeyFrameFor(this.receiver);
    } else if (packet instanceof RtcpTransportLayerFeedback && packet.feedback instanceof GenericNack) {
      this.tracks.get(packet.feedback.mediaSourceSsrc)?.sendAgain(this.receiver, packet.feedback.lost);
    }
  }
}
