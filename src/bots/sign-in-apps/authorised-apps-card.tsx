/** What the user has signed in to with their account. */
import { AppWindow } from "lucide-react";
import { SCOPE_TEXTS } from "../../../contract/bots/authorize-request";
import { useEngine, useServerFeature } from "../../application/state/engine-context";
import { useAction } from "../../application/ui/data/action";
import { Loaded } from "../../application/ui/data/loaded";
import { useOnlineData } from "../../application/ui/data/online-data";
import { useQuestion } from "../../application/ui/dialogs/question";
import { Facts } from "../../application/ui/facts";
import { ErrorBanner } from "../../application/ui/forms/forms";
import { PageSection } from "../../application/ui/settings/page-frame";
import { Setting, SettingList } from "../../application/ui/settings/setting";
import { Card } from "../../application/ui/settings/settings-card";
import { formatTimeAgo, inText } from "../../i18n/dates";
import { fetchOAuthGrants, type OAuthGrant, revokeOAuthGrant } from "./oauth-api";

/**
 * AuthorisedApps is a component of its own because hooks can't be called conditionally: mounting
 * it behind the feature check keeps its hooks, and with them the request for the grants, from
 * running where the server doesn't offer sign-in apps.
 */
export function AuthorisedAppsCard() {
  return useServerFeature("oauth-apps") && <AuthorisedApps />;
}

function AuthorisedApps() {
  const engine = useEngine();
  const grants = useOnlineData(() => fetchOAuthGrants(engine), [engine]);
  const { busy, error, run } = useAction();
  const { ask, ui } = useQuestion();
  // Nothing is revoked until the question is confirmed, as the call sits in the callback given to
  // ask. All rows share one useAction, so while one revocation runs every Revoke button is
  // disabled, and a failure shows in the one banner above the list.
  const revoke = ({ app }: OAuthGrant) =>
    ask(
      {
        title: `Revoke ${app.name}'s access?`,
        text: "It's signed out at once.",
        confirm: "Revoke",
        danger: true,
      },
      () =>
        void run(async () => {
          // The reload has to wait for the deletion: fetched earlier, the list could still hold
          // the app. If the deletion fails, the throw skips the reload and the row stays, so it
          // can be tried again.
          await revokeOAuthGrant(engine, app.id);
          grants.reload();
        }),
    );
  return (
    <PageSection
      title="Authorised apps"
      text="Apps and websites you signed in to with your Vantro account. Revoking one signs you out of it; it can ask again next time."
    >
      <ErrorBanner text={error} />
      <Loaded from={grants}>
        {(list) =>
          list.length === 0 ? (
            <p className="faint">You haven't signed in to any apps with Vantro.</p>
          ) : (
            <Card>
              <SettingList>
                {list.map((grant) => (
                  <Setting
                    key={grant.app.id}
                    icon={<AppWindow size={20} aria-hidden />}
                    title={titleOf(grant)}
                    hint={hintOf(grant)}
                  >
                    <button
                      type="button"
                      className="button secondary small"
                      disabled={busy}
                      onClick={() => revoke(grant)}
                    >
                      Revoke
                    </button>
                  </Setting>
                ))}
              </SettingList>
            </Card>
          )
        }
      </Loaded>
      {ui}
    </PageSection>
  );
}

function titleOf({ app }: OAuthGrant) {
  return <Facts of={[app.name, app.ownerUsername && `by @${app.ownerUsername}`]} />;
}

/**
 * A scope that SCOPE_TEXTS doesn't know is shown by its raw id instead of being dropped, so the
 * user still sees that something more was allowed.
 */
function hintOf({ scopes, createdAt }: OAuthGrant): string {
  const allowed = scopes.map((scope) => SCOPE_TEXTS.get(scope) ?? scope).join("; ");
  return `${allowed} · since ${inText(formatTimeAgo(createdAt))}`;
}
