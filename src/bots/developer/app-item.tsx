/** One of the user's apps that people sign in to. */
import { AppWindow } from "lucide-react";
import { useState } from "react";
import { useEngine } from "../../application/state/engine-context";
import { useAction } from "../../application/ui/action";
import { CopyButton } from "../../application/ui/copy";
import { ErrorBanner } from "../../application/ui/forms";
import { formatTimeAgo } from "../../i18n/dates";
import { useQuestion } from "../question";
import { AppForm } from "./app-form";
import {
  type DeveloperApp,
  deleteDeveloperApp,
  listDeveloperApps,
  rotateDeveloperAppSecret,
  updateDeveloperApp,
} from "./developer-api";
import { mergeRedirectUris } from "./redirect-uris";

interface AppItemProps {
  app: DeveloperApp;
  onChanged: () => void;
  onSecret: (secret: string) => void;
}

export function AppItem({ app, onChanged, onSecret }: AppItemProps) {
  const { id, name, redirectUris, secretRotatedAt } = app;
  const engine = useEngine();
  const { busy, error, run } = useAction();
  const { ask, ui } = useQuestion();
  /** The app as it was when its form was opened. */
  const [edited, setEdited] = useState<DeveloperApp | null>(null);
  const count = `${redirectUris.length} redirect ${redirectUris.length === 1 ? "URI" : "URIs"}`;
  const save = async (before: DeveloperApp, uris: readonly string[]) => {
    // Another device may have changed them since.
    const now = (await listDeveloperApps(engine)).find((one) => one.id === id) ?? before;
    const merged = mergeRedirectUris(before.redirectUris, uris, now.redirectUris);
    await updateDeveloperApp(engine, id, { redirectUris: merged });
    setEdited(null);
    onChanged();
  };
  const replaceSecret = () => {
    const title = `Replace ${name}'s client secret?`;
    ask({ title, text: "The current one stops working at once.", confirm: "New secret" }, () => {
      void run(async () => {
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
        onChanged();
      });
    });
  };
  return (
    <article className="developer-item" aria-label={name}>
      <div className="bot-row">
        <span className="bot-row-picture">
          <AppWindow size={20} aria-hidden />
        </span>
        <span className="two-lines">
          <strong dir="auto">{name}</strong>
          <small>
            {count} · secret from {formatTimeAgo(secretRotatedAt)}
          </small>
        </span>
      </div>
      <div className="developer-id">
        <span>Client ID</span>
        <code>{id}</code>
        <CopyButton text={id} label={`Copy ${name}'s client ID`} />
        <span className="developer-acts">
          <button
            type="button"
            className="button plain small"
            aria-expanded={edited !== null}
            onClick={() => setEdited(edited ? null : app)}
          >
            Redirect URIs
          </button>
          <button type="button" className="button plain small" disabled={busy} onClick={replaceSecret}>
            New secret
          </button>
          <button type="button" className="button plain small quiet-danger" disabled={busy} onClick={remove}>
            Delete
          </button>
        </span>
      </div>
      {edited ? (
        <AppForm
          label={`${name}'s redirect URIs`}
          app={edited}
          submitLabel="Save"
          onSubmit={(_, uris) => save(edited, uris)}
          onCancel={() => setEdited(null)}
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
