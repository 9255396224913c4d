/**
 * Answers a page's offers. Only pages make offers: each section of one carries a track of theirs, or waits for one from
 * this end.
 */
import { type MediaDescription as Section, type SessionDescription, write } from "sdp-transform";
import type { MediaConnection } from "../media/connection";
import { EXTENSIONS } from "../media/uplink";
import type { StreamName } from "./publication";

/** The one format of each kind that calls use. */
const CODECS: Readonly<Record<string, string>> = { audio: "opus", video: "vp8" };
/**
 * In kilobits a second. With this the browser begins, so that the first picture is a good one. What its line can take it
 * learns from the arrivals that it is told of.
 */
const FIRST_SPEED = "x-google-start-bitrate=5000";
/** The other way to learn it, which this end doesn't speak. */
const UNUSED_FEEDBACK = "goog-remb";
const DATA = { payloads: "webrtc-datachannel", sctpPort: 5000, maxMessageSize: 65_536, rtp: [], fmtp: [] };

export type SectionUse =
  | { kind: "empty" }
  /** The page sends. With `pauses` it sends next to nothing while nobody speaks. */
  | { kind: "incoming"; pauses: boolean }
  /** The names are this end's own: a line break in one would add lines to the description. */
  | { kind: "outgoing"; ssrc: number; owner: string; stream: StreamName; track: string };

export function sends({ direction }: Section): boolean {
  return direction === "sendonly" || direction === "sendrecv";
}

/** By which number the page knows the format of this section. */
export function payloadTypeOf(section: Section): number {
  return codecOf(section).payload;
}

function codecOf({ type, rtp }: Section): Section["rtp"][number] {
  const codec = rtp.find((offered) => offered.codec.toLowerCase() === CODECS[type]);
  if (!codec) throw new Error(`The page offers no ${CODECS[type]}`);
  return codec;
}

export function writeAnswer(
  offer: SessionDescription,
  version: number,
  end: MediaConnection["description"],
  purposeOf: (section: Section) => SectionUse,
): string {
  const media = offer.media.map((section) => {
    const { mid, protocol, type, port } = section;
    const common = {
      ...end,
      mid,
      protocol,
      type,
      port: port && 9,
      connection: { version: 4, ip: "0.0.0.0" },
    };
    return { ...common, ...(type === "application" ? DATA : mediaLines(section, purposeOf(section))) };
  });
  return write({
    version: 0,
    origin: {
      username: "-",
      sessionId: 1,
      sessionVersion: version,
      netType: "IN",
      ipVer: 4,
      address: "127.0.0.1",
    },
    name: "-",
    timing: { start: 0, stop: 0 },
    icelite: "ice-lite",
    groups: [{ type: "BUNDLE", mids: offer.groups?.[0]?.mids ?? "" }],
    msidSemantic: { semantic: "WMS", token: "*" },
    media,
  });
}

type Lines = Partial<Section> & Pick<Section, "rtp" | "fmtp">;

function mediaLines(section: Section, use: SectionUse): Lines {
  const codec = codecOf(section);
  const ownFormat = section.fmtp.filter(({ payload }) => payload === codec.payload);
  const format = section.type === "video" ? [{ payload: codec.payload, config: FIRST_SPEED }] : ownFormat;
  const lines: Lines = {
    payloads: String(codec.payload),
    rtp: [codec],
    fmtp: format,
    rtcpMux: "rtcp-mux",
    rtcpRsize: "rtcp-rsize",
    rtcpFb: section.rtcpFb?.filter(({ payload, type }) => {
      return payload === codec.payload && type !== UNUSED_FEEDBACK;
    }),
    // In every section, also an empty one: what one answer leaves out, the browser never offers again.
    ext: section.ext?.filter(({ uri }) => Object.values(EXTENSIONS).includes(uri)),
  };
  if (use.kind === "empty") return { ...lines, direction: "inactive" };
  if (use.kind === "outgoing") {
    return {
      ...lines,
      direction: "sendonly",
      msid: `${use.owner}|${use.stream} ${use.track}`,
      ssrcs: [{ id: use.ssrc, attribute: "cname", value: use.owner }],
    };
  }
  const { simulcast } = section;
  return {
    ...lines,
    direction: "recvonly",
    fmtp: use.pauses ? format.map((line) => ({ ...line, config: `${line.config};usedtx=1` })) : format,
    rids: section.rids?.map((rid) => ({ ...rid, direction: "recv" })),
    simulcast: simulcast && { dir1: "recv", list1: simulcast.list1 },
  };
}
