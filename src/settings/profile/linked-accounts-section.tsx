/** Accounts elsewhere that the user may show on their profile. */
import { useEffect, useState } from "react";
import {
  LINKED_ACCOUNT_PROVIDER_NAMES,
  type LinkedAccountProvider,
  linkedAccountReturnText,
} from "../../../contract/people/linked-account-providers";
import { ReadableError } from "../../application/readable-error";
import { useAppState, useEngine, useServerFeature } from "../../application/state/engine-context";
import { useAction } from "../../application/ui/data/action";
import { Loaded } from "../../application/ui/data/loaded";
import { useOnlineData } from "../../application/ui/data/online-data";
import { ErrorBanner } from "../../application/ui/forms/forms";
import { Switch } from "../../application/ui/forms/switch";
import { Setting, SettingList } from "../../application/ui/settings/setting";
import { Card } from "../../application/ui/settings/settings-card";
import { isHttpsAddress } from "../../people/profile/linked-accounts";
import {
  disconnectLinkedAccount,
  fetchLinkedAccounts,
  type LinkedAccountStatus,
  setLinkedAccountVisible,
  startLinkedAccount,
} from "../../people/profile/linked-accounts-api";
import { parseLinkedAccountReturn } from "./linked-account-return";
import "./linked-accounts-section.css";

/**
 * Typed by provider, so a new one without a hint fails the type check.
 */
const HINTS: Readonly<Record<LinkedAccountProvider, string>> = {
  steam: "Shows your Steam name and the games you played lately.",
  anilist: "Shows your AniList name and what you're watching.",
  lastfm: "Shows your Last.fm name and what you're listening to, or your top artists this month.",
  trakt: "Shows your Trakt name and the shows and films you watched lately.",
};

/**
 * The check sits in a component of its own because hooks can't be called conditionally. Where the
 * server lacks the feature, nothing is fetched.
 */
export function LinkedAccountsSection() {
  return useServerFeature("connections-v2") ? <LinkedAccounts /> : null;
}

function LinkedAccounts() {
  const engine = useEngine();
  // The desktop app hears this way how a sign-in in the browser ended.
  const revision = useAppState((state) => state.accountRev);
  // A new accountRev fetches the list again.
  const list = useOnlineData(() => fetchLinkedAccounts(engine), [engine, revision]);
  const action = useAction();

  // Runs a step, then fetches the list again. The switches show what the list says, so one moves
  // only after the reload, and a failed step leaves it where it was.
  const change = (step: () => Promise<void>) =>
    void action.run(async () => {
      await step();
      list.reload();
    });
  // Needs no reload of the list, since on success the browser leaves this page for the provider's.
  const connect = (provider: LinkedAccountProvider) =>
    void action.run(async () => {
      const url = await startLinkedAccount(engine, provider);
      // The address comes from the server's answer, so it is checked before the page goes there.
      // Throwing here skips the navigation, and the action ends in an error.
      if (!isHttpsAddress(url)) throw new ReadableError("That sign-in page can't be opened safely.");
      location.assign(url);
    });
  return (
    <Card
      title="Connections"
      sub="Show what you play, watch and listen to. You sign in on their own page; Vantro never sees your password."
    >
      <ReturnBanner />
      <ErrorBanner text={action.error ?? (list.data && list.error)} />
      <Loaded from={list}>
        {(statuses) => (
          <SettingList>
            {statuses.filter(isKnown).map((status) => (
              <LinkedAccountRow
                key={status.provider}
                status={status}
                busy={action.busy}
                onShow={(visible) => change(() => setLinkedAccountVisible(engine, status.provider, visible))}
                onConnect={() => connect(status.provider)}
                onDisconnect={() => change(() => disconnectLinkedAccount(engine, status.provider))}
              />
            ))}
          </SettingList>
        )}
      </Loaded>
    </Card>
  );
}

/**
 * The narrower provider is what lets a row look up its name and hint without a fallback.
 */
type KnownStatus = LinkedAccountStatus & { provider: LinkedAccountProvider };

/**
 * Providers that this client doesn't know have no name or hint to show, so the list leaves them
 * out.
 */
function isKnown(status: LinkedAccountStatus): status is KnownStatus {
  return status.provider !== "unknown";
}

/**
 * Tells how a sign-in ended after the provider has sent the user back. With "?connected=steam" the
 * first render reads a success for Steam, then the effect removes the query while the banner stays
 * until OK is pressed.
 */
function ReturnBanner() {
  // The function form reads the address only on mount. The result has to live in state, because
  // the query is gone soon after.
  const [result, setResult] = useState(() => parseLinkedAccountReturn(location.search));
  const hasResult = result !== null;
  // It is told once, and not again when the page is loaded anew.
  useEffect(() => {
    // Replaces the current history entry, so Back doesn't return to the address with the query.
    // Only the path is kept: the whole query and any hash go. Without a result the address is left
    // alone.
    if (hasResult) history.replaceState(history.state, "", location.pathname);
  }, [hasResult]);
  if (!result) return null;
  return (
    <div className={result.kind === "connected" ? "banner success" : "banner error"} role="status">
      <span>{linkedAccountReturnText(result)}</span>
      <button type="button" className="button secondary small" onClick={() => setResult(null)}>
        OK
      </button>
    </div>
  );
}

interface LinkedAccountRowProps {
  status: KnownStatus;
  /**
   * Shared by all rows: while one action runs, the buttons and switches of every row are disabled.
   */
  busy: boolean;
  onShow: (visible: boolean) => void;
  onConnect: () => void;
  onDisconnect: () => void;
}

/**
 * A connected account gets a switch and Disconnect, any other gets Connect. A provider that isn't
 * available is marked off and can't be connected, but an account already connected to it can still
 * be hidden or disconnected, as those controls depend on busy alone.
 */
function LinkedAccountRow({ status, busy, onShow, onConnect, onDisconnect }: LinkedAccountRowProps) {
  const { provider, available, connected, visible, account } = status;
  // Its first letter serves as the icon. The account's own name follows it in the title only when
  // connected and known.
  const name = LINKED_ACCOUNT_PROVIDER_NAMES[provider];
  return (
    <div className={available ? "linked-accounts-section-row" : "linked-accounts-section-row off"}>
      <Setting
        icon={
          <span className={`connection-mark cm-${provider}`} aria-hidden>
            {name.charAt(0)}
          </span>
        }
        title={connected && account ? `${name} · ${account.name}` : name}
        hint={available ? HINTS[provider] : "Not set up on this server yet."}
      >
        {connected ? (
          <>
            <Switch
              aria-label={`Show ${name} on your profile`}
              disabled={busy}
              on={visible}
              onChange={onShow}
            />
            <button type="button" className="button secondary small" disabled={busy} onClick={onDisconnect}>
              Disconnect
            </button>
          </>
        ) : (
          <button
            type="button"
            className="button secondary small"
            disabled={busy || !available}
            onClick={onConnect}
          >
            Connect
          </button>
        )}
      </Setting>
    </div>
  );
}
