/** Asks the providers again what people did there lately. */
import { announcePerson } from "../people/announce";
import { type LinkedAccountRecord, linkedAccountTable } from "../people/linked-account-records";
import type { Service } from "../service";
import { readAccount } from "./providers";

const PAUSE_MS = 5 * 60_000;

export function refreshAccounts(service: Service): void {
  const latest = service.now() - PAUSE_MS;
  for (const link of linkedAccountTable(service).filter(({ askedAt }) => askedAt <= latest)) {
    refresh(service, link);
  }
}

function refresh(service: Service, { id, userId, token }: LinkedAccountRecord): void {
  const links = linkedAccountTable(service);
  const account = readAccount(service, service.vault.open(token));
  if (account === "taken back") {
    links.remove(id);
    announcePerson(service, userId);
  } else {
    // Whoever looks at the profile next sees it; pages aren't told of every song.
    links.update(id, { askedAt: service.now(), ...(account !== "silent" && { account }) });
  }
}
