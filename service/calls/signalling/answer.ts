/**
 * Answers a page's offers. Only pages make offers: each section of one carries a track of theirs, or waits for one from
 * this end.
 */
import { type MediaDescription as Section, type SessionDescription, write } from "sdp-transform";
import type { MediaConnection } from "../media/connection";
import { EXTENSIONS } from "../media/uplink";

/** The one format of each kind that calls use. */
const CODECS: Readonly<Record<string, string>> = { audio: "opus", video: "vp8" };
/**
 * Nothing on this machine can be congested: this speed, in kilobits a second, takes the place of the browser's estimate,
 * and with the estimate goes the feedback that it needs.
 */
const FULL_SPEED = "x-google-min-bitrate=20000;x-google-start-bitrate=20000";
const ESTIMATES = ["goog-remb", "transport-cc"];
const DATA = { payloads: "webrtc-datachannel", sctpPort: 5000, maxMessageSize: 65_536, rtp: [], fmtp: [] };

export type SectionUse =
  | { kind: "empty" }
  /** The page sends. With `pauses` it sends next to nothing while nobody speaks. */
  | { kind: "incoming"; pauses: boolean }
  | { kind: "outgoing"; ssrc: number; owner: string; stream: string; track: string };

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
  const format = section.type === "video" ? [{ payload: codec.payload, config: FULL_SPEED }] : ownFormat;
  const lines: Lines = {
    payloads: String(codec.payload),
    rtp: [codec],
    fmtp: format,
    rtcpMux: "rtcp-mux",
    rtcpRsize: "rtcp-rsize",
    rtcpFb: section.rtcpFb?.filter(({ payload, type }) => {
      return payload === codec.payload && !ESTIMATES.includes(type);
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
