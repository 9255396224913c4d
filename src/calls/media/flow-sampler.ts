/** Reads every other second how a call's connection does. */
import { type LocalTrack, type RemoteTrack, type Room, Track } from "livekit-client";
import type { SessionEvents } from "../call-session";
import {
  bytesReceived,
  connectionPathOf,
  latencyOf,
  MediaFlowMonitor,
  readInboundVideo,
  type StatsEntry,
} from "./media-stats";
import { shareKeyOf, tracksOf } from "./room-people";

/**
 * The one monitor is kept from sample to sample, so a sampler belongs to one room and is made anew
 * with each connection.
 */
export class FlowSampler {
  private readonly monitor = new MediaFlowMonitor();

  constructor(
    private readonly room: Room,
    private readonly events: Pick<SessionEvents, "flow" | "latency" | "watchStats">,
  ) {}

  /** `watched` is the key of the share on show. */
  async sample(watched: string | null): Promise<void> {
    // This also reports the watched share's stats, before the check for a disconnected room below.
    const incoming = await this.readIncoming(watched);
    const stats = incoming.map((track) => track.stats);
    const known = stats.map(latencyOf).filter((latency) => latency !== null);
    // The own tracks are asked only if no incoming track knows a latency, as when one is alone in
    // the call.
    const own = known.length > 0 ? [] : await this.readOwn();
    // The worst incoming latency counts: 40 and 90 give 90. Of the own tracks, the first known one
    // is taken.
    const latency = known.length > 0 ? Math.max(...known) : (firstKnown(own, latencyOf) ?? null);
    const path = firstKnown([...stats, ...own], connectionPathOf);
    // The room may have disconnected while the stats were being read, and then neither latency nor
    // flow is reported.
    if (this.room.state === "disconnected") return;
    this.events.latency(latency);
    const mode = modeOf(incoming);
    // Only incoming bytes are summed, even when the own tracks were read for latency and path.
    this.events.flow(this.monitor.sample(sumOfBytes(stats), mode), path);
  }

  private async readIncoming(watched: string | null) {
    const participants = [...this.room.remoteParticipants.values()];
    const tracks = participants.flatMap((participant) =>
      tracksOf(participant).flatMap((publication) => {
        const { track, isMuted } = publication;
        // Publications that are muted or have no track drop out here, so a call in which all are
        // muted counts as "paused".
        return track && !isMuted
          ? [{ track, isWatched: shareKeyOf(participant, publication) === watched }]
          : [];
      }),
    );
    return Promise.all(
      tracks.map(async ({ track, isWatched }) => {
        const stats = await readStats(track);
        if (isWatched) this.events.watchStats(readInboundVideo(stats));
        return { isVideo: track.kind === Track.Kind.Video, stats };
      }),
    );
  }

  private async readOwn(): Promise<StatsEntry[][]> {
    const tracks = [...this.room.localParticipant.trackPublications.values()].map(({ track }) => track);
    return Promise.all(tracks.map((track) => (track ? readStats(track as LocalTrack) : [])));
  }
}

async function readStats(track: RemoteTrack | LocalTrack): Promise<StatsEntry[]> {
  // A track may end at any time; the next sample is without it.
  const report = await track.getRTCStatsReport().catch(() => undefined);
  // A failed read gives an empty list, so one ended track doesn't make the `Promise.all` of its
  // callers reject.
  return [...(report?.values() ?? [])];
}

function firstKnown<Value>(all: StatsEntry[][], read: (stats: StatsEntry[]) => Value | null): Value | null {
  for (const stats of all) {
    const value = read(stats);
    if (value !== null) return value;
  }
  return null;
}

/**
 * Tracks without a count are left out: undefined, 1200 and 300 give 1500. If none has a count the
 * sum is undefined, which is not the same as zero bytes.
 */
function sumOfBytes(all: StatsEntry[][]): number | undefined {
  const known = all.map(bytesReceived).filter((bytes) => bytes !== undefined);
  return known.length > 0 ? known.reduce((sum, bytes) => sum + bytes, 0) : undefined;
}

/**
 * A single video track among any number of sounds makes the whole flow "continuous".
 */
function modeOf(incoming: { isVideo: boolean }[]): "paused" | "continuous" | "intermittent" {
  if (incoming.length === 0) return "paused";
  return incoming.some(({ isVideo }) => isVideo) ? "continuous" : "intermittent";
}
