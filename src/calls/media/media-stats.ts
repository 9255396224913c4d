/** What the browser's figures about a connection say of a call. */
import type { MediaFlow, VideoStats } from "../call-state";
import { normaliseLimitation, type ShareLimitation, type ShareQualityStep } from "../share-quality";

/** The entries of an `RTCStatsReport` differ by their type, and browsers leave out what they don't know. */
export interface StatsEntry {
  id: string;
  type: string;
  kind?: string;
  mediaType?: string;
  bytesReceived?: number;
  frameWidth?: number;
  frameHeight?: number;
  framesPerSecond?: number;
  targetBitrate?: number;
  qualityLimitationReason?: string;
  selectedCandidatePairId?: string;
  state?: string;
  nominated?: boolean;
  selected?: boolean;
  localCandidateId?: string;
  candidateType?: string;
  protocol?: string;
  relayProtocol?: string;
  currentRoundTripTime?: number;
  roundTripTime?: number;
}

type Stats = readonly StatsEntry[];

const LONGEST_LATENCY_S = 60;

function selectedPair(stats: Stats): StatsEntry | undefined {
  const transport = stats.find(({ type, selectedCandidatePairId }) => {
    return type === "transport" && selectedCandidatePairId !== undefined;
  });
  if (transport) return stats.find(({ id }) => id === transport.selectedCandidatePairId);
  return stats.find(
    ({ type, state, nominated, selected }) =>
      type === "candidate-pair" && state === "succeeded" && (nominated || selected),
  );
}

/** Such as "udp · direct" or "relay (tcp)". */
export function connectionPathOf(stats: Stats): string | null {
  const pair = selectedPair(stats);
  const local = pair && stats.find(({ id }) => id === pair.localCandidateId);
  if (!local?.candidateType) return null;
  const protocol = local.protocol?.toLowerCase() ?? "?";
  if (local.candidateType !== "relay") return `${protocol} · direct`;
  return `relay (${local.relayProtocol?.toLowerCase() ?? protocol})`;
}

/** In milliseconds. */
export function latencyOf(stats: Stats): number | null {
  const remote = stats.find(({ type, roundTripTime }) => {
    return type === "remote-inbound-rtp" && roundTripTime !== undefined;
  });
  const seconds = selectedPair(stats)?.currentRoundTripTime ?? remote?.roundTripTime ?? Number.NaN;
  return seconds >= 0 && seconds <= LONGEST_LATENCY_S ? Math.round(seconds * 1000) : null;
}

/** Undefined when the browser tells nothing. */
export function bytesReceived(stats: Stats): number | undefined {
  const incoming = stats.filter(({ type }) => type === "inbound-rtp");
  if (incoming.length === 0) return undefined;
  return incoming.reduce((sum, entry) => sum + (entry.bytesReceived ?? 0), 0);
}

function isVideo({ kind, mediaType }: StatsEntry): boolean {
  return kind === "video" || mediaType === "video";
}

function videoStats({ frameWidth = 0, frameHeight = 0, framesPerSecond = 0 }: StatsEntry): VideoStats {
  return { width: frameWidth, height: frameHeight, fps: Math.round(framesPerSecond) };
}

type Wanted = Pick<ShareQualityStep, "frameRate" | "maxBitrate">;

/** The largest picture that goes out, and what keeps it from what was wanted. */
export function readOutboundVideo(
  stats: Stats,
  wanted: Wanted,
): (VideoStats & { limitation: ShareLimitation }) | null {
  const area = ({ frameWidth = 0, frameHeight = 0 }: StatsEntry) => frameWidth * frameHeight;
  const [largest] = stats
    .filter((entry) => entry.type === "outbound-rtp" && isVideo(entry))
    .sort((one, other) => area(other) - area(one));
  if (!largest) return null;
  const named = normaliseLimitation(largest.qualityLimitationReason);
  const limitation = named === "none" && isStarved(stats, largest, wanted) ? "bandwidth" : named;
  return { ...videoStats(largest), limitation };
}

/** For a screen that keeps its size, browsers name no limit: they leave out pictures, down to two a second. */
function isStarved(stats: Stats, sent: StatsEntry, { frameRate, maxBitrate }: Wanted): boolean {
  const source = stats.find((entry) => entry.type === "media-source" && isVideo(entry));
  const { framesPerSecond = 0, targetBitrate = maxBitrate } = sent;
  // A screen on which nothing moves needs few pictures.
  const possible = Math.min(source?.framesPerSecond ?? 0, frameRate);
  return targetBitrate < maxBitrate / 2 && framesPerSecond < possible / 2;
}

export function readInboundVideo(stats: Stats): VideoStats | null {
  const shown = stats.find((entry) => {
    return entry.type === "inbound-rtp" && isVideo(entry) && entry.frameWidth && entry.frameHeight;
  });
  return shown ? videoStats(shown) : null;
}

/** Samples without a single new byte before the flow counts as broken off. */
const STALL_SAMPLES = 2;

/**
 * Tells from the sum of received bytes whether anything still arrives. Nothing is expected while everything is paused,
 * and a sound may fall silent at any time.
 */
export class MediaFlowMonitor {
  private last: number | undefined;
  private hasFlowed = false;
  private quiet = 0;
  private state: MediaFlow = "none";

  sample(bytes: number | undefined, mode: "paused" | "continuous" | "intermittent"): MediaFlow {
    if (mode === "paused" || bytes === undefined) {
      this.reset();
      return mode === "paused" ? "quiet" : "waiting";
    }
    const { last } = this;
    this.last = bytes;
    if (last === undefined || bytes < last) {
      if (!this.hasFlowed) this.state = "waiting";
    } else if (bytes > last) {
      this.hasFlowed = true;
      this.quiet = 0;
      this.state = "flowing";
    } else if (!this.hasFlowed) {
      this.state = "waiting";
    } else {
      this.quiet += 1;
      if (this.quiet >= STALL_SAMPLES) this.state = mode === "intermittent" ? "quiet" : "stalled";
    }
    return this.state;
  }

  private reset(): void {
    this.last = undefined;
    this.hasFlowed = false;
    this.quiet = 0;
    this.state = "none";
  }
}
