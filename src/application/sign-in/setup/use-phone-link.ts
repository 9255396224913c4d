/** The course of a phone link: a code for the phone, the wait for its approval, and this browser's enrolment. */
import { useEffect, useEffectEvent, useState } from "react";
import { PairingError, pairingFingerprint } from "../../../../contract/crypto/pairing";
import { authErrorText } from "../../account/auth-error-text";
import { addDeviceWithSeed } from "../../account/keys/enrolment";
import {
  type ApprovedPairing,
  type PairingSession,
  pollPairing,
  startPairing,
} from "../../account/keys/phone-link";
import type { SetupWayProps } from "./setup-way";

const PAIRING_POLL_MS = 2000;

export type PhoneLink =
  | { phase: "starting" | "expired" | "finishing" }
  /** The fingerprint is this browser's, for comparing it with the one on the phone. */
  | { phase: "waiting"; code: string; fingerprint: string }
  | { phase: "error"; message: string };

export function usePhoneLink(props: SetupWayProps): { link: PhoneLink; startAgain: () => void } {
  const [attempt, setAttempt] = useState(0);
  const [link, setLink] = useState<PhoneLink>({ phase: "starting" });

  const run = useEffectEvent(async (ended: AbortSignal) => {
    const show = (next: PhoneLink) => {
      if (!ended.aborted) setLink(next);
    };
    show({ phase: "starting" });
    try {
      const pairing = await startPairing(props.creds.base, props.deviceName);
      const fingerprint = await pairingFingerprint(pairing.keys.signingPublic);
      show({ phase: "waiting", code: pairing.code, fingerprint });
      const approval = await waitForApproval(props.creds.base, pairing, ended);
      show({ phase: approval ? "finishing" : "expired" });
      if (approval) await enroll(props, pairing, approval, ended);
    } catch (error) {
      show({ phase: "error", message: authErrorText(error) });
    }
  });
  // biome-ignore lint/correctness/useExhaustiveDependencies: each attempt is a link of its own
  useEffect(() => {
    const ending = new AbortController();
    void run(ending.signal);
    return () => ending.abort();
  }, [attempt]);

  return { link, startAgain: () => setAttempt((last) => last + 1) };
}

/** Null when the code has run out, or the link was given up. */
async function waitForApproval(
  base: string,
  pairing: PairingSession,
  ended: AbortSignal,
): Promise<ApprovedPairing | null> {
  for (;;) {
    await pause(PAIRING_POLL_MS, ended);
    if (ended.aborted) return null;
    const answer = await pollPairing(base, pairing).catch((error) => {
      if (error instanceof PairingError) throw error;
      // The code stays good while the network is away.
      return null;
    });
    if (answer?.status === "approved") return answer;
    if (answer?.status === "expired") return null;
  }
}

async function enroll(
  { creds, account, deviceName, password, onEnrolled }: SetupWayProps,
  { keys }: PairingSession,
  { seed }: ApprovedPairing,
  ended: AbortSignal,
): Promise<void> {
  if (ended.aborted) {
    seed.fill(0);
    return;
  }
  const enrolled = addDeviceWithSeed(creds, account, seed, deviceName, keys, password);
  const { device } = await enrolled.finally(() => seed.fill(0));
  if (!ended.aborted) await onEnrolled(device);
}

function pause(milliseconds: number, ended: AbortSignal): Promise<void> {
  return new Promise((resolve) => {
    const finish = () => {
      clearTimeout(timer);
      ended.removeEventListener("abort", finish);
      resolve();
    };
    const timer = setTimeout(finish, milliseconds);
    ended.addEventListener("abort", finish);
  });
}
