import { useState } from "react";
import { SHORTEST_PASSWORD, validatePassword } from "../../../contract/accounts/account-rules";
import { changePassword } from "../../application/api/account-api";
import { useEngine } from "../../application/state/engine-context";
import { useAction } from "../../application/ui/data/action";
import { ErrorBanner, HiddenUsername, TextField } from "../../application/ui/forms/forms";
import { Card, Fields } from "../../application/ui/settings/settings-card";
import { CardForm, Done } from "./card-form";
import { CurrentPassword } from "./current-password";

interface ChangePasswordCardProps {
  email: string;
  onChanged: () => void;
}

export function ChangePasswordCard({ email, onChanged }: ChangePasswordCardProps) {
  const engine = useEngine();
  const action = useAction();
  const [current, setCurrent] = useState("");
  const [next, setNext] = useState("");
  const [isChanged, setChanged] = useState(false);
  const problem = next === "" ? null : validatePassword(next, email);
  const isReady = current !== "" && next !== "" && problem === null;
  const change = () => {
    if (!isReady) return;
    void action.run(async () => {
      await changePassword(engine, current, next);
      setCurrent("");
      setNext("");
      setChanged(true);
      onChanged();
    });
  };
  return (
    <Card
      title="Password"
      sub="Changing it signs out every other session of your account; this computer stays signed in. This computer doesn't keep your account's keys, so the key backup stays off until your phone signs in with the new password and backs them up again."
    >
      <CardForm onSubmit={change}>
        <HiddenUsername email={email} />
        <Fields>
          <CurrentPassword disabled={action.busy} value={current} onValue={setCurrent} />
          <TextField
            type="password"
            label="New password"
            hint={`At least ${SHORTEST_PASSWORD} characters.`}
            autoComplete="new-password"
            disabled={action.busy}
            value={next}
            onValue={setNext}
          />
        </Fields>
        <ErrorBanner text={action.error ?? problem} />
        {isChanged && <Done text="Password changed. Your other sessions were signed out." />}
        <div className="card-form-buttons">
          <button type="submit" className="button secondary small" disabled={!isReady || action.busy}>
            {action.busy ? "Saving…" : "Change password"}
          </button>
        </div>
      </CardForm>
    </Card>
  );
}
