/** Tells a page's browser when its packets arrived: from that it works out how much its line can take. */
import { PacketStatus, RecvDelta, RtcpTransportLayerFeedback, RunLengthChunk, TransportWideCC } from "werift";
import type { MediaConnection } from "./connection";

const TELL_EVERY_MS = 50;
/** Arrivals are told in quarters of a millisecond, counted from a time that is told in steps of 64 milliseconds. */
const TICKS_PER_MS = 4;
const TICKS_PER_STEP = 64 * TICKS_PER_MS;
const { TypeTCCPacketNotReceived: LOST, TypeTCCPacketReceivedSmallDelta: ARRIVED } = PacketStatus;
/** Whoever leaves out more numbers than this begins anew. */
const LONGEST_GAP = 1000;

export class Arrivals {
  /** Of the packets since the last report, in the order in which they were sent. What got lost leaves a hole. */
  private ticks: (number | undefined)[] = [];
  private first = 0;
  private toldAt = 0;
  private reports = 0;

  constructor(private readonly sender: Pick<MediaConnection, "sendRtcp">) {}

  /** The packets of all of a page's streams are numbered together. */
  note(number: number, ssrc: number, now = performance.now()): void {
    const isNew = this.toldAt === 0 || ((number - this.first) & 0xffff) > LONGEST_GAP;
    if (isNew || now - this.toldAt >= TELL_EVERY_MS) this.tell(ssrc, now);
    if (isNew) this.first = number;
    this.ticks[(number - this.first) & 0xffff] = Math.floor(now * TICKS_PER_MS);
  }

  private tell(mediaSourceSsrc: number, now: number): void {
    this.toldAt = now;
    const { ticks, first } = this;
    const start = ticks.find((tick) => tick !== undefined);
    if (start === undefined) return;
    this.ticks = [];
    this.first = (first + ticks.length) & 0xffff;
    const step = Math.floor(start / TICKS_PER_STEP);
    const feedback = new TransportWideCC({
      senderSsrc: 1,
      mediaSourceSsrc,
      baseSequenceNumber: first,
      packetStatusCount: ticks.length,
      referenceTime: step & 0xffffff,
      fbPktCount: this.reports++ & 0xff,
      ...describe(ticks, step * TICKS_PER_STEP),
    });
    const length = 2 * feedback.packetChunks.length + feedback.recvDeltas.length;
    feedback.header.padding = length % 4 !== 0;
    this.sender.sendRtcp(new RtcpTransportLayerFeedback({ feedback }));
  }
}

function describe(ticks: readonly (number | undefined)[], start: number) {
  const packetChunks: RunLengthChunk[] = [];
  const recvDeltas: RecvDelta[] = [];
  let last = start;
  // Not `forEach`, which passes over the holes.
  for (const tick of ticks) {
    const packetStatus = tick === undefined ? LOST : ARRIVED;
    const run = packetChunks.at(-1);
    if (run?.packetStatus === packetStatus) run.runLength++;
    else packetChunks.push(new RunLengthChunk({ packetStatus, runLength: 1 }));
    if (tick === undefined) continue;
    const ticksLater = Math.max(0, tick - last);
    last += ticksLater;
    recvDeltas.push(new RecvDelta({ type: ARRIVED, delta: (ticksLater * 1000) / TICKS_PER_MS }));
  }
  return { packetChunks, recvDeltas };
}
