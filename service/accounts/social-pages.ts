/** The pages that stand in for an outside provider and for the web deployment's return page. */
import { Answer } from "../http";
import { newToken } from "../secrets";
import type { Provider } from "./records";

export const PROVIDER_NAMES: Record<Provider, string> = {
  google: "Google",
  apple: "Apple",
  discord: "Discord",
};

export type ProviderResult = { receipt: string } | { error: "cancelled" | "verification_failed" };

const STYLE = `
  body { font: 15px/1.5 system-ui, sans-serif; max-width: 22rem; margin: 4rem auto; padding: 0 1rem; }
  label { display: block; margin: 1rem 0; }
  input:not([type=radio]) { box-sizing: border-box; display: block; width: 100%; padding: .5rem; font: inherit; }
  button { padding: .5rem 1rem; font: inherit; }
  code { overflow-wrap: anywhere; }`;

export function providerPage(provider: Provider): Answer {
  const label = PROVIDER_NAMES[provider];
  return page(
    `Sign in with ${label}`,
    `<h1>Sign in with ${label}</h1>
    <p>This page stands in for ${label} on this machine. Be whoever you like.</p>
    <form method="post">
      <label>Email <input name="email" type="email" required autofocus></label>
      <label>Name <input name="name" required maxlength="80"></label>
      <button name="decision" value="continue">Continue</button>
      <button name="decision" value="cancel" formnovalidate>Cancel</button>
    </form>`,
  );
}

/** Leads back to the app by its own link, or by a command where the system doesn't know such links. */
export function appReturnPage(link: string, { searchParams }: URL): Answer {
  const shown = escaped(link);
  const profile = searchParams.get("as") ?? "";
  // It comes from outside, and is to be pasted into a terminal.
  const options = /^[\p{L}\p{N}_][\p{L}\p{N}_. -]{0,80}$/u.test(profile)
    ? ["--as", `&quot;${profile}&quot;`]
    : [];
  const start = process.platform === "linux" ? "npm start" : "npm run start:electron";
  const command = [start, "--", ...options, `&quot;${shown}&quot;`].join(" ");
  return page(
    "Back to Vantro",
    `<p><a href="${shown}">Return to Vantro</a></p>
    <p>If that does nothing, run this where Vantro was started: <code>${command}</code></p>`,
    "location.href = document.querySelector('a').href;",
  );
}

/** Hands the provider's answer to the page that opened this window, and closes once that page has it. */
export function windowReturnPage(id: string, result: ProviderResult): Answer {
  const message = JSON.stringify({ type: "vantro-social", id, ...result });
  return page(
    "Back to Vantro",
    "<p>You can close this window and return to Vantro.</p>",
    `const message = ${message};
    const channel = new BroadcastChannel("vantro-social:" + message.id);
    channel.onmessage = ({ data }) => { if (data?.type === "vantro-social-ack") window.close(); };
    channel.postMessage(message);
    window.opener?.postMessage(message, location.origin);`,
  );
}

/** For a text within a page, also in quotes. */
export function escaped(text: string): string {
  return text.replaceAll("&", "&amp;").replaceAll('"', "&quot;").replaceAll("<", "&lt;");
}

export function page(title: string, body: string, script = ""): Answer {
  const nonce = newToken();
  const policy = [
    "default-src 'none'",
    `style-src 'nonce-${nonce}'`,
    `script-src 'nonce-${nonce}'`,
    "form-action 'self'",
    "frame-ancestors 'none'",
    "base-uri 'none'",
  ];
  const html = `<!doctype html>
<html lang="en">
  <head>
    <meta charset="utf-8">
    <title>${title}</title>
    <style nonce="${nonce}">${STYLE}</style>
  </head>
  <body>
    ${body}
    <script nonce="${nonce}">${script}</script>
  </body>
</html>
`;
  const headers = {
    "content-type": "text/html; charset=utf-8",
    "content-security-policy": policy.join("; "),
    // With none at all, the browser wouldn't say that the page's own form comes from here.
    "referrer-policy": "same-origin",
    "cache-control": "no-store",
  };
  return new Answer(200, headers, Buffer.from(html));
}
