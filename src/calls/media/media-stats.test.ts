// @vitest-environment node
import { expect, test } from "vitest";
import {
  connectionPathOf,
  latencyOf,
  MediaFlowMonitor,
  readOutboundVideo,
  type StatsEntry,
} from "./media-stats";

/**
 * Half of this maxBitrate, 1,250,000, is the line the shared-screen cases turn on: a target of
 * 200,000 lies under it and 2,000,000 over it.
 */
const WANTED = { frameRate: 30, maxBitrate: 2_500_000 };
/**
 * Neither nominated nor selected, so this pair is found only when an entry such as TRANSPORT
 * points to its id. Its localCandidateId matches the id that own() gives.
 */
const PAIR = { id: "pair", type: "candidate-pair", state: "succeeded", localCandidateId: "own" };
const TRANSPORT = { id: "t", type: "transport", selectedCandidatePairId: "pair" };
const own = (given: Partial<StatsEntry>): StatsEntry => ({ id: "own", type: "local-candidate", ...given });

// Without a transport entry the pair must be nominated, which is why the second case has a path
// and the fifth has none. A relay without a relayProtocol falls back to the plain protocol.
test.each<[StatsEntry[], string | null]>([
  [[TRANSPORT, PAIR, own({ candidateType: "host", protocol: "UDP" })], "udp · direct"],
  [[{ ...PAIR, nominated: true }, own({ candidateType: "srflx", protocol: "tcp" })], "tcp · direct"],
  [[TRANSPORT, PAIR, own({ candidateType: "relay", protocol: "udp", relayProtocol: "tcp" })], "relay (tcp)"],
  [[TRANSPORT, PAIR, own({ candidateType: "relay", protocol: "udp" })], "relay (udp)"],
  [[PAIR, own({ candidateType: "host" })], null],
  [[TRANSPORT, PAIR, own({})], null],
])("the way to the media server, case %#", (stats, path) => {
  expect(connectionPathOf(stats)).toBe(path);
});

// 0.0424 s becomes 42 ms. 61 s lies beyond the longest latency of 60 s and gives null rather than
// a number.
test.each<[StatsEntry[], number | null]>([
  [[TRANSPORT, { ...PAIR, currentRoundTripTime: 0.0424 }], 42],
  [[{ id: "r", type: "remote-inbound-rtp", roundTripTime: 0.2 }], 200],
  [[TRANSPORT, { ...PAIR, currentRoundTripTime: 61 }], null],
  [[], null],
])("the time to the media server and back, case %#", (stats, latency) => {
  expect(latencyOf(stats)).toBe(latency);
});

test("of a picture that goes out in several sizes the largest counts", () => {
  const layer = (frameWidth: number, qualityLimitationReason: string) => ({
    id: String(frameWidth),
    type: "outbound-rtp",
    kind: "video",
    frameWidth,
    frameHeight: frameWidth / 2,
    framesPerSecond: 29.6,
    qualityLimitationReason,
  });
  const largest = { width: 1280, height: 640, fps: 30, limitation: "cpu" };
  // The largest layer stands in the middle, so taking simply the first or the last would fail
  // here.
  const layers = [layer(320, "none"), layer(1280, "cpu"), layer(640, "none")];
  expect(readOutboundVideo(layers, WANTED)).toEqual(largest);
});

// Half the wanted bitrate is only one condition. In the second case the source itself yields 2
// pictures a second, so 2 sent isn't under half of that; in the third, 3 sent is under half of 30.
test.each([
  ["gets enough", { targetBitrate: 2_000_000, framesPerSecond: 3 }, 30, "none"],
  ["shows hardly anything new", { targetBitrate: 200_000, framesPerSecond: 2 }, 2, "none"],
  ["leaves out most of the pictures", { targetBitrate: 200_000, framesPerSecond: 3 }, 30, "bandwidth"],
])("a shared screen that %s", (_, sent, framesPerSecond, limitation) => {
  const source = { id: "source", type: "media-source", kind: "video", framesPerSecond };
  const screen = {
    id: "sent",
    type: "outbound-rtp",
    kind: "video",
    qualityLimitationReason: "none",
    ...sent,
  };
  expect(readOutboundVideo([source, screen], WANTED)?.limitation).toBe(limitation);
});

// After 20, one repeat still counts as flowing and the second ends it. A sum that falls, as from
// 20 to 5, becomes the new base without changing the state, and an undefined sum starts over.
test.each([
  ["intermittent", [10, 20, 20, 20, 30], ["waiting", "flowing", "flowing", "quiet", "flowing"]],
  ["continuous", [10, 20, 20, 20], ["waiting", "flowing", "flowing", "stalled"]],
  ["continuous", [10, 10, 20, 5, 5], ["waiting", "waiting", "flowing", "flowing", "flowing"]],
  ["continuous", [undefined, 10], ["waiting", "waiting"]],
  ["paused", [10, 20], ["quiet", "quiet"]],
] as const)("%s media, of which %j bytes have come", (mode, samples, expected) => {
  const monitor = new MediaFlowMonitor();
  expect(samples.map((bytes) => monitor.sample(bytes, mode))).toEqual(expected);
});
