/**
 * What somebody in a call publishes: announced first, and there as soon as an offer carries it. All the others take part in
 * it, so that it is kept to what calls consist of.
 */
import {
  type AddTrackRequest,
  SimulcastCodecInfo,
  TrackInfo,
  TrackSource,
  TrackType,
} from "@livekit/protocol";
import type { ForwardedTrack } from "../media/forwarded-track";
import { newSid } from "./sid";

const TYPES = new Map([
  [TrackSource.CAMERA, TrackType.VIDEO],
  [TrackSource.MICROPHONE, TrackType.AUDIO],
  [TrackSource.SCREEN_SHARE, TrackType.VIDEO],
  [TrackSource.SCREEN_SHARE_AUDIO, TrackType.AUDIO],
]);
/** In bytes, with all the names in it. Pages need a few hundred. */
const LONGEST_REQUEST = 2048;

export function isPublishable(request: AddTrackRequest): boolean {
  return TYPES.get(request.source) === request.type && request.toBinary().length <= LONGEST_REQUEST;
}

export type StreamName = "camera" | "screen";

export class Publication {
  readonly info: TrackInfo;
  /** The page's own name for the track. */
  readonly cid: string;
  /** Null until it arrives. */
  media: ForwardedTrack | null = null;
  /** By the page's own word. */
  isMutedThere: boolean;

  constructor(request: AddTrackRequest) {
    const { cid, type, layers } = request;
    this.isMutedThere = request.muted;
    const mimeType = type === TrackType.VIDEO ? "video/VP8" : "audio/opus";
    this.cid = cid;
    this.info = new TrackInfo({
      sid: newSid("TR_"),
      type,
      layers,
      mimeType,
      name: request.name,
      muted: request.muted,
      width: request.width,
      height: request.height,
      source: request.source,
      stereo: request.stereo,
      encryption: request.encryption,
      audioFeatures: request.audioFeatures,
      disableDtx: request.disableDtx,
      disableRed: true,
      simulcast: layers.length > 1,
      codecs: [new SimulcastCodecInfo({ mimeType, cid, layers })],
    });
  }

  get isVideo(): boolean {
    return this.info.type === TrackType.VIDEO;
  }

  get isScreen(): boolean {
    return this.info.source === TrackSource.SCREEN_SHARE;
  }

  /** What belongs together comes in one stream, so that sound and picture keep step. */
  get stream(): StreamName {
    return this.info.source >= TrackSource.SCREEN_SHARE ? "screen" : "camera";
  }
}
