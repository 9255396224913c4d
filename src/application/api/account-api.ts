/** The signed-in account itself: its name, password, recovery codes, sessions and workspaces. */
import * as v from "valibot";
import { Account, AccountSessionInfo, Workspace } from "../../../contract/accounts/account-records";
import { record } from "../../../contract/reading/record";
import { Done } from "./account-answers";
import type { ApiOwner } from "./api";
import { path } from "./path";

/**
 * The session here is a short form with just these three members, unlike the entries of the
 * session list.
 */
const OwnAccount = record({
  account: Account,
  session: record({ id: v.string(), deviceId: v.nullable(v.string()), createdAt: v.number() }),
});
const RenamedAccount = record({ account: Account });
/**
 * Only true is accepted, so an answer that says false is a decode failure and callers needn't look
 * at the flag.
 */
const Deleted = record({ deleted: v.literal(true), deletedAt: v.number() });
/**
 * A nullable createdAt may be null, but it has to be present; an answer without it is refused.
 */
const RecoveryCodesStatus = record({
  remaining: v.number(),
  total: v.number(),
  createdAt: v.nullable(v.number()),
});
const RecoveryCodes = record({ codes: v.array(v.string()), createdAt: v.number() });
const Sessions = record({ sessions: v.array(AccountSessionInfo) });
const SelectedWorkspace = record({ selectedWorkspaceId: v.nullable(v.string()) });
/**
 * The list comes together with the selection, whose member is taken from the schema that
 * selectWorkspace reads, so the two can't drift apart.
 */
const Workspaces = record({ workspaces: v.array(Workspace), ...SelectedWorkspace.entries });

export function me({ api }: ApiOwner) {
  return api.json("GET", "/v2/account", OwnAccount);
}

/**
 * The service wraps the account in an object; callers get the account as it is after the change.
 */
export async function rename({ api }: ApiOwner, name: string): Promise<Account> {
  return (await api.json("PATCH", "/v2/account", RenamedAccount, { body: { name } })).account;
}

export function changePassword({ api }: ApiOwner, currentPassword: string, newPassword: string) {
  return api.json("POST", "/v2/account/password", Done, { body: { currentPassword, newPassword } });
}

/**
 * The password and the address typed for confirmation travel in the body of the DELETE, not in its
 * URL.
 */
export function deleteAccount({ api }: ApiOwner, password: string, confirmEmail: string) {
  return api.json("DELETE", "/v2/account", Deleted, { body: { password, confirmEmail } });
}

export function recoveryCodesStatus({ api }: ApiOwner) {
  return api.json("GET", "/v2/account/recovery-codes", RecoveryCodesStatus);
}

/**
 * The codes are in this answer, while recoveryCodesStatus gives only their numbers.
 */
export function makeRecoveryCodes({ api }: ApiOwner, password: string) {
  return api.json("POST", "/v2/account/recovery-codes", RecoveryCodes, { body: { password } });
}

export function revokeRecoveryCodes({ api }: ApiOwner, password: string) {
  return api.json("POST", "/v2/account/recovery-codes/revoke", Done, { body: { password } });
}

export async function sessions({ api }: ApiOwner): Promise<AccountSessionInfo[]> {
  return (await api.json("GET", "/v2/account/sessions", Sessions)).sessions;
}

/**
 * No answer is read, so success rests on the status alone. The path tag escapes the id.
 */
export function endSession({ api }: ApiOwner, id: string): Promise<void> {
  return api.call("DELETE", path`/v2/account/sessions/${id}`);
}

export function selectWorkspace({ api }: ApiOwner, id: string | null) {
  // A null id is sent as null. Undefined would vanish from the JSON and leave the service with an
  // empty object.
  const body = { selectedWorkspaceId: id };
  return api.json("PUT", "/v2/account/preferences", SelectedWorkspace, { body });
}

export function workspaces({ api }: ApiOwner) {
  return api.json("GET", "/v2/workspaces", Workspaces);
}
