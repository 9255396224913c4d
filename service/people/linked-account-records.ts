/** The accounts elsewhere that people have connected, with what is known of them. */
import type { LinkedAccountProvider } from "../../contract/people/linked-account-providers";
import type { LinkedAccount } from "../../contract/people/people-records";
import { HOUR_MS } from "../../contract/time/durations";
import type { Service } from "../service";

export interface LinkedAccountRecord {
  /** The user's and the provider's. */
  id: string;
  userId: string;
  provider: LinkedAccountProvider;
  /** What opens the account there, sealed. */
  token: string;
  visible: boolean;
  connectedAt: number;
  /** As the provider told it last. */
  account: LinkedAccount;
  askedAt: number;
}

/** What somebody did before isn't what they do lately, should the provider tell nothing newer. */
const LATELY_MS = HOUR_MS;

export const linkedAccountId = (userId: string, provider: string) => `${userId}:${provider}`;

export function linkedAccountTable({ store }: Pick<Service, "store">) {
  return store.table<LinkedAccountRecord>("linked_accounts");
}

export function shownAccounts(service: Service, userId: string): LinkedAccount[] {
  const shown = linkedAccountTable(service)
    .listBy("userId", userId)
    .filter(({ visible }) => visible);
  return shown.map(({ account }) => {
    const isRecent = service.now() - account.updatedAt < LATELY_MS;
    return isRecent ? account : { ...account, items: [] };
  });
}
