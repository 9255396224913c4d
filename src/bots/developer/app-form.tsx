/*
 * Collects the name and redirect URIs of an app, both for a new one and for one that exists. The
 * typed text stays in local state until the form is sent; then it is checked, and a problem goes
 * to the shared action as its message. A valid list goes on to the parent's onSubmit, whose
 * promise the action waits for. Closing the form is up to the parent.
 */
import { useState } from "react";
import { useAction } from "../../application/ui/data/action";
import { ErrorBanner, submitForm } from "../../application/ui/forms/forms";
import { NameField } from "../../application/ui/forms/name-field";
import { TextArea } from "../../application/ui/forms/text-area";
import { validateRedirectUris } from "./typed-redirect-uris";

const LONGEST_APP_NAME = 80;

interface AppFormProps {
  label: string;
  /** Of an app that there is already; its name stays. */
  app?: { name: string; redirectUris: readonly string[] };
  submitLabel: string;
  onSubmit: (name: string, redirectUris: readonly string[]) => Promise<void>;
  onCancel: () => void;
}

export function AppForm({ label, app, submitLabel, onSubmit, onCancel }: AppFormProps) {
  const { busy, error, submit } = useAction();
  const [name, setName] = useState(app?.name ?? "");
  // One address per line, so two stored ones fill two lines. The initial value counts only when
  // the form mounts: a later reload of the app doesn't overwrite what is being typed.
  const [uris, setUris] = useState(app?.redirectUris.join("\n") ?? "");
  const send = () => {
    const checked = validateRedirectUris(uris);
    // The name comes first: a blank name together with a bad address gives only the message about
    // the name. When an app exists its name fills the state although no field is drawn for it, so
    // this check passes there. Null means that nothing is wrong.
    const problem = name.trim() ? ("problem" in checked ? checked.problem : null) : "Give the app a name.";
    submit(problem, async () => {
      // The test narrows the type of checked, which holds either a problem or the addresses.
      if ("uris" in checked) await onSubmit(name.trim(), checked.uris);
    });
  };
  return (
    <form
      className="developer-form"
      aria-label={label}
      noValidate
      onSubmit={(event) => submitForm(event, send)}
    >
      {!app && (
        <NameField
          label="App name"
          first
          dir="auto"
          maxLength={LONGEST_APP_NAME}
          value={name}
          onValue={setName}
        />
      )}
      <TextArea
        label="Redirect URIs, one per line"
        hint="Where Vantro sends people back after they say yes. https, or http://localhost while you develop."
        placeholder="https://example.com/signed-in"
        dir="ltr"
        spellCheck={false}
        rows={3}
        value={uris}
        onValue={setUris}
      />
      <ErrorBanner text={error} />
      <div className="developer-form-buttons">
        <button type="button" className="button plain small" onClick={onCancel}>
          Cancel
        </button>
        <button type="submit" className="button small" disabled={busy}>
          {busy ? "Saving…" : submitLabel}
        </button>
      </div>
    </form>
  );
}
