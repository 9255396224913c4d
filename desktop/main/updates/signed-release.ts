/**
 * Proof of releases that the publisher signs himself. The update feed is one document, signed with a key that
 * the build pins; it names the only installer that may be downloaded and its digests. A checkpoint for each
 * channel keeps an old document from being served again.
 */
import { createHash, createPublicKey, verify } from "node:crypto";
import { createReadStream, existsSync, readFileSync } from "node:fs";
import { lstat } from "node:fs/promises";
import { net } from "electron";
import { DAY_MS, MINUTE_MS } from "../../../contract/time/durations";
import type { DesktopPreferences } from "../../shared/bridge";
import { replacePrivateFile } from "../private-file";

type Channel = DesktopPreferences["channel"];

export interface PinnedReleaseKey {
  /** The key's `keyFingerprint`. */
  keyId: string;
  /** Ed25519, PEM. */
  publicKey: string;
}

export interface ReleaseTrustOptions {
  keys: readonly PinnedReleaseKey[];
  appId: string;
  /** Where the checkpoints are kept. */
  checkpointFile: string;
}

export interface ReleaseArtifact {
  url: string;
  filename: string;
  size: number;
  /** Hexadecimal. */
  sha256: string;
  /** Base64, as the update library wants it. */
  sha512: string;
}

export interface SignedRelease {
  schema: 1;
  appId: string;
  platform: "win32";
  arch: "x64";
  channel: Channel;
  version: string;
  /** Higher is newer. */
  sequence: number;
  releasedAt: string;
  expiresAt: string;
  file: ReleaseArtifact;
}

/** The last accepted document of a channel. */
interface ReleaseCheckpoint {
  sequence: number;
  /** SHA-256 of the signed payload, whatever signatures surround it. */
  digest: string;
}

interface Expectations {
  keys: readonly PinnedReleaseKey[];
  appId: string;
  baseUrl: string;
  channel: Channel;
  checkpoint?: ReleaseCheckpoint | undefined;
  now?: number;
}

/** Stands before the payload in the signed text. The tool that signs releases uses the same bytes. */
export const RELEASE_LABEL = "vantro-signed-release-v1\n";

const MAX_ENVELOPE_BYTES = 131_072;
const MAX_PAYLOAD_BYTES = 65_536;
const MAX_INSTALLER_BYTES = 2 ** 31;
const MAX_KEYS = 4;
const FEED_TIMEOUT = 20_000;
const CLOCK_TOLERANCE = 5 * MINUTE_MS;
const LONGEST_VALIDITY = 180 * DAY_MS;

const ENVELOPE = ["payload", "signatures"] as const;
const SIGNATURE = ["keyId", "signature"] as const;
const RELEASE = [
  "schema",
  "appId",
  "platform",
  "arch",
  "channel",
  "version",
  "sequence",
  "releasedAt",
  "expiresAt",
  "file",
] as const;
const ARTIFACT = ["url", "filename", "size", "sha256", "sha512"] as const;

const VERSION = /^(0|[1-9]\d*)\.(0|[1-9]\d*)\.(0|[1-9]\d*)(-(beta|canary)\.(0|[1-9]\d*))?$/;
const INSTALLER_NAME = /^Vantro-[A-Za-z0-9._-]{1,120}\.exe$/;
const SHA256_HEX = /^[0-9a-f]{64}$/;

/** The folder of a channel's feed, for both kinds of update feed. */
export function feedFolder(updateOrigin: string, channel: Channel): string {
  return `${updateOrigin.replace(/\/*$/, "/")}windows/${channel}/`;
}

/** The signed releases of one channel. */
export class SignedReleaseTrust {
  private accepted: { raw: string; release: SignedRelease } | null = null;

  constructor(
    private readonly options: ReleaseTrustOptions,
    private readonly baseUrl: string,
    private readonly channel: Channel,
  ) {
    const { keys } = options;
    const pinned = keys.length >= 1 && keys.length <= MAX_KEYS;
    if (!pinned || keys.some((key) => keyFingerprint(key.publicKey) !== key.keyId)) {
      throw new Error("Missing or invalid pinned release keys");
    }
    if (!plainHttpsUrl(baseUrl)) throw new Error("Update feed requires an approved HTTPS URL");
  }

  checkpoint(): ReleaseCheckpoint | undefined {
    const checkpoints = this.checkpoints();
    if (!Object.hasOwn(checkpoints, this.channel)) return undefined;
    const checkpoint = checkpoints[this.channel];
    if (!isCheckpoint(checkpoint)) throw new Error("Invalid release replay-protection state");
    return checkpoint;
  }

  /** Downloads and accepts the channel's current document. */
  async fetchRelease(): Promise<SignedRelease> {
    const response = await net.fetch(`${feedFolder(this.baseUrl, this.channel)}release.json`, {
      redirect: "error",
      cache: "no-store",
      headers: { accept: "application/json" },
      signal: AbortSignal.timeout(FEED_TIMEOUT),
    });
    const announced = Number(response.headers.get("content-length"));
    if (!response.ok || !response.body || announced > MAX_ENVELOPE_BYTES) {
      await response.body?.cancel();
      throw new Error("Authenticated update feed is unavailable");
    }
    return this.accept(await readEnvelope(response.body));
  }

