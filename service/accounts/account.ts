/** The signed-in account itself: its name and password, its sessions and workspaces. */
import * as v from "valibot";
import { ApiFailure } from "../failure";
import type { Routes } from "../router";
import type { Service } from "../service";
import { describeAccount, tellOwner } from "./accounts";
import * as field from "./fields";
import { endFreshStart } from "./fresh-start";
import { forgetCodes } from "./one-time-codes";
import { checkNewPassword, confirmPassword, forgetGuesses, hashPassword } from "./passwords";
import { forgetMoves } from "./recovery";
import { endSessions, signedInAccount } from "./sessions";
import { workspacesOf } from "./workspaces";

/** Every account has this workspace; its communities add theirs. */
const PERSONAL = { id: "personal", kind: "personal", name: "Personal" };

const passwordBody = v.object({ currentPassword: field.password, newPassword: field.password });

export function accountRoutes(service: Service): Routes {
  return {
    "GET /v2/account": (call) => {
      const { account, session } = signedInAccount(service, call);
      const { id, deviceId, createdAt } = session;
      return { account: describeAccount(service, account, deviceId), session: { id, deviceId, createdAt } };
    },

    "PATCH /v2/account": async (call) => {
      const { name } = await call.json(v.object({ name: field.displayName }));
      const { account, session } = signedInAccount(service, call);
      const renamed = service.accounts.update(account.id, { name });
      return { account: describeAccount(service, renamed, session.deviceId) };
    },

    "POST /v2/account/password": async (call) => {
      const { currentPassword, newPassword } = await call.json(passwordBody);
      const { account, session } = signedInAccount(service, call);
      checkNewPassword(newPassword, account.email);
      // First, so that nothing can come between the confirmation and the change.
      const password = await hashPassword(service, call, newPassword);
      await confirmPassword(service, call, account, currentPassword);
      // The key backup opens with the old password only; a device that holds the keys makes the next one.
      service.store.together(() => {
        service.accounts.update(account.id, { password, keyBackup: null });
        forgetGuesses(service, account);
        // Whoever had begun to reset the old one may be why there is a new one.
        forgetCodes(service, account);
        forgetMoves(service, account);
        endFreshStart(service, account);
        endSessions(service, ({ id, accountId }) => accountId === account.id && id !== session.id);
        const subject =
          'The password of your Vantro account was changed. If somebody else did it, choose "I forgot my password"';
        tellOwner(service, account, subject);
      });
      return { ok: true };
    },

    "GET /v2/account/sessions": (call) => {
      const { account, session } = signedInAccount(service, call);
      const sessions = service.sessions
        .filter(({ accountId }) => accountId === account.id)
        .sort((one, other) => other.lastUsedAt - one.lastUsedAt)
        .map(({ id, label, deviceId, createdAt, lastUsedAt }) => {
          return { id, label, deviceId, createdAt, lastUsedAt, current: id === session.id };
        });
      return { sessions };
    },

    "DELETE /v2/account/sessions/:id": (call) => {
      const { account } = signedInAccount(service, call);
      const session = service.sessions.get(call.param("id"));
      if (session?.accountId !== account.id) {
        throw new ApiFailure(404, "not_found", "That session has ended already.");
      }
      endSessions(service, ({ id }) => id === session.id);
      return { ok: true };
    },

    "GET /v2/workspaces": (call) => {
      const { selectedWorkspaceId, userId } = signedInAccount(service, call).account;
      const communities = userId === null ? [] : workspacesOf(service, userId);
      return { workspaces: [PERSONAL, ...communities], selectedWorkspaceId };
    },

    "PUT /v2/account/preferences": async (call) => {
      const { selectedWorkspaceId } = await call.json(
        v.object({ selectedWorkspaceId: v.nullable(v.pipe(v.string(), v.maxLength(64))) }),
      );
      const { account } = signedInAccount(service, call);
      service.accounts.update(account.id, { selectedWorkspaceId });
      return { selectedWorkspaceId };
    },
  };
}
