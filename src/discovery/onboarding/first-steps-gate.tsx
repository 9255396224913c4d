import type { ReactNode } from "react";
import { useAppState } from "../../application/state/engine-context";
import { RulesAgreeBar } from "../rules/rules-agree-bar";
import { OnboardingBar } from "./onboarding-bar";

/** What the user has to do before they can take part in a community. */
function useFirstStep(orgId: string | null): "rules" | "questions" | null {
  return useAppState(({ orgs }) => {
    const org = orgs.find(({ id }) => id === orgId);
    if (org?.rulesChannel?.mustAgree) return "rules";
    return org?.mustFinishOnboarding ? "questions" : null;
  });
}

interface FirstStepsGateProps {
  /** Null where nothing is asked. */
  orgId: string | null;
  /** The way to take part. */
  children?: ReactNode;
}

/** What comes first stands in the way until it is done. */
export function FirstStepsGate({ orgId, children }: FirstStepsGateProps) {
  const step = useFirstStep(orgId);
  if (orgId === null || step === null) return children;
  return step === "rules" ? <RulesAgreeBar orgId={orgId} /> : <OnboardingBar orgId={orgId} />;
}