  /** From here on the channel refuses older documents, also after a restart. */
  accept(raw: string): SignedRelease {
    const { release, digest } = this.verify(raw);
    const checkpoint: ReleaseCheckpoint = { sequence: release.sequence, digest };
    const checkpoints = { ...this.checkpoints(), [this.channel]: checkpoint };
    replacePrivateFile(this.options.checkpointFile, JSON.stringify(checkpoints));
    this.accepted = { raw, release };
    return release;
  }

  /** The accepted release; it is verified at each use, since it may have expired or been overtaken. */
  get release(): SignedRelease {
    if (!this.accepted) throw new Error("No authenticated update has been checked");
    this.verify(this.accepted.raw);
    return this.accepted.release;
  }

  /** Answers null when the file is the accepted release's installer, else the problem. */
  async verifyFile(filename: string): Promise<string | null> {
    try {
      const { file } = this.release;
      const before = await lstat(filename);
      if (!before.isFile() || before.size !== file.size) {
        return "Update size does not match the signed release";
      }
      const sha256 = createHash("sha256");
      const sha512 = createHash("sha512");
      for await (const chunk of createReadStream(filename)) {
        sha256.update(chunk);
        sha512.update(chunk);
      }
      const after = await lstat(filename);
      const genuine =
        after.size === before.size &&
        after.mtimeMs === before.mtimeMs &&
        sha256.digest("hex") === file.sha256 &&
        sha512.digest("base64") === file.sha512;
      return genuine ? null : "Update bytes do not match the signed release";
    } catch {
      return "The update could not be authenticated with a pinned release key";
    }
  }

  private verify(raw: string) {
    const { keys, appId } = this.options;
    const { baseUrl, channel } = this;
    return verifyReleaseEnvelope(raw, { keys, appId, baseUrl, channel, checkpoint: this.checkpoint() });
  }

  private checkpoints(): Record<string, unknown> {
    const { checkpointFile } = this.options;
    if (!existsSync(checkpointFile)) return {};
    const checkpoints: unknown = JSON.parse(readFileSync(checkpointFile, "utf8"));
    if (!isRecord(checkpoints)) throw new Error("Invalid release replay-protection state");
    return checkpoints;
  }
}

async function readEnvelope(body: ReadableStream<Uint8Array>): Promise<string> {
  const chunks: Uint8Array[] = [];
  let size = 0;
  // Leaving the loop early cancels the stream.
  for await (const chunk of body) {
    size += chunk.length;
    if (size > MAX_ENVELOPE_BYTES) throw new Error("Release envelope exceeds the size limit");
    chunks.push(chunk);
  }
  return Buffer.concat(chunks).toString();
}

/** Fails unless a pinned key signed the document and it fits this app, this channel and this moment. */
export function verifyReleaseEnvelope(
  raw: string,
  expected: Expectations,
): { release: SignedRelease; digest: string } {
  const payload = authenticatedPayload(raw, expected.keys);
  const release = readRelease(payload, expected);
  const digest = createHash("sha256").update(payload).digest("hex");
  const { checkpoint } = expected;
  const replayed =
    checkpoint &&
    (release.sequence < checkpoint.sequence ||
      (release.sequence === checkpoint.sequence && digest !== checkpoint.digest));
  if (replayed) throw new Error("Replayed or conflicting release metadata");
  return { release, digest };
}

function authenticatedPayload(raw: string, keys: readonly PinnedReleaseKey[]): Buffer {
  if (Buffer.byteLength(raw) > MAX_ENVELOPE_BYTES) throw new Error("Release envelope exceeds the size limit");
  const envelope = members(JSON.parse(raw), ENVELOPE, "Invalid signed release");
  const payload = base64(envelope.payload);
  const { signatures } = envelope;
  const sound = Array.isArray(signatures) && signatures.length >= 1 && signatures.length <= MAX_KEYS;
  if (payload.length > MAX_PAYLOAD_BYTES || !sound) throw new Error("Invalid signed release");

  const signedText = Buffer.concat([Buffer.from(RELEASE_LABEL), payload]);
  // Every entry is read: a malformed one refuses the document even beside a good one.
  const good = signatures.filter((signature) => isSignedBy(keys, signature, signedText));
  if (good.length === 0) throw new Error("Release signature is missing or untrusted");
  return payload;
}

function isSignedBy(keys: readonly PinnedReleaseKey[], entry: unknown, signedText: Buffer): boolean {
  const { keyId, signature } = members(entry, SIGNATURE, "Invalid signed release signature");
  const pinned = keys.find((key) => key.keyId === keyId);
  if (!pinned) return false;
  if (keyFingerprint(pinned.publicKey) !== pinned.keyId) {
    throw new Error("Configured release key fingerprint does not match");
  }
  return verify(null, signedText, pinned.publicKey, base64(signature, 64));
}

