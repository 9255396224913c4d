/**
 * Discord's own page, as this machine plays it: there somebody lets Vantro's bot into a server. It answers at the path of
 * the address that the app opens, on the service's own origin.
 */
import { appReturnPage, page } from "../../accounts/social-pages";
import { ApiFailure } from "../../failure";
import type { Call } from "../../http";
import type { Routes } from "../../router";
import { digest, newToken } from "../../secrets";
import type { Service } from "../../service";
import { authorizationTable } from "./connections";
import { OTHER_SERVERS } from "./servers";

const FORM_LIMIT = 4096;

export function standInRoutes(service: Service): Routes {
  const authorizations = authorizationTable(service);
  // The state has to be the key of an authorization that is in the table already. Nothing is
  // created here, so an unknown state ends in the 404.
  const stateOf = (call: Call): string => {
    const state = call.url.searchParams.get("state") ?? "";
    if (authorizations.get(state)) return state;
    throw new ApiFailure(404, "expired", "This authorization has expired. Start again in Vantro.");
  };
  return {
    "GET /oauth2/authorize": (call) => {
      // Called for its check alone, so that the page isn't shown for an authorization that can't
      // be completed.
      stateOf(call);
      return serverPage();
    },

    "POST /oauth2/authorize": async (call) => {
      const form = await call.form(FORM_LIMIT);
      // Looked up after the form has arrived, so nothing is awaited between this check and the
      // update below.
      const state = stateOf(call);
      const guildId = form.get("server") ?? "";
      // Whatever isn't a press on Authorize with a known server counts as a refusal. The
      // authorization then stays in the table without a code.
      if (form.get("decision") !== "continue" || !OTHER_SERVERS.has(guildId)) {
        return appReturnPage(linkBack({ state, error: "access_denied" }), call.url);
      }
      const code = newToken();
      // The table gets only the digest; the code itself leaves in the link. Whoever brings it back
      // can be checked by its digest.
      authorizations.update(state, { code: digest(code), guildId });
      return appReturnPage(linkBack({ state, code, guild_id: guildId }), call.url);
    },
  };
}

/**
 * The fields go behind the # and are escaped there, for example as state=abc&error=access_denied.
 */
function linkBack(fields: Record<string, string>): string {
  return `vantro://discord/callback#${new URLSearchParams(fields)}`;
}

function serverPage() {
  const choices = [...OTHER_SERVERS.values()].map(({ id, name, isManaged }, place) => {
    const standing = isManaged ? "you manage it" : "you're a member";
    // One choice is made beforehand, so the form sends a server even if nobody touches the list.
    const checked = place === 0 ? " checked" : "";
    return `<label><input type="radio" name="server" value="${id}"${checked}> ${name} (${standing})</label>`;
  });
  // The form names no action, so the browser posts to the page's own address. The state is still
  // in the query there, which is where stateOf reads it.
  return page(
    "Add Vantro to a server",
    `<h1>Add Vantro to a server</h1>
    <p>This page stands in for Discord on this machine.</p>
    <form method="post">
      ${choices.join("\n      ")}
      <button name="decision" value="continue">Authorize</button>
      <button name="decision" value="cancel">Cancel</button>
    </form>`,
  );
}
