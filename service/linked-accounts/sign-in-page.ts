/** The page that stands in for a provider's own. */
import {
  LINKED_ACCOUNT_PROVIDER_NAMES,
  type LinkedAccountProvider,
} from "../../contract/people/linked-account-providers";
import { page } from "../accounts/social-pages";
import type { Answer } from "../http";

/**
 * Builds the form that `decide` in sign-in.ts evaluates: the form names no address, so it posts
 * back to the one it was opened at. Cancel skips the browser's validation, since `decide` answers
 * it before looking at the name.
 */
export function providerPage(provider: LinkedAccountProvider, username: string): Answer {
  const label = LINKED_ACCOUNT_PROVIDER_NAMES[provider];
  // The name's pattern allows what `accountForm` accepts. Its backslash is doubled because the
  // template literal turns two into the one that the browser needs.
  return page(
    `Sign in with ${label}`,
    `<h1>Sign in with ${label}</h1>
    <p>This page stands in for ${label} on this machine. Be whoever you like.</p>
    <p>Vantro will show the account on the profile of <strong>@${username}</strong>. Go on only if that is you.</p>
    <form method="post">
      <label>Name <input name="name" required pattern="[A-Za-z0-9_\\-]{2,32}" autofocus></label>
      <button name="decision" value="continue">Continue</button>
      <button name="decision" value="cancel" formnovalidate>Cancel</button>
      <p>What else can happen to this account:</p>
      <button name="decision" value="take back">Take back what Vantro may see</button>
      <button name="decision" value="silence">Don't answer until the next sign-in</button>
    </form>`,
  );
}