function readRelease(payload: Buffer, expected: Expectations): SignedRelease {
  const document: Record<string, unknown> = members(
    JSON.parse(payload.toString()),
    RELEASE,
    "Invalid signed release payload",
  );
  const target = {
    schema: 1,
    appId: expected.appId,
    platform: "win32",
    arch: "x64",
    channel: expected.channel,
  } as const;
  if (Object.entries(target).some(([name, value]) => document[name] !== value)) {
    throw new Error("Release is for another application, platform or channel");
  }
  const { version, sequence, releasedAt, expiresAt } = document;
  const sound = typeof version === "string" && VERSION.test(version);
  if (!sound || (expected.channel === "stable" && version.includes("-"))) {
    throw new Error("Invalid release version");
  }
  if (!isWholeNumber(sequence, 1) || typeof releasedAt !== "string" || typeof expiresAt !== "string") {
    throw new Error("Invalid release freshness fields");
  }
  if (!isCurrent(Date.parse(releasedAt), Date.parse(expiresAt), expected.now ?? Date.now())) {
    throw new Error("Release is expired or has invalid timestamps");
  }
  const file = readArtifact(document.file, version, expected.baseUrl);
  return { ...target, version, sequence, releasedAt, expiresAt, file };
}

/** A time that could not be parsed is NaN and fails its comparison. */
function isCurrent(releasedAt: number, expiresAt: number, now: number): boolean {
  const validity = expiresAt - releasedAt;
  return (
    releasedAt <= now + CLOCK_TOLERANCE && expiresAt > now && validity > 0 && validity <= LONGEST_VALIDITY
  );
}

function readArtifact(value: unknown, version: string, baseUrl: string): ReleaseArtifact {
  const { url, filename, size, sha256, sha512 } = members(value, ARTIFACT, "Invalid release artifact");
  if (
    !(typeof filename === "string" && INSTALLER_NAME.test(filename)) ||
    !(isWholeNumber(size, 1) && size <= MAX_INSTALLER_BYTES) ||
    !(typeof sha256 === "string" && SHA256_HEX.test(sha256))
  ) {
    throw new Error("Invalid release artifact fields");
  }
  const digest = base64(sha512, 64).toString("base64");
  if (typeof url !== "string") throw new Error("Invalid release artifact URL");
  if (!isApprovedDownload(url, filename, version, baseUrl)) {
    throw new Error("Release artifact URL is outside the approved HTTPS download origin");
  }
  return { url, filename, size, sha256, sha512: digest };
}

function isApprovedDownload(address: string, filename: string, version: string, baseUrl: string): boolean {
  const url = plainHttpsUrl(address);
  if (!url || url.origin !== new URL(baseUrl).origin) return false;
  const { pathname } = url;
  const lastSegment = pathname.slice(pathname.lastIndexOf("/") + 1);
  return (
    pathname.startsWith("/downloads/windows/") &&
    pathname.includes(`/${version}/`) &&
    percentDecoded(lastSegment) === filename
  );
}

function percentDecoded(segment: string): string | null {
  try {
    return decodeURIComponent(segment);
  } catch {
    return null;
  }
}

/** The URL when it is HTTPS and has neither user, query nor fragment. */
function plainHttpsUrl(address: string): URL | null {
  if (!URL.canParse(address)) return null;
  const url = new URL(address);
  const plain = !url.username && !url.password && !url.search && !url.hash;
  return plain && url.protocol === "https:" ? url : null;
}

/** Hexadecimal SHA-256 of the key in its standard encoding. */
export function keyFingerprint(publicKey: string): string {
  const key = createPublicKey(publicKey);
  if (key.asymmetricKeyType !== "ed25519") throw new Error("Release key must use Ed25519");
  return createHash("sha256")
    .update(key.export({ type: "spki", format: "der" }))
    .digest("hex");
}

/** Decodes only the one canonical spelling of the bytes, so that a signed document has a single form. */
export function base64(value: unknown, bytes?: number): Buffer {
  if (typeof value === "string" && /^[A-Za-z0-9+/]+={0,2}$/.test(value)) {
    const decoded = Buffer.from(value, "base64");
    if (decoded.toString("base64") === value && (bytes ?? decoded.length) === decoded.length) return decoded;
  }
  throw new Error("Invalid signed release encoding");
}

/** Reads an object that must have exactly the named members. */
function members<Name extends string>(
  value: unknown,
  names: readonly Name[],
  problem: string,
): Record<Name, unknown> {
  if (!isRecord(value)) throw new Error(problem);
  if (Object.keys(value).length !== names.length || !names.every((name) => Object.hasOwn(value, name))) {
    throw new Error("Invalid signed release structure");
  }
  return value;
}

function isRecord(value: unknown): value is Record<string, unknown> {
  return typeof value === "object" && value !== null && !Array.isArray(value);
}

function isCheckpoint(value: unknown): value is ReleaseCheckpoint {
  return (
    isRecord(value) &&
    Number.isSafeInteger(value.sequence) &&
    typeof value.digest === "string" &&
    SHA256_HEX.test(value.digest)
  );
}

function isWholeNumber(value: unknown, least: number): value is number {
  return typeof value === "number" && Number.isSafeInteger(value) && value >= least;
}
