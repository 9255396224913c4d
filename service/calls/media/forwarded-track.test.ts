import { expect, it, onTestFinished, vi } from "vitest";
import { type RtcpPacket, type RtcpReceiverInfo, RtcpSenderInfo, RtpHeader, RtpPacket } from "werift";
import { DownlinkCapacity } from "./downlink-capacity";
import { type Layer, newLayer as layer, noteClock, type Wire } from "./forwarded-stream";
import { ForwardedTrack } from "./forwarded-track";

interface Sent {
  sequence: number;
  time: number;
  picture: string;
  payloadType: number;
}

/** A camera with one page that watches it. */
function camera() {
  const asked: RtcpPacket[] = [];
  const sent: Sent[] = [];
  const track = new ForwardedTrack({ sendRtp: () => {}, sendRtcp: (packet) => asked.push(packet) }, true);
  const capacity = new DownlinkCapacity();
  const page: Wire = {
    sendRtp: (payload, { sequenceNumber: sequence, timestamp: time, payloadType }) =>
      sent.push({ sequence, time, picture: payload.toString("hex"), payloadType }),
    sendRtcp: () => {},
  };
  track.sendTo(page, 120, capacity);
  /** Each picture carries a number of its own; whole pictures are told from changes by their first byte. */
  const film = (from: Layer, sequenceNumber: number, isWhole: boolean, number: number, ranking?: number) => {
    const header = new RtpHeader({ sequenceNumber, timestamp: sequenceNumber * 3000, ssrc: from.ssrc });
    const descriptor = ranking === undefined ? [0x90, 0x80, number] : [0x90, 0xa0, number, ranking];
    track.forward(from, new RtpPacket(header, Buffer.from([...descriptor, isWhole ? 0 : 1, 7])));
  };
  return { track, page, capacity, asked, sent, film };
}

it("changes to a larger picture at a whole one, without a gap and without the sender's numbers", () => {
  const { sent, film } = camera();
  const [small, large] = [layer(1, 0), layer(2, 1)];
  film(small, 65_534, true, 9);
  film(small, 65_535, false, 10);
  film(large, 500, false, 77);
  film(small, 0, false, 11);
  film(large, 501, true, 78);
  film(small, 1, false, 12);
  film(large, 502, false, 79);
  expect(sent.map(({ sequence }) => sequence)).toEqual([65_534, 65_535, 0, 1, 2]);
  expect(sent.map(({ picture }) => picture)).toEqual(["100007", "100107", "100107", "100007", "100107"]);
  expect(new Set(sent.map(({ payloadType }) => payloadType))).toEqual(new Set([120]));
});

it("sends again what got lost, and asks the sender once for what never arrived", () => {
  const { track, page, asked, sent, film } = camera();
  const [small, large] = [layer(1, 0), layer(2, 1)];
  film(small, 10, true, 1);
  film(large, 500, true, 1);
  film(large, 502, false, 3);
  asked.length = 0;
  track.sendAgain(page, [11, 12]);
  track.sendAgain(page, [12]);
  expect(sent.map(({ sequence }) => sequence)).toEqual([10, 11, 13, 11]);
  expect(asked).toMatchObject([{ feedback: { mediaSourceSsrc: 2, lost: [501] } }]);
});

it("gives a slow line a smaller picture, and goes on with the large one until that begins", () => {
  const { capacity, sent, film } = camera();
  const [small, large] = [layer(1, 0), layer(2, 1)];
  film(small, 10, true, 1);
  film(large, 500, true, 1);
  capacity.stepsDown = 1;
  film(small, 11, false, 2);
  film(large, 501, false, 2);
  film(small, 12, true, 3);
  film(large, 502, false, 3);
  expect(sent.map(({ sequence, picture }) => [sequence, picture])).toEqual([
    [10, "100007"],
    [11, "100007"],
    [12, "100107"],
    [13, "100007"],
  ]);
});

it("keeps to the sender's clock when the size changes, however late that one arrives", () => {
  const { capacity, sent, film } = camera();
  const [small, large] = [layer(1, 0), layer(2, 1)];
  // By the clock, number 10 of the small size was taken at the same moment as number 500 of the large one.
  const tell = (size: Layer, rtpTimestamp: number) =>
    noteClock(
      size,
      new RtcpSenderInfo({ ntpTimestamp: 1n << 33n, rtpTimestamp, packetCount: 0, octetCount: 0 }),
    );
  tell(small, 30_000);
  tell(large, 1_500_000);
  film(large, 500, true, 1);
  film(small, 10, true, 1);
  capacity.stepsDown = 1;
  film(small, 15, true, 2);
  film(small, 16, false, 3);
  const [first = { time: 0 }, ...others] = sent;
  expect(others.map(({ time }) => time - first.time)).toEqual([15_000, 18_000]);
});

it("leaves out pictures between the others for a slow line where there is one size, but none that another needs", () => {
  const { capacity, sent, film } = camera();
  const screen = layer(1, -1);
  const [base, fresh] = [0x00, 0x20];
  const ranks = [base, 0x80, 0x40 | fresh, 0x80];
  let number = 0;
  const round = () => {
    sent.length = 0;
    for (const rank of ranks) film(screen, number, number === 0, number++, rank);
    return sent.map(({ picture }) => picture !== "").join();
  };
  const seen = [round()];
  capacity.stepsDown = 2;
  seen.push(round());
  capacity.stepsDown = 0;
  seen.push(round());
  ranks[3] = 0x80 | fresh;
  seen.push(round());
  expect(seen).toEqual([
    "true,true,true,true",
    "true,false,false,false",
    "true,false,true,false",
    "true,false,true,true",
  ]);
  expect(sent.map(({ sequence }) => sequence)).toEqual([12, 13, 14, 15]);
});

it("doesn't hold what never arrived here against the line of who misses it", () => {
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  const { track, page, capacity, film } = camera();
  const picture = layer(1, 0);
  const send = (number: number) => {
    vi.setSystemTime(number * 10);
    if (number % 10 > 0) film(picture, number, number === 1, 1);
  };
  for (let number = 1; number < 1600; number++) send(number);
  const report = (at: number) => track.receiveReport(page, { highestSequence: 1589 } as RtcpReceiverInfo, at);
  for (let time = 0; time < 4; time++) report(16_000 + time);
  expect(capacity.stepsDown).toBe(0);
  for (let time = 0; time < 4; time++) report(17_000 + time * 1000);
  expect(capacity.stepsDown).toBe(1);
});

it("sends nothing of a track that is silenced", () => {
  const { track, sent, film } = camera();
  track.isSilenced = true;
  film(layer(1, 0), 1, true, 1);
  expect(sent).toEqual([]);
});
