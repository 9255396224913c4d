/** Where people have accounts that their profile can show, and what is said of a sign-in there. */
import { LINKED_ACCOUNT_PROVIDERS } from "./people-records";

export type LinkedAccountProvider = (typeof LINKED_ACCOUNT_PROVIDERS)[number];

export const LINKED_ACCOUNT_PROVIDER_NAMES: Readonly<Record<LinkedAccountProvider, string>> = {
  steam: "Steam",
  anilist: "AniList",
  lastfm: "Last.fm",
  trakt: "Trakt",
};

/** How a visit to the provider's sign-in page ended. */
export interface LinkedAccountReturn {
  kind: "connected" | "error";
  provider: LinkedAccountProvider | null;
  code?: string;
}

const LONGEST_CODE = 40;

export function knownProvider(text: string | null): LinkedAccountProvider | null {
  return LINKED_ACCOUNT_PROVIDERS.find((provider) => provider === text) ?? null;
}

/** Reads the query of the address to which a provider sends the user back. */
export function parseLinkedAccountReturn(query: string): LinkedAccountReturn | null {
  const parameters = new URLSearchParams(query);
  const connected = knownProvider(parameters.get("connected"));
  if (connected) return { kind: "connected", provider: connected };
  const code = parameters.get("connectionError");
  if (!code) return null;
  const provider = knownProvider(parameters.get("provider"));
  return { kind: "error", provider, code: code.slice(0, LONGEST_CODE) };
}

export function linkedAccountReturnText({ kind, provider, code }: LinkedAccountReturn): string {
  const name = provider ? LINKED_ACCOUNT_PROVIDER_NAMES[provider] : "that account";
  if (kind === "connected") return `${name} is connected. It shows on your profile.`;
  if (code === "denied") return `Connecting ${name} was cancelled on their page.`;
  if (code === "state") return `That sign-in expired or was already used. Try connecting ${name} again.`;
  if (code === "unavailable") return `${name} isn't set up on this server yet.`;
  return `${name} didn't answer properly. Try again in a moment.`;
}
