/**
 * The outside providers, as this machine plays them. Whoever holds a token of an account reads from it, until its owner
 * takes that back there; and like any other service, a provider may fail to answer.
 */
import type { LinkedAccountProvider } from "../../contract/people/linked-account-providers";
import type { LinkedAccount } from "../../contract/people/people-records";
import { digest, newToken } from "../secrets";
import type { Service } from "../service";
import { latelyAt } from "./lately";

export interface OutsideAccount {
  provider: LinkedAccountProvider;
  name: string;
}

interface GrantRecord extends OutsideAccount {
  /** The token's digest. */
  id: string;
  isSilent: boolean;
}

const ADDRESSES: Readonly<Record<LinkedAccountProvider, string>> = {
  steam: "https://steamcommunity.com/id/",
  anilist: "https://anilist.co/user/",
  lastfm: "https://www.last.fm/user/",
  trakt: "https://trakt.tv/users/",
};

function grantTable({ store }: Pick<Service, "store">) {
  return store.table<GrantRecord>("outside_grants");
}

function grantsOf(service: Service, { provider, name }: OutsideAccount): GrantRecord[] {
  const isMeant = (grant: GrantRecord) => grant.name.toLowerCase() === name.toLowerCase();
  return grantTable(service).listBy("provider", provider).filter(isMeant);
}

/** Gives the token by which the account can be read from now on. */
export function openGrant(service: Service, account: OutsideAccount): string {
  const token = newToken();
  grantTable(service).put({ id: digest(token), ...account, isSilent: false });
  return token;
}

export function endGrant(service: Service, token: string): void {
  grantTable(service).remove(digest(token));
}

/** What its owner does in the account's settings there. */
export function endAllGrants(service: Service, account: OutsideAccount): void {
  for (const { id } of grantsOf(service, account)) grantTable(service).remove(id);
}

export function setSilent(service: Service, account: OutsideAccount, isSilent: boolean): void {
  for (const { id } of grantsOf(service, account)) grantTable(service).update(id, { isSilent });
}

export function readAccount(service: Service, token: string): LinkedAccount | "silent" | "taken back" {
  const grant = grantTable(service).get(digest(token));
  if (!grant) return "taken back";
  if (grant.isSilent) return "silent";
  const { provider, name } = grant;
  const now = service.now();
  return { provider, name, url: ADDRESSES[provider] + name, ...latelyAt(provider, now), updatedAt: now };
}
