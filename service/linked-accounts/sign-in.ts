/**
 * The sign-in at a provider. It begins with a request of the signed-in user, and the browser that opens it first is the
 * only one that can finish it: an address that got into other hands connects nobody else's account.
 */
import * as v from "valibot";
import {
  type LinkedAccountProvider,
  type LinkedAccountReturn,
  linkedAccountReturnText,
} from "../../contract/people/linked-account-providers";
import { MINUTE_MS } from "../../contract/time/durations";
import { signedInUser } from "../accounts/sessions";
import { escaped, page } from "../accounts/social-pages";
import { Answer, type Call } from "../http";
import type { Routes } from "../router";
import { digest, matchesDigest, newToken } from "../secrets";
import type { Service } from "../service";
import { link, providerOf } from "./links";
import { endAllGrants, openGrant, setSilent } from "./providers";
import { providerPage } from "./sign-in-page";

interface SignInRecord {
  /** Stands in its address. */
  id: string;
  userId: string;
  /** Whoever has signed out since has given it up. */
  sessionId: string;
  provider: LinkedAccountProvider;
  expiresAt: number;
  /** The digest of what the first browser was given. */
  browser: string | null;
  /** A page of the web client went there itself, and wants its place back. */
  isFromPage: boolean;
}

const LIFETIME_MS = 10 * MINUTE_MS;
const FORM_LIMIT = 4096;
const COOKIE = "vantro-connection";

/** Expired, used or begun by somebody else. */
const OVER: LinkedAccountReturn = { kind: "error", provider: null, code: "state" };

const accountForm = v.object({ name: v.pipe(v.string(), v.trim(), v.regex(/^[\w-]{2,32}$/)) });

export function signInTable({ store }: Pick<Service, "store">) {
  return store.table<SignInRecord>("linked_account_sign_ins");
}

export function signInRoutes(service: Service): Routes {
  const signIns = signInTable(service);
  const waiting = (call: Call): SignInRecord | null => {
    const signIn = signIns.get(call.param("id"));
    const isOpen = signIn && signIn.expiresAt > service.now() && service.sessions.get(signIn.sessionId);
    if (!isOpen) return null;
    const shown = new RegExp(`${COOKIE}=([\\w-]+)`).exec(call.request.headers.cookie ?? "")?.[1] ?? "";
    return signIn.browser === null || matchesDigest(shown, signIn.browser) ? signIn : null;
  };
  return {
    "POST /v2/connections/:provider/start": (call) => {
      const { user, session } = signedInUser(service, call);
      const provider = providerOf(call);
      const now = service.now();
      const id = newToken();
      const owner = { userId: user.id, sessionId: session.id };
      const expiresAt = now + LIFETIME_MS;
      service.store.together(() => {
        signIns.removeWhere((signIn) => signIn.expiresAt <= now);
        signIns.put({ id, ...owner, provider, expiresAt, browser: null, isFromPage: false });
      });
      return { url: `${service.webOrigins[0]}/v2/connections/sign-in/${id}` };
    },

    "GET /v2/connections/sign-in/:id": (call) => {
      const signIn = waiting(call);
      const user = signIn && service.users.get(signIn.userId);
      if (!user) return leave(service, false, OVER);
      const key = newToken();
      // The system opens a browser on behalf of nobody.
      const isFromPage = (call.request.headers["sec-fetch-site"] ?? "none") !== "none";
      signIns.update(signIn.id, { browser: digest(key), isFromPage });
      const { status, headers, body } = providerPage(signIn.provider, user.username);
      const cookie = `${COOKIE}=${key}; Path=${call.url.pathname}; HttpOnly; SameSite=Lax`;
      return new Answer(status, { ...headers, "set-cookie": cookie }, body);
    },

    "POST /v2/connections/sign-in/:id": async (call) => {
      const form = Object.fromEntries(await call.form(FORM_LIMIT));
      const signIn = waiting(call);
      if (!signIn?.browser) return leave(service, false, OVER);
      const { provider, userId, isFromPage } = signIn;
      const outcome = service.store.together(() => {
        signIns.remove(signIn.id);
        return decide(service, userId, provider, form);
      });
      return leave(service, isFromPage, outcome);
    },
  };
}

/** What the person does at the provider, and how it ends. */
function decide(
  service: Service,
  userId: string,
  provider: LinkedAccountProvider,
  { decision, ...form }: Readonly<Record<string, string>>,
): LinkedAccountReturn {
  const failed = (code: string) => ({ kind: "error", provider, code }) as const;
  if (decision === "cancel") return failed("denied");
  const named = v.safeParse(accountForm, form);
  if (!named.success) return failed("unknown_account");
  const account = { provider, name: named.output.name };
  if (decision === "take back") {
    endAllGrants(service, account);
    return failed("denied");
  }
  const token = openGrant(service, account);
  setSilent(service, account, decision === "silence");
  const isLinked = link(service, userId, provider, token);
  return isLinked ? { kind: "connected", provider } : failed("no_answer");
}

/** Back to My Profile. The app learns from the service how it went, and the web client from the address. */
function leave({ webOrigins }: Service, isFromPage: boolean, result: LinkedAccountReturn): Answer {
  const { kind, provider, code = "" } = result;
  const query = new URLSearchParams(
    kind === "connected"
      ? { connected: provider ?? "" }
      : { connectionError: code, provider: provider ?? "" },
  );
  const place = "settings/profile";
  const address = isFromPage ? `${webOrigins[0]}/${place}?${query}` : `vantro://${place}`;
  return page(
    "Back to Vantro",
    `<p>${linkedAccountReturnText(result)}</p>
    <p><a href="${escaped(address)}">Return to Vantro</a></p>`,
    "location.href = document.querySelector('a').href;",
  );
}
