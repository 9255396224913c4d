/*
 * Shows the user's apps in a settings card and lets them make, change and delete them. The list
 * comes from the server, and each change is followed by a reload instead of an edit of the local
 * copy. One holder for secrets serves both a new app and an AppItem that replaces its own, so
 * whatever leads to another secret passes through beforeAnother first. The id of the app goes with
 * its secret, so that deleting the app can clear it.
 */
import { Plus } from "lucide-react";
import { useState } from "react";
import { useEngine } from "../../application/state/engine-context";
import { OneTimeSecretBox } from "../../application/ui/copy";
import { useOnlineData } from "../../application/ui/data/online-data";
import { ErrorBanner } from "../../application/ui/forms/forms";
import { Card } from "../../application/ui/settings/settings-card";
import { useShownSecret } from "../../application/ui/shown-secret";
import { SkeletonRows } from "../../application/ui/skeleton";
import { AppForm } from "./app-form";
import { AppItem } from "./app-item";
import { AppsHowTo } from "./apps-how-to";
import { createDeveloperApp, listDeveloperApps } from "./developer-api";
import "./developer.css";

/**
 * Counted in the title and enforced on the button: at 10 apps the title ends in 10/10 and "New
 * app" is disabled.
 */
const MAX_DEVELOPER_APPS = 10;

interface AppsSectionProps {
  webOrigin: string;
  apiOrigin: string;
}

export function AppsSection({ webOrigin, apiOrigin }: AppsSectionProps) {
  const engine = useEngine();
  const own = useOnlineData(() => listDeveloperApps(engine), [engine]);
  const [isMaking, setMaking] = useState(false);
  const secret = useShownSecret();
  // Also empty while the list loads or when loading failed. Whatever must tell that from having no
  // apps, such as the button and "No apps yet.", looks at own.data too.
  const apps = own.data ?? [];
  // Runs inside the action of AppForm. If the request fails, none of the later lines run, so the
  // form stays open with its text and shows the error there.
  const make = async (name: string, uris: readonly string[]) => {
    const { app, clientSecret } = await createDeveloperApp(engine, name, uris);
    secret.show({ ownerId: app.id, title: `${app.name}'s client secret`, secret: clientSecret });
    setMaking(false);
    own.reload();
  };
  // Pressing it doesn't open the form at once: beforeAnother gets the step and runs it when a
  // secret on show is no longer in the way.
  const openForm = (
    <button
      type="button"
      className="button secondary small"
      disabled={!own.data || apps.length >= MAX_DEVELOPER_APPS}
      onClick={() => secret.beforeAnother(() => setMaking(true))}
    >
      <Plus size={14} aria-hidden /> New app
    </button>
  );
  const title = "“Log in with Vantro” apps";
  return (
    <Card
      title={own.data ? `${title} · ${apps.length}/${MAX_DEVELOPER_APPS}` : title}
      sub="Let people sign in to your website or app with their Vantro account. They see what you'll get and say yes first."
      actions={openForm}
    >
      {secret.shown && <OneTimeSecretBox {...secret.shown} {...secret.box} />}
      {secret.question}
      {isMaking && (
        <AppForm label="New app" submitLabel="Make app" onSubmit={make} onCancel={() => setMaking(false)} />
      )}
      <ErrorBanner text={own.error} />
      {own.loading && !own.data && <SkeletonRows of="people" />}
      {own.data && apps.length === 0 && !isMaking && <p className="faint">No apps yet.</p>}
      {apps.map((app) => (
        <AppItem
          key={app.id}
          app={app}
          onChanged={own.reload}
          onDeleted={() => {
            // Goes by the id of the app, so that deleting one app needn't take away the secret
            // shown for another.
            secret.forget(app.id);
            own.reload();
          }}
          beforeSecret={(begin) => secret.beforeAnother(begin, app.id)}
          onSecret={(made) =>
            secret.show({ ownerId: app.id, title: `${app.name}'s new client secret`, secret: made })
          }
        />
      ))}
      <AppsHowTo webOrigin={webOrigin} apiOrigin={apiOrigin} />
    </Card>
  );
}
