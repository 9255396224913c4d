/** The end of an account. The service keeps nothing of the person but what others have received. */
import * as v from "valibot";
import { ApiFailure } from "../failure";
import type { Routes } from "../router";
import type { Service } from "../service";
import { appointedAccounts } from "./appointments";
import { forgetEmailChanges } from "./email-change";
import { accountEndOf, rememberEnd } from "./ended-accounts";
import * as field from "./fields";
import { forgetFreshStart } from "./fresh-start";
import { forgetCodes } from "./one-time-codes";
import { forgetPairings } from "./pairing";
import { forgetPasskeys } from "./passkeys";
import { confirmPassword } from "./passwords";
import type { AccountRecord, SessionRecord } from "./records";
import { forgetMoves } from "./recovery";
import { endSessions, hasJustSignedIn, sessionIdOf, signedInAccount } from "./sessions";
import { forgetSocialSignIns } from "./social";
import { removeUser } from "./users";
import { ownedAlone } from "./workspaces";

const deleteBody = v.object({ password: field.password, confirmEmail: field.email });

export function deletionRoutes(service: Service): Routes {
  return {
    "DELETE /v2/account": async (call) => {
      const { password, confirmEmail } = await call.json(deleteBody);
      // The first answer may have been lost.
      const deletedAt = accountEndOf(service, sessionIdOf(call.token ?? ""));
      if (deletedAt !== null) return { deleted: true, deletedAt };
      const { account, session } = signedInAccount(service, call);
      if (confirmEmail !== account.email) {
        throw new ApiFailure(400, "confirm_mismatch", "That isn't this account's email address.");
      }
      if (account.password !== null) await confirmPassword(service, call, account, password);
      else if (!hasJustSignedIn(service, session)) {
        const message = "Sign in with your provider again, and come back within five minutes.";
        throw new ApiFailure(403, "sign_in_again", message);
      }
      const workspaces = account.userId === null ? [] : ownedAlone(service, account.userId);
      if (workspaces.length > 0) {
        const message = "You still own communities. Hand them over or delete them first.";
        throw new ApiFailure(409, "owns_workspaces", message, { workspaces });
      }
      endAccount(service, account);
      return { deleted: true, deletedAt: service.now() };
    },
  };
}

/** What the account's own modules keep of it. */
const TRACES = [
  forgetCodes,
  forgetMoves,
  forgetEmailChanges,
  forgetPasskeys,
  forgetPairings,
  forgetFreshStart,
  forgetSocialSignIns,
] as const;

function endAccount(service: Service, account: AccountRecord): void {
  const isOwn = ({ accountId }: SessionRecord) => accountId === account.id;
  const places = [
    ...service.sessions.filter(isOwn),
    ...service.devices.listBy("userId", account.userId ?? ""),
  ];
  service.store.together(() => {
    // While the address still says whom it means.
    appointedAccounts(service);
    rememberEnd(
      service,
      places.map(({ id }) => id),
    );
    for (const forget of TRACES) forget(service, account);
    if (account.userId !== null) removeUser(service, account.userId);
    service.accounts.remove(account.id);
    endSessions(service, isOwn);
  });
  service.store.settle();
}
