/*
 * Tests release verification from the outside in: first the signed envelope, then the fields of
 * the document inside it, then the trust that remembers accepted releases in a checkpoint file and
 * uses them to check downloads. Documents are signed during the test, so a case can break one
 * thing and leave the rest valid. In the last group every call of `trust` makes a new object, and
 * only the checkpoint file connects them, as it would across restarts. Network answers come from a
 * mocked `net.fetch`.
 */
import { generateKeyPairSync } from "node:crypto";
import { readFileSync, statSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { net } from "electron";
import { afterEach, beforeEach, describe, expect, test, vi } from "vitest";
import { temporaryFolder } from "../../testing/files";
import { APP_ID, INSTALLER, Publisher, releaseDocument, UPDATE_ORIGIN } from "../../testing/signed-releases";
import { keyFingerprint, RELEASE_LABEL, SignedReleaseTrust, verifyReleaseEnvelope } from "./signed-release";

const publisher = new Publisher();
/**
 * Signs just as correctly as `publisher`, but its key isn't among the expected ones.
 */
const stranger = new Publisher();
const expected = {
  keys: [publisher.key],
  appId: APP_ID,
  baseUrl: UPDATE_ORIGIN,
  channel: "stable",
} as const;

const ENCODING = "Invalid signed release encoding";
const STRUCTURE = "Invalid signed release structure";
const URL_PROBLEM = "Release artifact URL is outside the approved HTTPS download origin";

test("the label that every release signature covers never changes", () => {
  // Written out instead of derived, so that a changed constant fails here. Signatures made with
  // the old label would no longer verify. The 24 characters and the line break make 25 bytes.
  expect(RELEASE_LABEL).toBe("vantro-signed-release-v1\n");
  expect(Buffer.byteLength(RELEASE_LABEL, "ascii")).toBe(25);
});

describe("the envelope", () => {
  const good = publisher.envelope(releaseDocument());
  const [signature] = good.signatures;
  // An Ed25519 signature has 64 bytes, which is 88 characters of base64 ending in `==`; 86 remain.
  const unpadded = (text = "") => text.replace(/=+$/, "");
  const withSignature = (text: string) => ({ ...good, signatures: [{ ...signature, signature: text }] });

  test("needs one good signature; entries of unknown keys are never decoded", () => {
    // `!` isn't base64, so decoding this entry would end in an encoding error. The envelope passes
    // because the key id is looked up first.
    const unknown = { keyId: "0".repeat(64), signature: "!" };
    const raw = JSON.stringify({ ...good, signatures: [unknown, signature] });
    expect(verifyReleaseEnvelope(raw, expected).release).toEqual(
      JSON.parse(Buffer.from(good.payload, "base64").toString()),
    );
  });

  // Some cases carry a good signature and must fail all the same. Five copies of it are too many,
  // and a malformed entry beside it spoils the whole envelope. The short one has 63 bytes, which
  // encode without padding, so its length is the only thing wrong. In the last case the two quotes
  // of the JSON string bring 131,072 characters to 131,074, over the limit.
  test.each<[string, unknown, string]>([
    ["a list", [], "Invalid signed release"],
    ["a further member", { ...good, note: "" }, STRUCTURE],
    ["no signature", { ...good, signatures: [] }, "Invalid signed release"],
    ["five signatures", { ...good, signatures: Array(5).fill(signature) }, "Invalid signed release"],
    ["a signature that is text", { ...good, signatures: ["x"] }, "Invalid signed release signature"],
    ["an unpadded signature", withSignature(unpadded(signature?.signature)), ENCODING],
    [
      "a short signature beside a good one",
      { ...good, signatures: [signature, { ...signature, signature: Buffer.alloc(63).toString("base64") }] },
      ENCODING,
    ],
    [
      "another payload",
      { ...good, payload: publisher.envelope(releaseDocument({ sequence: 8 })).payload },
      "Release signature is missing or untrusted",
    ],
    [
      "a stranger's signature",
      stranger.envelope(releaseDocument()),
      "Release signature is missing or untrusted",
    ],
    [
      "a stranger's signature under a pinned key's name",
      withSignature(stranger.envelope(releaseDocument()).signatures[0]?.signature ?? ""),
      "Release signature is missing or untrusted",
    ],
    ["over 128 KiB", "x".repeat(131_072), "Release envelope exceeds the size limit"],
  ])("is refused with %s", (_case, envelope, problem) => {
    // An `Error` is compared by its whole message, a string only by a part of it. That matters
    // here, since "Invalid signed release" is also the beginning of other messages.
    expect(() => verifyReleaseEnvelope(JSON.stringify(envelope), expected)).toThrow(new Error(problem));
  });

  test("isn't trusted through a key that doesn't match its pinned fingerprint", () => {
    // The id is the one that the envelope names, so the lookup succeeds; only recomputing the
    // fingerprint from the key reveals the mismatch.
    const keys = [{ keyId: publisher.key.keyId, publicKey: stranger.key.publicKey }];
    expect(() => verifyReleaseEnvelope(JSON.stringify(good), { ...expected, keys })).toThrow(
      "Configured release key fingerprint does not match",
    );
  });
});

describe("the signed document", () => {
  const { file } = releaseDocument();
  const withFile = (changes: object) => ({ file: { ...file, ...changes } });
  const download = (path: string) =>
    withFile({ url: `https://updates.vantro.example/downloads/windows/${path}` });

  // Several values sit just past a limit: 2 ** 53 is the first integer that is no longer safe, and
  // the size is one byte over 2 GiB. The address with `../` resolves to `/downloads/1.2.3/`,
  // outside the `windows` folder. `%E0%A4%A` ends in half an escape, and the decoding error has to
  // come out as the usual URL problem.
  test.each<[string, Record<string, unknown>, string]>([
    ["a further member", { note: "" }, STRUCTURE],
    ["another app", { appId: "app.other" }, "Release is for another application, platform or channel"],
    ["another channel", { channel: "beta" }, "Release is for another application, platform or channel"],
    ["a leading zero", { version: "01.2.3" }, "Invalid release version"],
    ["a beta version on stable", { version: "1.2.3-beta.1" }, "Invalid release version"],
    ["no whole sequence", { sequence: 7.5 }, "Invalid release freshness fields"],
    ["an unsafe sequence", { sequence: 2 ** 53 }, "Invalid release freshness fields"],
    ["no file", { file: null }, "Invalid release artifact"],
    ["a further member of the file", withFile({ note: "" }), STRUCTURE],
    ["a path as file name", withFile({ filename: "Vantro-../a.exe" }), "Invalid release artifact fields"],
    ["more than 2 GiB", withFile({ size: 2 ** 31 + 1 }), "Invalid release artifact fields"],
    ["a short digest", withFile({ sha512: "AAAA" }), ENCODING],
    ["a URL that is none", withFile({ url: "Vantro-1.2.3.exe" }), URL_PROBLEM],
    ["another port", withFile({ url: file.url.replace(".example", ".example:444") }), URL_PROBLEM],
    ["plain HTTP", withFile({ url: file.url.replace("https", "http") }), URL_PROBLEM],
    ["a query", withFile({ url: `${file.url}?a` }), URL_PROBLEM],
    ["a folder outside", download("../1.2.3/Vantro-1.2.3.exe"), URL_PROBLEM],
    ["another version's folder", download("1.2.2/Vantro-1.2.3.exe"), URL_PROBLEM],
    ["another file's address", download("1.2.3/Vantro-1.2.4.exe"), URL_PROBLEM],
    ["an address that can't be decoded", download("1.2.3/%E0%A4%A"), URL_PROBLEM],
  ])("is refused with %s", (_case, changes, problem) => {
    // The changes go in before signing, so the signature is good and the refusal must come from
    // the content.
    const raw = publisher.publish(releaseDocument(changes));
    expect(() => verifyReleaseEnvelope(raw, expected)).toThrow(new Error(problem));
  });

  test("may name a beta version on the beta channel, and its file in another spelling", () => {
    // `%56` is an encoded `V`, so the last part decodes to `Vantro-1.2.3.exe`. The folder has to
    // carry the full beta version.
    const encoded = download("1.2.3-beta.1/%56antro-1.2.3.exe");
    const raw = publisher.publish(releaseDocument({ channel: "beta", version: "1.2.3-beta.1", ...encoded }));
    const { release } = verifyReleaseEnvelope(raw, { ...expected, channel: "beta" });
    expect(release.version).toBe("1.2.3-beta.1");
  });

  const MINUTE = 60_000;
  const DAY = 1440 * MINUTE;
  // The numbers are offsets from now in milliseconds. A release time slightly in the future is
  // tolerated, for clocks that disagree: 4 minutes pass, 6 don't. A lifetime of exactly 180 days
  // passes and one millisecond more doesn't. An expiry equal to now already counts as expired.
  test.each([
    ["published 4 minutes ahead", 4 * MINUTE, 10 * MINUTE, true],
    ["published 6 minutes ahead", 6 * MINUTE, 10 * MINUTE, false],
    ["valid for 180 days", 0, 180 * DAY, true],
    ["valid for longer", 0, 180 * DAY + 1, false],
    ["expired this moment", -DAY, 0, false],
    ["expired before it was published", 4 * MINUTE, 3 * MINUTE, false],
    ["without a time that can be read", Number.NaN, DAY, false],
  ])("%s", (_case, releasedAt, expiresAt, accepted) => {
    // The verifier gets this same moment. With its own clock, the cases that lie exactly on a
    // limit would depend on how fast the test runs.
    const now = Date.now();
    const time = (offset: number) => (Number.isNaN(offset) ? "soon" : new Date(now + offset).toISOString());
    const times = { releasedAt: time(releasedAt), expiresAt: time(expiresAt) };
    const read = () => verifyReleaseEnvelope(publisher.publish(releaseDocument(times)), { ...expected, now });
    if (accepted) expect(read().release).toMatchObject(times);
    else expect(read).toThrow("Release is expired or has invalid timestamps");
  });
});

describe("trust in a channel's releases", () => {
  let folder: string;
  let checkpointFile: string;
  beforeEach(() => {
    folder = temporaryFolder();
    checkpointFile = join(folder, "profile", "update-trust.json");
  });
  // Runs after a failed test too, so a faked date can't leak into the next one.
  afterEach(() => {
    vi.useRealTimers();
  });

  // Reads `checkpointFile` when called, so a test may point it elsewhere first. Passing
  // `undefined` for the keys selects the default.
  const trust = (channel: "stable" | "beta" = "stable", keys = [publisher.key], origin = UPDATE_ORIGIN) =>
    new SignedReleaseTrust({ keys, appId: APP_ID, checkpointFile }, origin, channel);
  const saved = () => JSON.parse(readFileSync(checkpointFile, "utf8"));

  test("moves forward only, across restarts, and each channel by itself", () => {
    const seven = releaseDocument();
    // Beta goes far ahead first. If the channels shared one counter, stable's sequence 7 would
    // then be refused as a replay.
    trust("beta").accept(publisher.publish(releaseDocument({ channel: "beta", sequence: 90 })));
    trust().accept(publisher.publish(seven));
    expect(statSync(checkpointFile).mode & 0o777).toBe(0o600);
    const before = saved();
    expect(before).toMatchObject({ beta: { sequence: 90 }, stable: { sequence: 7 } });

    const replayed = "Replayed or conflicting release metadata";
    expect(() => trust().accept(publisher.publish({ ...seven, sequence: 6 }))).toThrow(replayed);
    // Same sequence 7, other content: the number alone would let it pass, so the checkpoint must
    // also tell documents apart.
    const conflicting = { ...seven, releasedAt: new Date(Date.now() - 3_600_000).toISOString() };
    expect(() => trust().accept(publisher.publish(conflicting))).toThrow(replayed);
    expect(saved()).toEqual(before);
    // The very same document may be accepted again; otherwise a second check for updates would
    // fail until a newer release appears.
    expect(trust().accept(publisher.publish(seven)).sequence).toBe(7);
    trust().accept(publisher.publish({ ...seven, sequence: 8 }));
    expect(saved()).toMatchObject({ beta: before.beta, stable: { sequence: 8 } });
  });

  // The last two are readable JSON with a broken entry: one lacks the digest, the other has a
  // sequence that isn't whole.
  test.each(["null", "[]", '{"stable":{"sequence":1}}', '{"stable":{"sequence":1.5,"digest":"00"}}'])(
    "ends with a damaged checkpoint: %s",
    (text) => {
      checkpointFile = join(folder, "update-trust.json");
      writeFileSync(checkpointFile, text);
      const accept = () => trust().accept(publisher.publish(releaseDocument()));
      expect(accept).toThrow("Invalid release replay-protection state");
      // The damaged file must stay as it was. Starting afresh would forget the highest sequence
      // and let older releases in again.
      expect(readFileSync(checkpointFile, "utf8")).toBe(text);
    },
  );

  test("ends when the accepted release expires or is overtaken", async () => {
    const installer = join(folder, "Vantro.exe");
    writeFileSync(installer, INSTALLER);
    const stable = trust();
    expect(() => stable.release).toThrow("No authenticated update has been checked");
    stable.accept(publisher.publish(releaseDocument()));
    expect(await stable.verifyFile(installer)).toBeNull();

    const untrusted = "The update could not be authenticated with a pinned release key";
    // Only `Date` is faked, so timers and file access go on working while the accepted release
    // expires.
    vi.useFakeTimers({ now: Date.now() + 31 * 86_400_000, toFake: ["Date"] });
    expect(await stable.verifyFile(installer)).toBe(untrusted);
    vi.useRealTimers();
    // Another instance moves the checkpoint to 8 while `stable` still holds 7. The clock is real
    // again, so expiry can't be the reason for the refusal.
    trust().accept(publisher.publish(releaseDocument({ sequence: 8 })));
    expect(await stable.verifyFile(installer)).toBe(untrusted);
  });

  test("covers no file but the release's own", async () => {
    const stable = trust();
    stable.accept(publisher.publish(releaseDocument()));
    const check = async (bytes: Buffer) => {
      writeFileSync(join(folder, "Vantro.exe"), bytes);
      return stable.verifyFile(join(folder, "Vantro.exe"));
    };
    const changed = Buffer.from(INSTALLER);
    // Flips one bit and keeps the length, so the size check passes and the digest has to catch it.
    changed.writeUInt8(changed.readUInt8(20) ^ 1, 20);
    expect(await check(changed)).toBe("Update bytes do not match the signed release");
    expect(await check(Buffer.concat([INSTALLER, Buffer.alloc(1)]))).toBe(
      "Update size does not match the signed release",
    );
    expect(await stable.verifyFile(folder)).toBe("Update size does not match the signed release");
    expect(await stable.verifyFile(join(folder, "none.exe"))).toBe(
      "The update could not be authenticated with a pinned release key",
    );
  });

  test("can't be built on unfit keys or an unfit origin", () => {
    const invalid = "Missing or invalid pinned release keys";
    expect(() => trust("stable", [])).toThrow(invalid);
    // Five copies of a valid key: it is their number that is refused.
    expect(() => trust("stable", Array(5).fill(publisher.key))).toThrow(invalid);
    expect(() => trust("stable", [{ ...publisher.key, keyId: stranger.key.keyId }])).toThrow(invalid);
    const rsa = generateKeyPairSync("rsa", { modulusLength: 2048 }).publicKey;
    expect(() => keyFingerprint(rsa.export({ type: "spki", format: "pem" }).toString())).toThrow(
      "Release key must use Ed25519",
    );
    // One flaw each: plain HTTP, a user name, a query, and no URL at all.
    for (const origin of [
      "http://updates.example",
      "https://me@updates.example",
      "https://a.example/?b",
      "",
    ]) {
      expect(() => trust("stable", undefined, origin)).toThrow("Update feed requires an approved HTTPS URL");
    }
  });

  describe("fetching the feed", () => {
    const answer = (response: Response) => vi.mocked(net.fetch).mockResolvedValueOnce(response);

    test("reads the channel's document without cache or redirects", async () => {
      answer(new Response(publisher.publish(releaseDocument({ channel: "beta" }))));
      // The slash at the end of the origin must not be doubled in the address below.
      const beta = trust("beta", undefined, `${UPDATE_ORIGIN}/`);
      expect(await beta.fetchRelease()).toEqual(beta.release);
      expect(net.fetch).toHaveBeenLastCalledWith(
        "https://updates.vantro.example/desktop-updates/windows/beta/release.json",
        expect.objectContaining({ redirect: "error", cache: "no-store" }),
      );
    });

    test("stops reading a document that grows too large", async () => {
      const cancel = vi.fn();
      // This stream never ends by itself. The third chunk brings it to 150,000 bytes, over the
      // limit of 131,072, and the reader must then cancel it instead of just leaving it open.
      const pull = (controller: ReadableStreamDefaultController) =>
        controller.enqueue(new Uint8Array(50_000));
      answer(new Response(new ReadableStream({ pull, cancel })));
      await expect(trust().fetchRelease()).rejects.toThrow("Release envelope exceeds the size limit");
      expect(cancel).toHaveBeenCalledOnce();
    });

    // The last answer announces one byte more than 128 KiB but holds only two, so it is refused by
    // its header and with another message than a body that really grows too large.
    test.each([
      ["a failure", new Response("{}", { status: 503 })],
      ["no body", new Response(null, { status: 204 })],
      ["a large announcement", new Response("{}", { headers: { "content-length": "131073" } })],
    ])("refuses %s", async (_case, response) => {
      answer(response);
      await expect(trust().fetchRelease()).rejects.toThrow("Authenticated update feed is unavailable");
    });
  });
});
