/** What one community uses, and the limits that it alone has. */
import { useState } from "react";
import { USAGE_METRIC_LABELS } from "../../../contract/communities/usage-labels";
import { useEngine } from "../../application/state/engine-context";
import { useAction } from "../../application/ui/data/action";
import { FormDialog } from "../../application/ui/dialogs/form-dialog";
import { TextField } from "../../application/ui/forms/forms";
import { Fields } from "../../application/ui/settings/settings-card";
import { type PlatformUsage, savePlatformLimits } from "../../community/usage/usage-api";
import { formatUsageValue, isByteMetric } from "../../community/usage/usage-values";
import { LIMIT_KEYS, limitChanges, limitProblem, limitTexts } from "./limit-changes";
import { Measures } from "./measures";
import "./limits-dialog.css";

interface LimitsDialogProps {
  workspace: PlatformUsage["workspaces"][number];
  /**
   * The period that `usage` covers. It appears in the heading and has no part in saving.
   */
  days: number;
  onClose: () => void;
  /**
   * Called after a successful save, when `onClose` has already run.
   */
  onSaved: () => void;
}

export function LimitsDialog({ workspace, days, onClose, onSaved }: LimitsDialogProps) {
  const { id, name, usage, limits } = workspace;
  const engine = useEngine();
  const action = useAction();
  // Filled from the limits once, at mount, so a later render with other limits doesn't overwrite
  // what is being typed.
  const [texts, setTexts] = useState(() => limitTexts(limits));
  // Worked out anew on each render from the saved limits and the typed texts. Null means that some
  // field can't be a limit, and an empty object that nothing differs. Clearing a limit of 50
  // members gives `{ members: null }`, which takes it away.
  const changes = limitChanges(limits, texts);
  const save = () =>
    void action.run(async () => {
      // Has to succeed before the rest runs: if it rejects, the dialog stays open with the typed
      // texts and the list isn't reloaded. The `{}` satisfies the type, as `save` is called just
      // when there are changes.
      await savePlatformLimits(engine, id, changes ?? {});
      onClose();
      onSaved();
    });
  const hasChanges = changes !== null && Object.keys(changes).length > 0;
  // `hasChanges` both disables the button and guards `onSubmit`, so a submit that doesn't come
  // from the button can't send an empty or invalid change either.
  return (
    <FormDialog
      title={name}
      wide
      action={action}
      submit={{ label: "Save limits", busyLabel: "Save limits", disabled: !hasChanges }}
      onSubmit={() => hasChanges && save()}
      onClose={onClose}
    >
      <section className="limits-dialog-part">
        <h3>Measured over {days} days</h3>
        <Measures pairs={Object.entries(usage).map(([key, value]) => [key, formatUsageValue(key, value)])} />
      </section>
      <section className="limits-dialog-part">
        <h3>This community's own limits</h3>
        <p className="faint">
          Leave a field empty for the server-wide limit, if any. Lowering a limit never removes anything; only
          adding more is refused.
        </p>
        <Fields>
          {LIMIT_KEYS.map((key) => (
            <TextField
              key={key}
              label={USAGE_METRIC_LABELS[key] + (isByteMetric(key) ? " (MB)" : "")}
              inputMode="numeric"
              placeholder="No own limit"
              value={texts[key] ?? ""}
              problem={limitProblem(key, texts[key])}
              onValue={(text) => setTexts({ ...texts, [key]: text })}
            />
          ))}
        </Fields>
      </section>
    </FormDialog>
  );
}
