/**
 * Whoever resets a password or confirms an address is given a proof, which goes with their next sign-in: the guesses of
 * strangers, who are faster than anybody types, aren't counted against them.
 */
import { digest, matchesDigest, newToken } from "../secrets";
import type { Service } from "../service";
import type { AccountRecord } from "./records";

const LIFETIME_MS = 60 * 60_000;
/** After the sign-in. Its answer may be lost, and the client asks again. */
const REPEATED_WITHIN_MS = 60_000;

/** Takes the place of an earlier one. */
export function newOwnerProof(service: Service, accountId: string): string {
  const proof = newToken();
  const ownerProof = { digest: digest(proof), expiresAt: service.now() + LIFETIME_MS };
  service.accounts.update(accountId, { ownerProof });
  return proof;
}

export function isOwnerProof(
  service: Service,
  { ownerProof }: AccountRecord,
  proof: string | undefined,
): boolean {
  if (!ownerProof || proof === undefined || ownerProof.expiresAt <= service.now()) return false;
  return matchesDigest(proof, ownerProof.digest);
}

/** Once it has opened a session. */
export function endOwnerProof(service: Service, accountId: string, proof: string | undefined): void {
  const account = service.accounts.get(accountId);
  if (!account?.ownerProof || !isOwnerProof(service, account, proof)) return;
  const expiresAt = Math.min(account.ownerProof.expiresAt, service.now() + REPEATED_WITHIN_MS);
  service.accounts.note({ ...account, ownerProof: { ...account.ownerProof, expiresAt } });
}
