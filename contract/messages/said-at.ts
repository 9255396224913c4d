import { DAY_MS, MINUTE_MS } from "../time/durations";

/** The service takes no message for older than a day. */
const TAKEN_WITHIN_MS = DAY_MS + MINUTE_MS;

/**
 * When a message was said, for people to read. Its place in the order doesn't always tell: once the service's clock was
 * ahead, a conversation counts on from that time until it comes.
 */
export function timeSaid({ sentAt, serverTs }: { sentAt: number; serverTs: number }): number {
  return sentAt > 0 && serverTs - sentAt > TAKEN_WITHIN_MS ? sentAt : serverTs;
}
