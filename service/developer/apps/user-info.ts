/** What an app learns of somebody who has signed in to it: who they are, and no more than they have allowed. */
import { ApiFailure } from "../../failure";
import { Answer } from "../../http";
import { profileOf } from "../../people/records";
import { answerPicture } from "../../pictures";
import type { Routes } from "../../router";
import type { Service } from "../../service";
import { signInAppTables } from "./app-records";
import { usedSignIn } from "./tokens";

export function userInfoRoutes(service: Service): Routes {
  return {
    "GET /v2/oauth/userinfo": (call) => {
      // No token, an ended one and a user who is gone all come to the same invalidToken answer.
      const signIn = call.token === null ? null : usedSignIn(service, call.token);
      const user = signIn && service.users.get(signIn.userId);
      if (!user) return invalidToken();
      const { scopes, grantId, userId } = signIn;
      const picture = pictureAddress(service, grantId, userId);
      // Without an account the spread below adds nothing, so the email fields are left out even
      // where the scope allows them.
      const [account] = service.accounts.listBy("userId", user.id);
      return {
        sub: user.id,
        ...(scopes.includes("identify") && {
          preferred_username: user.username,
          name: user.displayName,
          picture: picture && `${call.origin}${picture}`,
        }),
        ...(scopes.includes("email") &&
          account && { email: account.email, email_verified: account.verified }),
      };
    },

    // Websites show pictures by their address alone, so it holds all that is needed and can't be guessed.
    "GET /v2/oauth/pictures/:picture": (call) => {
      const [grantId = "", userId = ""] = opened(service, call.param("picture")).split(" ");
      // The grant is looked up at every view, so an address that a website has kept stops working
      // once the grant is gone.
      if (signInAppTables(service).grants.get(grantId)) return answerPicture(service, userId);
      throw new ApiFailure(404, "not_found", "There is no picture.");
    },
  };
}

function invalidToken(): Answer {
  const body = {
    error: "invalid_token",
    error_description: "The access token has ended, or was taken back.",
  };
  return Answer.json(body, 401, { "www-authenticate": 'Bearer error="invalid_token"' });
}

/**
 * Undefined where the person has no photo, so that no address is given out that leads nowhere.
 */
function pictureAddress(service: Service, grantId: string, userId: string): string | undefined {
  const { photoRev } = profileOf(service, userId);
  if (photoRev === null) return undefined;
  // The route splits the opened text at the space, so neither id may hold one. The sealed text is
  // encoded to fit into one part of the path.
  return `/v2/oauth/pictures/${encodeURIComponent(service.vault.seal(`${grantId} ${userId}`))}`;
}

/**
 * What the vault refuses to open becomes an empty text, so the picture route needs no error
 * handling of its own.
 */
function opened({ vault }: Service, sealed: string): string {
  try {
    return vault.open(sealed);
  } catch {
    return "";
  }
}
