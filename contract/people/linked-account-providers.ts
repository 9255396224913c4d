/** Where people have accounts that their profile can show, and what is said of a sign-in there. */
export const LINKED_ACCOUNT_PROVIDERS = ["steam", "anilist", "lastfm", "trakt"] as const;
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

export function knownProvider(text: string | null): LinkedAccountProvider | null {
  return LINKED_ACCOUNT_PROVIDERS.find((provider) => provider === text) ?? null;
}

export function linkedAccountReturnText({ kind, provider, code }: LinkedAccountReturn): string {
  const name = provider ? LINKED_ACCOUNT_PROVIDER_NAMES[provider] : "that account";
  if (kind === "connected") return `${name} is connected. It shows on your profile.`;
  if (code === "denied") return `Connecting ${name} was cancelled on their page.`;
  if (code === "state") return `That sign-in expired or was already used. Try connecting ${name} again.`;
  if (code === "unavailable") return `${name} isn't set up on this server yet.`;
  return `${name} didn't answer properly. Try again in a moment.`;
}
