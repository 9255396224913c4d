// @vitest-environment node
import { expect, test } from "vitest";
import { EncryptionProofTracker, trackKey } from "./encryption-proof";
import { type Frame, FrameAudit, type TrackCounts } from "./frame-audit";

/** What ends an encrypted frame: the IV's length, and the key's index. */
const SEALED = [12, 0];
/**
 * Its last byte but one is 7 and not 12, so a frame that ends in it can't pass for an encrypted
 * one.
 */
const SERVER_TRAILER = [7, 7, 7];

/**
 * All bytes but the end are zero. `makeFrame(130, SEALED)` has 12 at index 128 and 0 at 129, while
 * `makeFrame(130)` has 0 where the IV's length is looked for.
 */
function makeFrame(length: number, end: readonly number[] = []): Frame {
  const data = new Uint8Array(length);
  data.set(end, length - end.length);
  return { data: data.buffer };
}

/** Sends a frame through the taps of one track, between which the library makes another of it. */
async function passThrough(
  audit: FrameAudit,
  op: "encode" | "decode",
  before: Frame,
  after: Frame,
): Promise<boolean> {
  let hasPassed = false;
  const readable = new ReadableStream<Frame>({
    start(controller) {
      controller.enqueue(before);
      controller.close();
    },
  });
  const write = () => {
    hasPassed = true;
  };
  // The first stream is only there to give the variable a value. The promise's executor runs at
  // once, so the real one has replaced it before `streams` is built.
  let writable = new WritableStream<Frame>();
  const ended = new Promise<void>((close) => {
    writable = new WritableStream({ write, close });
  });
  const streams = { readableStream: readable, writableStream: writable };
  const data = { participantIdentity: "ann", trackId: "camera", ...streams };
  const tapped = (audit.intercept({ kind: op, data }) as { data: typeof data & { encrypted: boolean } }).data;
  expect(tapped.encrypted).toBe(true);
  // It changes the frame in place, because the audit remembers arrivals by the frame object. A new
  // object would have no arrival and count as unencrypted.
  const library = new TransformStream<Frame, Frame>({
    transform(frame, controller) {
      frame.data = after.data;
      controller.enqueue(frame);
    },
  });
  await tapped.readableStream.pipeThrough(library).pipeTo(tapped.writableStream);
  // The pipe above ends at the audit's second tap, which passes frames on to `writable` in a pipe
  // of its own. Without this wait `hasPassed` could be read too early.
  await ended;
  return hasPassed;
}

// Encryption adds at least 16 + 12 + 2 = 30 bytes, so 100 must become 130 and 129 is one too few;
// decrypting 130 may leave 100 but not 101. The frame of two bytes is shorter than the server's
// trailer of three, so it doesn't match although both its bytes do.
test.each([
  ["encode", "verified", makeFrame(100), makeFrame(130, SEALED)],
  ["encode", "unencrypted", makeFrame(100), makeFrame(129, SEALED)],
  ["encode", "unencrypted", makeFrame(100), makeFrame(100)],
  ["encode", "empty", makeFrame(0), makeFrame(0)],
  ["decode", "verified", makeFrame(130, SEALED), makeFrame(100)],
  ["decode", "unencrypted", makeFrame(130, SEALED), makeFrame(101)],
  ["decode", "unencrypted", makeFrame(130), makeFrame(100)],
  ["decode", "injected", makeFrame(130, SERVER_TRAILER), makeFrame(127)],
  ["decode", "unencrypted", makeFrame(2, [7, 7]), makeFrame(2)],
  ["decode", "empty", makeFrame(0), makeFrame(0)],
] as const)("%s: a frame that is %s, case %#", async (op, result, before, after) => {
  const audit = new FrameAudit();
  audit.intercept({ kind: "setSifTrailer", data: { trailer: new Uint8Array(SERVER_TRAILER) } });
  // Empty and injected frames go through as well; only unencrypted ones are held back.
  expect(await passThrough(audit, op, before, after)).toBe(result !== "unencrypted");
  const [counts] = audit.drain();
  expect(counts?.[result]).toBe(1);
  // Draining sets the counts back to zero, and a track without new frames isn't reported again.
  expect(audit.drain()).toEqual([]);
});

test("the page can't switch the encryption off, and a receiver that is used again counts for its new owner", async () => {
  const audit = new FrameAudit();
  expect(audit.intercept({ kind: "enable", data: { enabled: false, local: true } })).toEqual({
    kind: "enable",
    data: { enabled: true, local: true },
  });
  // This leaves one unencrypted frame on ann's account. The message below hands the receiver to
  // bob and clears the counts, even though the track's id stays the same, so he isn't blamed for
  // it.
  await passThrough(audit, "decode", makeFrame(100), makeFrame(100));
  const data = { participantIdentity: "bob", trackId: "camera", previousTrackId: "camera" };
  audit.intercept({ kind: "updateCodec", data });
  expect(audit.drain()).toEqual([]);
});

const counts = (identity: string, given: Partial<TrackCounts>): TrackCounts => ({
  op: "decode",
  participantIdentity: identity,
  trackId: "mic",
  frames: 0,
  verified: 0,
  unencrypted: 0,
  injected: 0,
  empty: 0,
  ...given,
});

// One unencrypted frame outweighs five verified ones. Without any verified frame, three
// unexplained ones are a problem and two are not yet: 9 - 4 injected - 3 empty = 2.
test.each([
  [{ frames: 5, verified: 5 }, "encrypted"],
  [{ frames: 6, verified: 5, unencrypted: 1 }, "problem"],
  [{ frames: 3 }, "problem"],
  [{ frames: 2 }, "verifying"],
  [{ frames: 9, injected: 4, empty: 3 }, "verifying"],
])("a call in which somebody's sound has %j is %s", (given, security) => {
  const proof = new EncryptionProofTracker();
  proof.trackAdded(trackKey("ann", "mic"), { identity: "ann", isRemote: false, isMuted: false });
  // The own track isn't muted and must be proven too, or the first case would stay at "verifying".
  // By itself it is not enough, for somebody remote has to be heard.
  proof.audit(counts("ann", { frames: 1, verified: 1 }));
  proof.trackAdded(trackKey("bob", "mic"), { identity: "bob", isRemote: true, isMuted: false });
  expect(proof.audit(counts("bob", given))).toBe(true);
  expect([proof.security(), proof.isFailing("bob")]).toEqual([security, security === "problem"]);
});

test("who has left is forgotten, late reports included, and begins anew", () => {
  const proof = new EncryptionProofTracker();
  const key = trackKey("bob", "mic");
  const track = { identity: "bob", isRemote: true, isMuted: false };
  proof.trackAdded(key, track);
  proof.audit(counts("bob", { unencrypted: 1 }));
  proof.participantLeft("bob");
  // With no tracks left the call is neither failing nor waiting, and the late report is refused
  // without leaving a state behind.
  expect([proof.security(), proof.audit(counts("bob", { verified: 1 }))]).toEqual(["verifying", false]);
  proof.trackAdded(key, track);
  // Adding the track again lifts the block on its reports, but it starts without a state and needs
  // a proof of its own.
  expect(proof.isProven(key)).toBe(false);
  proof.audit(counts("bob", { verified: 1 }));
  expect(proof.isProven(key)).toBe(true);
  proof.trackMuted(key, true);
  // A muted track needs no proof, so ann doesn't hold the call back, and bob's earlier proof still
  // counts while he is muted.
  proof.trackAdded(trackKey("ann", "mic"), { identity: "ann", isRemote: false, isMuted: true });
  expect(proof.security()).toBe("encrypted");
});
