/** Update documents for tests, signed with a fresh key as the publisher's own tool would. */
import { createHash, generateKeyPairSync, sign } from "node:crypto";
import { type PinnedReleaseKey, RELEASE_LABEL, type SignedRelease } from "../main/updates/signed-release";

export const UPDATE_ORIGIN = "https://updates.vantro.example/desktop-updates";
export const APP_ID = "app.vantro.desktop";
export const INSTALLER = Buffer.from("MZ: the installer of version 1.2.3");

interface Envelope {
  /**
   * Base64 of the JSON's bytes, so that whoever checks the signature has exactly the bytes that
   * were signed.
   */
  payload: string;
  signatures: { keyId: string; signature: string }[];
}

/** A release that was published a minute ago, for the file `INSTALLER`. */
export function releaseDocument(changes: Record<string, unknown> = {}): SignedRelease {
  // The spread is shallow: a change to `file` replaces the whole object, so it has to bring its
  // own size and hashes.
  return {
    schema: 1,
    appId: APP_ID,
    platform: "win32",
    arch: "x64",
    channel: "stable",
    version: "1.2.3",
    sequence: 7,
    releasedAt: new Date(Date.now() - 60_000).toISOString(),
    expiresAt: new Date(Date.now() + 30 * 86_400_000).toISOString(),
    file: {
      url: "https://updates.vantro.example/downloads/windows/1.2.3/Vantro-1.2.3.exe",
      filename: "Vantro-1.2.3.exe",
      size: INSTALLER.length,
      sha256: createHash("sha256").update(INSTALLER).digest("hex"),
      sha512: createHash("sha512").update(INSTALLER).digest("base64"),
    },
    ...changes,
  };
}

export class Publisher {
  private readonly pair = generateKeyPairSync("ed25519");
  /**
   * Reads `pair`, so it must stay below it: fields are set in the order they are written.
   */
  readonly key: PinnedReleaseKey = {
    keyId: createHash("sha256")
      .update(this.pair.publicKey.export({ type: "spki", format: "der" }))
      .digest("hex"),
    publicKey: this.pair.publicKey.export({ type: "spki", format: "pem" }).toString(),
  };

  envelope(release: unknown): Envelope {
    const payload = Buffer.from(JSON.stringify(release));
    // Ed25519 has its own hashing, hence the `null` algorithm. The label is signed in front of the
    // payload but isn't sent, so a checker has to put the same label there itself.
    const signature = sign(null, Buffer.concat([Buffer.from(RELEASE_LABEL), payload]), this.pair.privateKey);
    return {
      payload: payload.toString("base64"),
      signatures: [{ keyId: this.key.keyId, signature: signature.toString("base64") }],
    };
  }

  /**
   * Takes `unknown`, so a test can also sign a malformed document.
   */
  publish(release: unknown): string {
    return JSON.stringify(this.envelope(release));
  }
}
