/** Accounts elsewhere that somebody shows on their profile, with what they did there lately. */
import {
  LINKED_ACCOUNT_PROVIDER_NAMES,
  type LinkedAccountProvider,
} from "../../../contract/people/linked-account-providers";
import type { LinkedAccount } from "../../../contract/people/people-records";
import { entryOf } from "../../../contract/reading/entry-of";
import { SafeLink } from "../../application/ui/links/safe-link";
import "./linked-accounts.css";

/**
 * Headings by the `itemsKind` of an account. A kind without an entry here falls back to "Lately"
 * in `Account`, so a new kind still gets a heading.
 */
const ITEMS_LABELS: Readonly<Record<string, string>> = {
  "recently-played": "Recently played",
  watching: "Watching",
  "now-playing": "Listening now",
  "top-artists": "Top artists",
  "recently-watched": "Recently watched",
};

/**
 * The first five items are shown, in the order in which they came; of eight, the last three are
 * dropped.
 */
const ITEMS_SHOWN = 5;

/**
 * `URL.parse` gives null for text that isn't an absolute address, so such text yields false and
 * nothing is thrown. Only the `https:` scheme passes; `http:` and `javascript:` don't. As a type
 * guard it also rules out null for the caller.
 */
export function isHttpsAddress(address: string | null): address is string {
  return address !== null && URL.parse(address)?.protocol === "https:";
}

type ShownAccount = LinkedAccount & { provider: LinkedAccountProvider };

/**
 * Drops accounts of an unknown provider, which have no display name to look up, and those without
 * an https address. The order of the rest is kept.
 */
function visibleLinkedAccounts(accounts: readonly LinkedAccount[]): ShownAccount[] {
  return accounts.filter(
    (account): account is ShownAccount => account.provider !== "unknown" && isHttpsAddress(account.url),
  );
}

export function LinkedAccountsBox({ list }: { list: readonly LinkedAccount[] }) {
  const accounts = visibleLinkedAccounts(list);
  // Tested after filtering, so a list in which nothing may be shown leaves no bare heading behind.
  if (accounts.length === 0) return null;
  return (
    <section>
      <h3>Connections</h3>
      <ul className="linked-accounts">
        {accounts.map((account) => (
          <li key={account.provider}>
            <Account account={account} />
          </li>
        ))}
      </ul>
    </section>
  );
}

/**
 * An item's own address is optional: with an https address its title becomes a link, otherwise it
 * stays plain text, so a missing address doesn't hide the item.
 */
function Account({ account: { provider, name, url, itemsKind, items } }: { account: ShownAccount }) {
  const providerName = LINKED_ACCOUNT_PROVIDER_NAMES[provider];
  return (
    <>
      <span className={`connection-mark cm-${provider}`} aria-hidden>
        {providerName.charAt(0)}
      </span>
      {providerName} <SafeLink href={url}>{name}</SafeLink>
      {items.length > 0 && (
        <>
          <h4>{entryOf(ITEMS_LABELS, itemsKind) ?? "Lately"}</h4>
          <ul>
            {items.slice(0, ITEMS_SHOWN).map((item) => (
              <li key={`${item.title} ${item.subtitle}`}>
                {isHttpsAddress(item.url) ? <SafeLink href={item.url}>{item.title}</SafeLink> : item.title}
                {item.subtitle && ` · ${item.subtitle}`}
              </li>
            ))}
          </ul>
        </>
      )}
    </>
  );
}
