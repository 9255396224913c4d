import { expect, it } from "vitest";
import {
  type RtcpPacket,
  RtcpPacketConverter,
  RtcpTransportLayerFeedback,
  type TransportWideCC,
} from "werift";
import { Arrivals } from "./arrivals";

/** What the sender reads of the reports: for each number, when it arrived, or null for what got lost. */
function told(notes: readonly (readonly [number: number, at: number])[]) {
  const reports: RtcpPacket[] = [];
  const arrivals = new Arrivals({ sendRtcp: (packet) => reports.push(packet) });
  for (const [number, at] of notes) arrivals.note(number, 7, at);
  return reports.map((report) => {
    const [read] = RtcpPacketConverter.deSerialize(report.serialize());
    if (!(read instanceof RtcpTransportLayerFeedback)) throw new Error("No report");
    const { baseSequenceNumber, packetStatusCount, referenceTime, recvDeltas } =
      read.feedback as TransportWideCC;
    return [
      baseSequenceNumber,
      packetStatusCount,
      referenceTime * 64,
      recvDeltas.map(({ delta }) => delta / 1000),
    ];
  });
}

it.each([
  [
    "tells them together",
    [
      [5, 640],
      [6, 642],
      [7, 650.5],
      [8, 700],
    ],
    [[5, 3, 640, [0, 2, 8.5]]],
  ],
  [
    "leaves out what got lost",
    [
      [65_534, 641],
      [1, 660],
      [2, 700],
    ],
    [[65_534, 4, 640, [1, 19]]],
  ],
  [
    "begins anew after a leap",
    [
      [5, 640],
      [9000, 650],
      [9001, 701],
    ],
    [
      [5, 1, 640, [0]],
      [9000, 1, 640, [10]],
    ],
  ],
] as const)("%s", (_, notes, reports) => {
  expect(told(notes)).toEqual(reports);
});
