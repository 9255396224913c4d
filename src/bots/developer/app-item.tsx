/** One of the user's apps that people sign in to. */
import { AppWindow } from "lucide-react";
import { useState } from "react";
import { useEngine } from "../../application/state/engine-context";
import { useAction } from "../../application/ui/data/action";
import { useQuestion } from "../../application/ui/dialogs/question";
import { ErrorBanner } from "../../application/ui/forms/forms";
import { Setting } from "../../application/ui/settings/setting";
import { formatTimeAgo, inText } from "../../i18n/dates";
import { pluralize } from "../../i18n/pluralize";
import { AppForm } from "./app-form";
import {
  type DeveloperApp,
  deleteDeveloperApp,
  rotateDeveloperAppSecret,
  updateDeveloperApp,
} from "./developer-api";
import { OwnedId } from "./owned-id";

interface AppItemProps {
  app: DeveloperApp;
  onChanged: () => void;
  /**
   * Takes the step that would produce a new secret and decides when it may begin.
   */
  onDeleted: () => void;
  /** Another secret may have to be copied first. */
  beforeSecret: (begin: () => void) => void;
  /**
   * Gets the new secret in plain form. This item keeps no copy, so the parent has to show it.
   */
  onSecret: (secret: string) => void;
}

/**
 * Draws one app from its props and changes no copy of it. After each successful request it calls
 * back, and the parent loads the list again, which brings the new values here.
 */
export function AppItem({ app, onChanged, onDeleted, beforeSecret, onSecret }: AppItemProps) {
  const { id, name, redirectUris, secretRotatedAt } = app;
  const engine = useEngine();
  // Shared by replacing the secret and deleting: either one disables both buttons, and a failure
  // of either shows in the banner below. Saving addresses runs in the action of AppForm instead.
  const { busy, error, run } = useAction();
  const { ask, ui } = useQuestion();
  const [isEditing, setEditing] = useState(false);
  const count = pluralize(redirectUris.length, "redirect URI");
  // Doesn't catch a failure: the promise rejects into the AppForm that waits for it, and the lines
  // after the request are skipped. The editor therefore stays open with what was typed.
  const save = async (uris: readonly string[]) => {
    await updateDeveloperApp(engine, id, { redirectUris: uris });
    setEditing(false);
    onChanged();
  };
  // Goes through beforeSecret first, so the question whether to replace the secret comes only once
  // the parent lets it begin.
  const replaceSecret = () => {
    const title = `Replace ${name}'s client secret?`;
    ask({ title, text: "The current one stops working at once.", confirm: "New secret" }, () => {
      void run(async () => {
        // The answer to this request carries the new secret, so it is handed on before anything
        // else. The reload after it refreshes the age of the secret in the hint.
        onSecret((await rotateDeveloperAppSecret(engine, id)).clientSecret);
        onChanged();
      });
    });
  };
  const remove = () => {
    const text = "Everyone signed in to it with Vantro is signed out of it.";
    ask({ title: `Delete ${name}?`, text, confirm: "Delete", danger: true }, () => {
      void run(async () => {
        await deleteDeveloperApp(engine, id);
        // Separate from onChanged because the parent has more to do than reload: it also drops a
        // secret that it may still be showing for this app. A failed deletion never gets here.
        onDeleted();
      });
    });
  };
  return (
    <article className="developer-item" aria-label={name}>
      <Setting
        icon={<AppWindow size={20} aria-hidden />}
        title={name}
        hint={`${count} · secret from ${inText(formatTimeAgo(secretRotatedAt))}`}
      />
      <OwnedId
        label="Client ID"
        id={id}
        copyLabel={`Copy ${name}'s client ID`}
        actions={[
          { label: "Redirect URIs", expanded: isEditing, onClick: () => setEditing(!isEditing) },
          { label: "New secret", disabled: busy, onClick: () => beforeSecret(replaceSecret) },
          { label: "Delete", danger: true, disabled: busy, onClick: remove },
        ]}
      />
      {isEditing ? (
        <AppForm
          label={`${name}'s redirect URIs`}
          app={app}
          submitLabel="Save"
          onSubmit={(_, uris) => save(uris)}
          onCancel={() => setEditing(false)}
        />
      ) : (
        <ul className="developer-uris">
          {redirectUris.map((uri) => (
            <li key={uri}>
              <code>{uri}</code>
            </li>
          ))}
        </ul>
      )}
      <ErrorBanner text={error} />
      {ui}
    </article>
  );
}
