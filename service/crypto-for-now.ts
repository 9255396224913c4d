/** Stands in for `src/crypto/pairing` until it is there. */
import { createHash } from "node:crypto";

export async function pairingFingerprint(publicKey: string): Promise<string> {
  const bytes = createHash("sha256").update(Buffer.from(publicKey, "base64")).digest();
  const groups = [0, 5, 10, 15, 20, 25].map((at) =>
    String(bytes.readUIntBE(at, 5) % 100_000).padStart(5, "0"),
  );
  return groups.join(" ");
}
