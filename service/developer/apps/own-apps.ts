/** Registering apps that people sign in to. Their secrets are told once and never again. */
import * as v from "valibot";
import {
  isAllowedRedirectUri,
  LONGEST_REDIRECT_URI,
  MAX_REDIRECT_URIS,
} from "../../../contract/bots/redirect-uris";
import { signedInUser } from "../../accounts/sessions";
import { ApiFailure } from "../../failure";
import type { Call } from "../../http";
import { baseRev, checkBase, revisionOf } from "../../list-revisions";
import { visibleName } from "../../names";
import type { Routes } from "../../router";
import { digest, newId, newToken } from "../../secrets";
import type { Service } from "../../service";
import { removeApp, type SignInAppRecord, signInAppTables } from "./app-records";

/**
 * Lets people register apps, change their redirect addresses, replace their secrets and delete
 * them. The handlers that name an app go through `ownApp`, which settles both the session and the
 * ownership. `newSecret` makes a secret in two forms, plain for the answer and digested for the
 * record, and `describe` strips the digest from what is sent. So the plain secret is found only in
 * the answers that create or replace it.
 */
const MOST_APPS = 10;

const redirectUris = v.pipe(
  v.array(
    v.pipe(
      v.string(),
      v.maxLength(LONGEST_REDIRECT_URI),
      v.check(isAllowedRedirectUri, "Redirect URIs use https, or http://localhost, with no #fragment."),
    ),
  ),
  v.minLength(1),
  v.maxLength(MAX_REDIRECT_URIS),
  v.check((uris) => new Set(uris).size === uris.length, "Each redirect URI once."),
);
const newAppBody = v.object({ name: v.pipe(visibleName, v.maxLength(80)), redirectUris });
/**
 * There is no name here, so a change can only replace the list of addresses, and it replaces the
 * list as a whole.
 */
const changesBody = v.object({ redirectUris, baseRev });

export function ownAppRoutes(service: Service): Routes {
  const { apps } = signInAppTables(service);
  return {
    "GET /v2/developer/apps": (call) => {
      const { user } = signedInUser(service, call);
      return { apps: apps.listBy("ownerId", user.id).map(describe), limit: MOST_APPS };
    },

    "POST /v2/developer/apps": async (call) => {
      const body = await call.json(newAppBody);
      const { user } = signedInUser(service, call);
      // With nine apps a tenth is let through; with ten the answer is 403. Nothing awaits between
      // this count and the write, so two requests at once can't both take the last place.
      if (apps.listBy("ownerId", user.id).length >= MOST_APPS) {
        const message = `You can have up to ${MOST_APPS} apps. Delete one first.`;
        throw new ApiFailure(403, "limit_reached", message, { limit: MOST_APPS });
      }
      const { clientSecret, kept } = newSecret(service);
      const now = service.now();
      const app = { id: newId("app"), ownerId: user.id, ...body, ...kept, createdAt: now, updatedAt: now };
      return { app: describe(apps.put(app)), clientSecret };
    },

    "PATCH /v2/developer/apps/:app": async (call) => {
      // `baseRev` is split off so that it isn't written into the record with the changes.
      const { baseRev, ...changes } = await call.json(changesBody);
      const { id, redirectUris } = ownApp(service, call);
      // The client sends back the `rev` it got from `describe`. Holding it against the list as
      // stored now keeps an edit of an outdated list from overwriting a newer one.
      checkBase(baseRev, redirectUris);
      return { app: describe(apps.update(id, { ...changes, updatedAt: service.now() })) };
    },

    "DELETE /v2/developer/apps/:app": (call) => {
      removeApp(service, ownApp(service, call).id);
      return { ok: true };
    },

    "POST /v2/developer/apps/:app/secret": (call) => {
      const { id } = ownApp(service, call);
      const { clientSecret, kept } = newSecret(service);
      // The new digest takes the old one's place, so the former secret stops working at once.
      // `updatedAt` stays as it was; `secretRotatedAt` tells of this change.
      return { app: describe(apps.update(id, kept)), clientSecret };
    },
  };
}

function ownApp(service: Service, call: Call): SignInAppRecord {
  const { user } = signedInUser(service, call);
  const app = signInAppTables(service).apps.get(call.param("app"));
  // Somebody else's app gets the same 404 as a missing one, so the answer doesn't give away that
  // it exists.
  if (app?.ownerId === user.id) return app;
  throw new ApiFailure(404, "not_found", "That app isn't there any more.");
}

function newSecret(service: Service) {
  const clientSecret = `vts_${newToken()}`;
  // The digest covers the `vts_` prefix too, so a secret has to be digested whole when it's
  // compared.
  return { clientSecret, kept: { secret: digest(clientSecret), secretRotatedAt: service.now() } };
}

/**
 * Takes out what mustn't be shown and passes on the rest, so a new private field in the record has
 * to be taken out here as well.
 */
function describe({ ownerId: _, secret: __, ...shown }: SignInAppRecord) {
  return { ...shown, rev: revisionOf(shown.redirectUris) };
}
