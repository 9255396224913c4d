/** The phone of a test's person: it approves a new browser by the code that the browser shows. */
import { Aes256Gcm, CipherSuite, DhkemX25519HkdfSha256, HkdfSha256 } from "@hpke/core";
import { fromBase64, toBase64, utf8 } from "../../contract/crypto/bytes";
import { importEncryptionPublicKey, importIdentitySigningKey } from "../../contract/crypto/device-keys";
import { PAIRING_INFO } from "../../contract/crypto/labels";
import { SIGNING_TEXTS, signText } from "../../contract/crypto/signed-texts";
import { request } from "./client";
import { expectOk, type Person } from "./people";

export async function approveFromPhone(origin: string, phone: Person, code: string): Promise<void> {
  const pairing = await expectOk(request(origin, "POST /v1/pairing/find", { code }, phone.token));
  const { pairingId, signingKey, encryptionKey, transferKey } = pairing;
  const text = SIGNING_TEXTS.deviceCert(phone.identityKey, signingKey, encryptionKey);
  const certificate = await signText(await importIdentitySigningKey(phone.seed), text);
  const approval = { certificate, ...(await sealSeed(phone.seed, transferKey, signingKey)) };
  await expectOk(request(origin, `POST /v1/pairing/${pairingId}/approve`, approval, phone.token));
}

/** Only the browser with the transfer key can open the seed, and only for the signing key that it showed. */
async function sealSeed(seed: Uint8Array, transferKey: string, signingKey: string) {
  const suite = new CipherSuite({
    kem: new DhkemX25519HkdfSha256(),
    kdf: new HkdfSha256(),
    aead: new Aes256Gcm(),
  });
  const recipientPublicKey = await importEncryptionPublicKey(fromBase64(transferKey));
  const sealing = { recipientPublicKey, info: utf8(PAIRING_INFO) };
  const { ct, enc } = await suite.seal(sealing, new Uint8Array(seed), fromBase64(signingKey));
  return { sealedIdentity: toBase64(new Uint8Array(ct)), sealedEnc: toBase64(new Uint8Array(enc)) };
}
