/** Takes this browser out of an account: at the service first, then here. */
import { normalizeEmail } from "../../../contract/accounts/account-rules";
import { deleteAccount } from "../api/account-api";
import { ApiError, type ApiOwner } from "../api/api";
import { removeDevice } from "../api/devices-api";
import { forgetPushSubscription } from "../notifications/push-registration";
import { errorMessageOr } from "../readable-error";
import type { LocalStore } from "../storage/local-store";
import { AccountSession } from "./account-session";
import { LeftoverError, SignOutUnconfirmedError } from "./errors";
import { eraseAccount } from "./saved-accounts";

/** What signing out needs of the account's engine. */
export interface SignedInEngine extends ApiOwner {
  readonly device: { readonly deviceId: string };
  readonly store: LocalStore;
  readonly session: { forget(): Promise<void> };
  /** While set, the engine ignores that its session ends. */
  setSigningOut(signingOut: boolean): void;
  /** Gives the service what only this device has. */
  handOver(): Promise<void>;
  stop(): void;
}

/**
 * Unless forced, it changes nothing here before the service has confirmed that the device is gone. Removing the
 * account from the directory, and the page, is left to the caller.
 */
export async function signOutDevice(engine: SignedInEngine, force = false): Promise<void> {
  if (!force) {
    await engine.handOver().catch((error) => {
      throw new SignOutUnconfirmedError(reasonOf(error), error);
    });
  }
  engine.setSigningOut(true);
  try {
    await Promise.race([removeDevice(engine, engine.device.deviceId), failAfter(LONGEST_WAIT_MS)]);
  } catch (error) {
    if (!force && !(await isUnknownToService(error, engine.session))) {
      engine.setSigningOut(false);
      throw new SignOutUnconfirmedError(reasonOf(error), error);
    }
  }
  engine.stop();
  // Should the stored tokens resist, they go with the database.
  await engine.session.forget().catch(() => {});
  await eraseAccountHere(engine);
}

/** Nobody has to stay because the service has stopped answering. */
const LONGEST_WAIT_MS = 15_000;

function failAfter(milliseconds: number): Promise<never> {
  return new Promise((_, reject) => {
    setTimeout(() => reject(new Error("No answer came in time")), milliseconds);
  });
}

/** Offline the host answers in the service's place, and its message would blame the service. */
function reasonOf(error: unknown): string {
  const isUnreachable = error instanceof ApiError && error.isUnreachable;
  return errorMessageOr(isUnreachable ? null : error, "Couldn't reach the server");
}

/**
 * Once the service has answered, the account is gone. Where this browser's copy resists, the error is a `LeftoverError`,
 * and `eraseLeftover` can be tried again. The session stays with the copy: at the next start the service refuses it,
 * and with that the copy goes, too.
 */
export async function deleteAccountAndErase(
  engine: SignedInEngine,
  password: string,
  email: string,
): Promise<void> {
  // The session ends with the account, and that may be heard of before the answer.
  engine.setSigningOut(true);
  try {
    await deleteAccount(engine, password, normalizeEmail(email));
  } catch (error) {
    engine.setSigningOut(false);
    throw error;
  }
  engine.stop();
  await eraseLeftover(engine);
}

/** What this browser still holds of an account that is deleted. */
export async function eraseLeftover(engine: Pick<SignedInEngine, "store">): Promise<void> {
  await eraseAccountHere(engine).catch((error) => {
    throw new LeftoverError(error);
  });
}

async function isUnknownToService(error: unknown, session: SignedInEngine["session"]): Promise<boolean> {
  if (!(error instanceof ApiError)) return false;
  if (error.status !== 401) return error.status === 404;
  // An expired token is refused too. While the session can still be renewed, that says nothing about the device.
  const isOpen = session instanceof AccountSession && (await session.restorable().catch(() => false));
  return !isOpen;
}

async function eraseAccountHere({ store }: Pick<SignedInEngine, "store">): Promise<void> {
  await eraseAccount(store);
  await forgetPushSubscription();
}
