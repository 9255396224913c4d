import { expect, it, onTestFinished, vi } from "vitest";
import { type RtcpPacket, RtcpSenderInfo, RtpHeader, RtpPacket } from "werift";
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
  const page: Wire = {
    sendRtp: (payload, { sequenceNumber: sequence, timestamp: time, payloadType }) =>
      sent.push({ sequence, time, picture: payload.toString("hex"), payloadType }),
    sendRtcp: () => {},
  };
  track.sendTo(page, 120);
  /** Each picture carries a number of its own; whole pictures are told from changes by their first byte. */
  const film = (from: Layer, sequenceNumber: number, isWhole: boolean, number: number) => {
    const header = new RtpHeader({ sequenceNumber, timestamp: sequenceNumber * 3000, ssrc: from.ssrc });
    track.forward(from, new RtpPacket(header, Buffer.from([0x90, 0x80, number, isWhole ? 0 : 1, 7])));
  };
  return { track, page, asked, sent, film };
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

it("goes on with a smaller picture, in step with the sound, when the large one stops", () => {
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  const { sent, film } = camera();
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
  vi.advanceTimersByTime(2000);
  film(small, 15, false, 2);
  film(small, 16, true, 3);
  film(small, 17, false, 4);
  const [first = { time: 0 }, ...others] = sent;
  expect(others.map(({ time }) => time - first.time)).toEqual([18_000, 21_000]);
});

it("sends nothing of a track that is silenced", () => {
  const { track, sent, film } = camera();
  track.isSilenced = true;
  film(layer(1, 0), 1, true, 1);
  expect(sent).toEqual([]);
});
