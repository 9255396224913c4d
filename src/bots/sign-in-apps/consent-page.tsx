/** Where people come to from another website or app, to say whether it may know who they are. */
import { AppWindow, Check } from "lucide-react";
import { useState } from "react";
import { SCOPE_TEXTS } from "../../../contract/bots/authorize-request";
import { navigateTo } from "../../application/navigation/routes";
import { failWith, ReadableError } from "../../application/readable-error";
import { useAppState, useEngine } from "../../application/state/engine-context";
import { useAction } from "../../application/ui/data/action";
import { useOnlineData } from "../../application/ui/data/online-data";
import { ErrorBanner } from "../../application/ui/forms/forms";
import { MascotArt } from "../../application/ui/pictures/mascot-art";
import { SkeletonRows } from "../../application/ui/skeleton";
import {
  fetchOAuthRequestInfo,
  type OAuthRequestInfo,
  safeHttpUrl,
  submitOAuthDecision,
  urlHost,
} from "./oauth-api";
import { type AuthorizeRequest, parseAuthorizeRequest } from "./parse-authorize-request";
import "./consent-page.css";

/**
 * Shown for two failures: an address that is not http or https, and a desktop app that couldn't
 * open it.
 */
const NO_WAY_BACK = "The app's address back isn't one Vantro can open.";

export default function ConsentPage() {
  const engine = useEngine();
  const features = useAppState(({ server }) => server?.features);
  // The request is the one that the page was opened with.
  const [asked] = useState(() => parseAuthorizeRequest(location.search));
  // Null for a link that couldn't be read. The hooks below run all the same, as they must on each
  // render, and the loader then yields null without asking the service.
  const request = "request" in asked ? asked.request : null;
  const info = useOnlineData(
    async () => request && fetchOAuthRequestInfo(engine, request),
    [engine, request],
  );
  // Until the service has said what it offers, it is asked all the same.
  const isOffered = features?.includes("oauth-apps") ?? true;
  // A server that is known not to offer this hides whatever error the info request ended with,
  // since this sentence explains it better.
  const refusal = isOffered ? info.error : "This server doesn't offer “Log in with Vantro” yet.";
  // A fault in the link itself comes before anything the service says. While this is null, the
  // page shows the consent once the info is there and a skeleton until then.
  const problem = "problem" in asked ? asked.problem : refusal;
  return (
    <main className="consent-page scroll" aria-label="Log in with Vantro">
      {problem !== null ? (
        <Problem text={problem} />
      ) : request && info.data ? (
        <Consent request={request} info={info.data} />
      ) : (
        <div className="consent-page-card">
          <SkeletonRows />
        </div>
      )}
    </main>
  );
}

/**
 * Takes the place of the whole consent card, so there is no button left by which a decision could
 * be sent for a request that can't be used.
 */
function Problem({ text }: { text: string }) {
  return (
    <div className="consent-page-card">
      <MascotArt pose="hello" size={120} />
      <h1>Can't sign in to this app</h1>
      <p className="muted">{text}</p>
      <button type="button" className="button" onClick={() => navigateTo({ section: "home" }, true)}>
        Back to Vantro
      </button>
    </div>
  );
}

/**
 * The request goes back to the service unchanged with the decision, while info is what the person
 * reads. The host they are shown comes from info.redirectUri, not from the link.
 */
interface ConsentProps {
  request: AuthorizeRequest;
  info: OAuthRequestInfo;
}

function Consent({ request, info }: ConsentProps) {
  const { app, scopes, redirectUri, alreadyAuthorized } = info;
  const engine = useEngine();
  const me = useAppState((state) => state.me);
  const { busy, error, run } = useAction();
  // Tells which button was pressed, so that only its label changes to "Allowing…" or
  // "Cancelling…". It means something only while busy is true, and keeps its last value
  // afterwards.
  const [isAllowing, setAllowing] = useState(false);
  // Cancelling takes the same path as allowing: the service is told either way and answers with an
  // address that leads back to the app.
  const decide = (approve: boolean) => {
    // Must come before setAllowing, or a late press of the other button would change the label of
    // the decision that is being sent.
    if (busy) return;
    setAllowing(approve);
    void run(async () => {
      const back = safeHttpUrl(await submitOAuthDecision(engine, request, approve));
      if (!back) throw new ReadableError(NO_WAY_BACK);
      // Present only in the desktop app. A rejected openExternal becomes the readable message, and
      // nothing after it runs.
      if (window.vantroDesktop) {
        // The window stays: the address opens in the browser.
        await window.vantroDesktop.openExternal(back).catch(failWith(NO_WAY_BACK));
        // Reached once the browser has taken the address. Before that, going home would take away
        // the page on which a failure is shown and can be tried again.
        navigateTo({ section: "home" }, true);
        return;
      }
      // assign only starts the navigation and returns at once. The promise after it keeps the
      // action pending, and so both buttons disabled, until pagehide.
      location.assign(back);
      // A browser takes its time to leave, and nobody decides twice.
      await new Promise((leave) => window.addEventListener("pagehide", leave, { once: true }));
    });
  };
  // A scope with an entry in SCOPE_TEXTS is described in the client's own words, and another by
  // the description that the service sent. The account line is left out while me is not there.
  return (
    <div className="consent-page-card">
      <span className="consent-page-mark">
        <AppWindow size={28} aria-hidden />
      </span>
      <h1>
        <strong dir="auto">{app.name}</strong> wants to use your Vantro account
      </h1>
      <p className="muted">
        {app.ownerUsername
          ? `Made by @${app.ownerUsername}, not by Vantro.`
          : "Made by someone on Vantro, not by Vantro."}
      </p>
      {me && (
        <p>
          Signed in as <strong dir="auto">{me.displayName}</strong>{" "}
          <span className="muted">@{me.username}</span>
        </p>
      )}
      <section aria-labelledby="consent-page-scopes">
        <h2 id="consent-page-scopes">It will be able to</h2>
        <ul>
          {scopes.map(({ id, description }) => (
            <li key={id}>
              <Check size={16} aria-hidden /> {SCOPE_TEXTS.get(id) ?? description}
            </li>
          ))}
        </ul>
      </section>
      <p className="faint">
        It can't read your messages or post as you. You'll go back to <bdi>{urlHost(redirectUri)}</bdi>. You
        can remove its access any time in Privacy & security › Authorised apps.
        {alreadyAuthorized && " You've allowed this app before."}
      </p>
      <ErrorBanner text={error} />
      <div className="consent-page-buttons">
        <button type="button" className="button secondary" disabled={busy} onClick={() => decide(false)}>
          {busy && !isAllowing ? "Cancelling…" : "Cancel"}
        </button>
        <button type="button" className="button" disabled={busy} onClick={() => decide(true)}>
          {busy && isAllowing ? "Allowing…" : "Allow"}
        </button>
      </div>
    </div>
  );
}
