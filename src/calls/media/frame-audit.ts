/**
 * Stands around the media library's encryption in its worker: it counts for each track what became of its frames, lets
 * no unencrypted frame through in either direction, and tells the page.
 */

const REPORT_EVERY_MS = 500;
const IV_BYTES = 12;
/** What encryption adds to a frame: the tag, the IV, and a trailer with the IV's length and the key's index. */
const OVERHEAD = 16 + IV_BYTES + 2;
const REPORT_KIND = "lyrax.frameAudit";

type Direction = "encode" | "decode";

const NO_FRAMES = { frames: 0, verified: 0, unencrypted: 0, injected: 0, empty: 0 };

export interface TrackCounts extends Record<keyof typeof NO_FRAMES, number> {
  op: Direction;
  participantIdentity: string;
  trackId: string;
}

export interface FrameAuditReport {
  kind: typeof REPORT_KIND;
  data: { tracks: TrackCounts[] };
}

/** Only this page's own worker is asked, so its form says enough. */
export function isFrameAuditReport(message: unknown): message is FrameAuditReport {
  const { kind, data } = (message ?? {}) as Partial<FrameAuditReport>;
  return kind === REPORT_KIND && Array.isArray(data?.tracks);
}

export interface Frame {
  data: ArrayBuffer;
}

interface Streams {
  readable: ReadableStream<Frame>;
  writable: WritableStream<Frame>;
}

interface TrackOptions {
  kind: Direction;
  participantIdentity: string;
  trackId: string;
}

/** What the page tells the library, as far as it concerns the audit. */
type PageMessage =
  | { kind: "enable"; data: object }
  | {
      kind: Direction;
      data: Omit<TrackOptions, "kind"> & {
        readableStream: Streams["readable"];
        writableStream: Streams["writable"];
      };
    }
  | { kind: "updateCodec"; data: Omit<TrackOptions, "kind"> & { previousTrackId?: string } }
  | { kind: "setSifTrailer"; data: { trailer: unknown } };

/** The worker's global scope, as far as the library and the audit use it. */
interface WorkerScope {
  onmessage: ((event: MessageEvent) => unknown) | null;
  onrtctransform?: ((event: { transformer: Streams & { options: TrackOptions } }) => unknown) | null;
  postMessage(message: FrameAuditReport): void;
}

/** The library's worker code must have installed its handlers. */
export function auditFrames(scope: WorkerScope): void {
  const audit = new FrameAudit();
  const { onmessage, onrtctransform } = scope;
  scope.onmessage = ({ data }) =>
    onmessage?.call(scope, new MessageEvent("message", { data: audit.intercept(data) }));
  if (onrtctransform) {
    scope.onrtctransform = ({ transformer }) => {
      const options = { ...transformer.options, encrypted: true };
      return onrtctransform.call(scope, { transformer: { options, ...audit.tap(options, transformer) } });
    };
  }
  setInterval(() => {
    const tracks = audit.drain();
    if (tracks.length > 0) scope.postMessage({ kind: REPORT_KIND, data: { tracks } });
  }, REPORT_EVERY_MS);
}

export class FrameAudit {
  private readonly tracks = new Map<string, TrackCounts>();
  /** Ends every frame that the media server itself adds to a stream. */
  private serverTrailer = new Uint8Array();

  /** The message as the library gets to see it: everybody encrypts, whatever the server or the page says. */
  intercept(message: PageMessage): object {
    const { kind, data } = message;
    switch (kind) {
      case "enable":
        return { kind, data: { ...data, enabled: true } };
      case "encode":
      case "decode": {
        const { readableStream: readable, writableStream: writable, ...track } = data;
        const tapped = this.tap({ kind, ...track }, { readable, writable });
        const streams = { readableStream: tapped.readable, writableStream: tapped.writable };
        return { kind, data: { ...data, ...streams, encrypted: true } };
      }
      case "updateCodec":
        if (data.previousTrackId !== undefined) this.reassign(data.previousTrackId, data);
        return { kind, data: { ...data, encrypted: true } };
      case "setSifTrailer":
        this.serverTrailer =
          data.trailer instanceof Uint8Array ? new Uint8Array(data.trailer) : new Uint8Array();
        return message;
      default:
        return message;
    }
  }

  /** The library's transform is to run between the streams that this answers. */
  tap({ kind, participantIdentity, trackId }: TrackOptions, { readable, writable }: Streams): Streams {
    const counts: TrackCounts = { op: kind, participantIdentity, trackId, ...NO_FRAMES };
    this.tracks.set(`${kind}|${trackId}`, counts);
    const arrivals = new WeakMap<Frame, Arrival>();
    const before = new TransformStream<Frame, Frame>({
      transform: (frame, controller) => {
        counts.frames += 1;
        arrivals.set(frame, this.inspect(frame.data));
        controller.enqueue(frame);
      },
    });
    const after = new TransformStream<Frame, Frame>({
      transform: (frame, controller) => {
        const result = classify(kind, arrivals.get(frame), frame.data);
        counts[result] += 1;
        if (result !== "unencrypted") controller.enqueue(frame);
      },
    });
    // Either side of a connection may end at any time.
    readable.pipeTo(before.writable).catch(() => {});
    after.readable.pipeTo(writable).catch(() => {});
    return { readable: before.readable, writable: after.writable };
  }

  /** The counts since the last time, of the tracks that had any frames. */
  drain(): TrackCounts[] {
    const active = [...this.tracks.values()].filter(
      ({ frames, verified, unencrypted, injected }) => frames + verified + unencrypted + injected > 0,
    );
    return active.map((counts) => {
      const copy = { ...counts };
      Object.assign(counts, NO_FRAMES);
      return copy;
    });
  }

  /** A receiver that is used again keeps its streams, and mostly its track's id, but may now be somebody else's. */
  private reassign(previousId: string, { participantIdentity, trackId }: Omit<TrackOptions, "kind">): void {
    const counts = this.tracks.get(`decode|${previousId}`);
    if (!counts) return;
    this.tracks.delete(`decode|${previousId}`);
    this.tracks.set(
      `decode|${trackId}`,
      Object.assign(counts, { participantIdentity, trackId, ...NO_FRAMES }),
    );
  }

  private inspect(data: ArrayBuffer): Arrival {
    const { serverTrailer } = this;
    const end = new Uint8Array(data).subarray(-serverTrailer.length);
    const isInjected = serverTrailer.length > 0 && serverTrailer.every((byte, index) => byte === end[index]);
    return { length: data.byteLength, ivLength: ivLengthOf(data), isInjected };
  }
}

/** What a frame was like before the library's transform. */
interface Arrival {
  length: number;
  ivLength: number | undefined;
  isInjected: boolean;
}

function classify(direction: Direction, arrival: Arrival | undefined, result: ArrayBuffer) {
  if (!arrival) return "unencrypted";
  if (arrival.length === 0) return "empty";
  if (direction === "encode") {
    const isEncrypted = ivLengthOf(result) === IV_BYTES && result.byteLength >= arrival.length + OVERHEAD;
    return isEncrypted ? "verified" : "unencrypted";
  }
  if (arrival.isInjected) return "injected";
  const wasEncrypted = arrival.ivLength === IV_BYTES && result.byteLength <= arrival.length - OVERHEAD;
  return wasEncrypted ? "verified" : "unencrypted";
}

/** It stands in the last byte but one of an encrypted frame. */
function ivLengthOf(data: ArrayBuffer): number | undefined {
  return data.byteLength < 2 ? undefined : new DataView(data).getUint8(data.byteLength - 2);
}
