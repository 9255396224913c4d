/** Greets somebody who has just joined: first with the rules, if they have to agree to them, then with the questions. */
import { useState } from "react";
import { useAppState } from "../../application/state/engine-context";
import RulesDialog from "../rules/rules-dialog";
import { asksQuestions } from "./first-steps";
import OnboardingRunner from "./onboarding-runner";

interface FirstStepsDialogProps {
  orgId: string;
  onClose: () => void;
}

export default function FirstStepsDialog({ orgId, onClose }: FirstStepsDialogProps) {
  const org = useAppState(({ orgs }) => orgs.find(({ id }) => id === orgId));
  const [isAtRules, setAtRules] = useState(org?.rulesChannel?.mustAgree === true);
  if (!isAtRules) return <OnboardingRunner orgId={orgId} onClose={onClose} />;
  const goOn = () => (org && asksQuestions(org) ? setAtRules(false) : onClose());
  return <RulesDialog orgId={orgId} onClose={onClose} onAgreed={goOn} />;
}
