/** The app went away while a new account's recovery key was shown: it is shown again before anything else. */
import { LandingLayout } from "../landing-layout";
import { RecoveryKeyReveal } from "./recovery-key-reveal";
import "../sign-in-flow.css";

interface UnstoredRecoveryKeyProps {
  code: string;
  onStored: () => void;
}

export default function UnstoredRecoveryKey({ code, onStored }: UnstoredRecoveryKeyProps) {
  return (
    <LandingLayout>
      <div className="sign-in-flow">
        <RecoveryKeyReveal code={code} onDone={onStored} />
      </div>
    </LandingLayout>
  );
}
