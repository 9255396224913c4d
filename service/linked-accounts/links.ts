/** Connecting accounts elsewhere with one's profile, and letting go of them. */
import * as v from "valibot";
import {
  knownProvider,
  LINKED_ACCOUNT_PROVIDERS,
  type LinkedAccountProvider,
} from "../../contract/people/linked-account-providers";
import { signedInUser } from "../accounts/sessions";
import { ApiFailure } from "../failure";
import type { Call } from "../http";
import { announcePerson } from "../people/announce";
import {
  type LinkedAccountRecord,
  linkedAccountId,
  linkedAccountTable,
} from "../people/linked-account-records";
import type { Routes } from "../router";
import type { Service } from "../service";
import { endGrant, readAccount } from "./providers";

const changeBody = v.object({ visible: v.boolean() });

/**
 * Every route answers with what `describe` reads after the change, so a client can replace what it
 * shows without asking again.
 */
export function linkRoutes(service: Service): Routes {
  const links = linkedAccountTable(service);
  return {
    "GET /v2/connections": (call) => {
      const { user } = signedInUser(service, call);
      return {
        connections: LINKED_ACCOUNT_PROVIDERS.map((provider) => describe(service, user.id, provider)),
      };
    },

    "PUT /v2/connections/:provider": async (call) => {
      const { visible } = await call.json(changeBody);
      const { user } = signedInUser(service, call);
      const provider = providerOf(call);
      const link = links.get(linkedAccountId(user.id, provider));
      if (!link) throw new ApiFailure(404, "not_connected", "That account isn't connected any more.");
      // Only the visibility changes. The sealed token and the account stay, so showing it again
      // needs no new sign-in.
      links.update(link.id, { visible });
      announcePerson(service, user.id);
      return { connection: describe(service, user.id, provider) };
    },

    "DELETE /v2/connections/:provider": (call) => {
      const { user } = signedInUser(service, call);
      const provider = providerOf(call);
      const link = links.get(linkedAccountId(user.id, provider));
      // Disconnecting what isn't connected is no error: the answer is the same, but nothing is
      // announced, as nothing has changed.
      if (link) {
        service.store.together(() => unlink(service, link));
        announcePerson(service, user.id);
      }
      return { connection: describe(service, user.id, provider) };
    },
  };
}

/**
 * Turns the path's segment into one of the known providers, so that no record is looked up under a
 * name that a request made up.
 */
export function providerOf(call: Call): LinkedAccountProvider {
  const provider = knownProvider(call.param("provider"));
  if (provider) return provider;
  throw new ApiFailure(404, "not_found", "There is no such provider.");
}

/**
 * Picks the fields one by one, so the sealed token never gets into an answer. Without a record the
 * defaults stand in, and the form stays the same.
 */
function describe(service: Service, userId: string, provider: LinkedAccountProvider) {
  const link = linkedAccountTable(service).get(linkedAccountId(userId, provider));
  const { visible = false, account = null, connectedAt = null } = link ?? {};
  return { provider, available: true, connected: link !== undefined, visible, account, connectedAt };
}

/** Whether the provider let the account be read. It takes the place of the one that was connected before. */
export function link(
  service: Service,
  userId: string,
  provider: LinkedAccountProvider,
  token: string,
): boolean {
  const account = readAccount(service, token);
  // A string in place of an account is the reason why it couldn't be read. The new grant is then
  // ended, as no record will hold its token, and an account connected before stays untouched.
  if (typeof account === "string") {
    endGrant(service, token);
    return false;
  }
  // The id is made of the user and the provider, so each person has at most one account per
  // provider, while two people may connect the same one.
  const id = linkedAccountId(userId, provider);
  const before = linkedAccountTable(service).get(id);
  const now = service.now();
  service.store.together(() => {
    // This has to come before the new record is put: both have the same id, so the other way round
    // `unlink` would remove the new one.
    if (before) unlink(service, before);
    linkedAccountTable(service).put({
      id,
      userId,
      provider,
      token: service.vault.seal(token),
      visible: true,
      account,
      connectedAt: now,
      askedAt: now,
    });
  });
  // Announced only once the new record is in place, so that whoever reads the profile because of
  // it finds the new account.
  announcePerson(service, userId);
  return true;
}

/** The provider is told as well, so that what was sealed here opens nothing any more. */
export function unlink(service: Service, { id, token }: LinkedAccountRecord): void {
  // The grant is ended with the plain token, which only the vault can give back. Announcing the
  // change is left to the caller, since `link` puts a new record right afterwards and announces
  // both at once.
  endGrant(service, service.vault.open(token));
  linkedAccountTable(service).remove(id);
}
