/** The check of the one Discord address that the host opens for the page without asking the user. */
import { DISCORD_ORIGIN, ORIGIN } from "../../contract/deployment";
import { TOKEN } from "./policy";

const LENGTH_LIMIT = 4096;
const CLIENT_ID = /^\d{5,25}$/;
const SCOPES = ["bot", "identify", "guilds"];

/** The normalised authorize address with the state that its return must carry, or null. */
export function discordAuthorization(raw: unknown): { url: string; state: string } | null {
  if (typeof raw !== "string" || raw.length > LENGTH_LIMIT || !URL.canParse(raw)) return null;
  const url = new URL(raw);
  if (url.origin !== DISCORD_ORIGIN || url.pathname !== "/oauth2/authorize") return null;
  if (url.username !== "" || url.password !== "" || url.hash !== "") return null;

  const query = new Map(url.searchParams);
  if (query.size !== url.searchParams.size) return null;
  const state = query.get("state") ?? "";
  const scopes = (query.get("scope") ?? "").split(" ");
  const valid =
    TOKEN.test(state) &&
    query.get("response_type") === "code" &&
    CLIENT_ID.test(query.get("client_id") ?? "") &&
    returnsToApp(query.get("redirect_uri") ?? "") &&
    scopes.every((scope) => SCOPES.includes(scope));
  return valid ? { url: url.href, state } : null;
}

function returnsToApp(address: string): boolean {
  return URL.canParse(address) && new URL(address).href === `${ORIGIN}/discord/callback`;
}
