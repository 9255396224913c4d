import { expect, it } from "vitest";
import { type RtcpPacket, RtcpTransportLayerFeedback, RtpHeader, RtpPacket } from "werift";
import { ForwardedTrack, type Layer } from "./forwarded-track";

const layer = (ssrc: number, rank: number): Layer => ({ ssrc, rank, lastAt: 0 });

interface Sent {
  sequence: number;
  picture: string;
  payloadType: number;
}

/** A camera with one page that watches it. */
function camera() {
  const asked: RtcpPacket[] = [];
  const sent: Sent[] = [];
  const track = new ForwardedTrack({ sendRtp: () => {}, sendRtcp: (packet) => asked.push(packet) }, true);
  track.sendTo(
    {
      sendRtp: (payload, { sequenceNumber: sequence, payloadType }) =>
        sent.push({ sequence, picture: payload.toString("hex"), payloadType }),
      sendRtcp: () => {},
    },
    120,
  );
  /** Each picture carries a number of its own; whole pictures are told from changes by their first byte. */
  const film = (from: Layer, sequenceNumber: number, isWhole: boolean, number: number) => {
    const header = new RtpHeader({ sequenceNumber, timestamp: sequenceNumber * 3000, ssrc: from.ssrc });
    const descriptor = [0x90, 0x80, number];
    track.forward(from, new RtpPacket(header, Buffer.from([...descriptor, isWhole ? 0 : 1, 7])));
  };
  return { track, asked, sent, film };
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

it("asks the sender for what a receiver has missed by the sender's numbers", () => {
  const { track, asked, film } = camera();
  const [small, large] = [layer(1, 0), layer(2, 1)];
  film(small, 10, true, 1);
  film(large, 500, true, 1);
  film(large, 501, false, 2);
  track.askAgain([11, 12]);
  const [last] = asked.slice(-1);
  expect(last).toBeInstanceOf(RtcpTransportLayerFeedback);
  expect((last as RtcpTransportLayerFeedback).feedback).toMatchObject({
    mediaSourceSsrc: 2,
    lost: [500, 501],
  });
});

it("sends nothing of a track that is silenced", () => {
  const { track, sent, film } = camera();
  track.isSilenced = true;
  film(layer(1, 0), 1, true, 1);
  expect(sent).toEqual([]);
});
