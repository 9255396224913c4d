/** The requests that connect accounts elsewhere with the user's profile. */
import * as v from "valibot";
import type { LinkedAccountProvider } from "../../../contract/people/linked-account-providers";
import { LINKED_ACCOUNT_PROVIDERS } from "../../../contract/people/linked-account-providers";
import { LinkedAccount } from "../../../contract/people/people-records";
import { enumOrUnknown, orNull, record } from "../../../contract/reading/record";
import type { ApiOwner } from "../../application/api/api";
import { path } from "../../application/api/path";

/**
 * The shape that the server's answer is checked against for one provider. `account` and
 * `connectedAt` may be null, so a reader can't take them as given merely because the entry exists.
 */
const LinkedAccountStatus = record({
  provider: enumOrUnknown(LINKED_ACCOUNT_PROVIDERS),
  /** The service can reach this provider. */
  available: v.boolean(),
  connected: v.boolean(),
  /** On the user's profile. */
  visible: v.boolean(),
  account: orNull(LinkedAccount),
  connectedAt: orNull(v.number()),
});
/**
 * Inferred from the schema above, so the type follows any change to it. Sharing the name works
 * because TypeScript keeps types and values apart.
 */
export type LinkedAccountStatus = v.InferOutput<typeof LinkedAccountStatus>;

const StatusesAnswer = record({ connections: v.array(LinkedAccountStatus) });
const StartAnswer = record({ url: v.string() });

/**
 * Unwraps the list from the `connections` field of the answer, so callers don't depend on the
 * envelope.
 */
export async function fetchLinkedAccounts({ api }: ApiOwner): Promise<LinkedAccountStatus[]> {
  return (await api.json("GET", "/v2/connections", StatusesAnswer)).connections;
}

/** Gives the address of the provider's sign-in page. */
export async function startLinkedAccount(
  { api }: ApiOwner,
  provider: LinkedAccountProvider,
): Promise<string> {
  return (await api.json("POST", path`/v2/connections/${provider}/start`, StartAnswer)).url;
}

/**
 * Sends the wanted state instead of a toggle, so repeating the request asks for the same result.
 * It hands back no new status; a caller that shows the list has to refresh its own copy.
 */
export async function setLinkedAccountVisible(
  { api }: ApiOwner,
  provider: LinkedAccountProvider,
  visible: boolean,
): Promise<void> {
  await api.call("PUT", path`/v2/connections/${provider}`, { body: { visible } });
}

/**
 * Resolves without a value, so here too the caller must bring its list up to date.
 */
export async function disconnectLinkedAccount(
  { api }: ApiOwner,
  provider: LinkedAccountProvider,
): Promise<void> {
  await api.call("DELETE", path`/v2/connections/${provider}`);
}
