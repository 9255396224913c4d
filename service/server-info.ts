/** What the service says about itself before anybody signs in. */
import type { Routes } from "./router";
import type { Service } from "./service";

/** Optional parts of the client that this service answers for. */
const FEATURES = ["account-delete", "key-backup", "recovery-codes", "self-controls", "two-step"];

export function serverInfoRoutes(service: Service): Routes {
  return {
    "GET /v1/server-info": () => ({
      version: "1.0.0-local",
      api: 2,
      minClientApi: 1,
      instanceName: "Vantro on this machine",
      registration: service.invitation === null ? "open" : "invite",
      calling: false,
      attachmentMaxBytes: 100 * 1024 * 1024,
      accounts: {
        registration: true,
        legacyLogin: true,
        legacyRegistration: false,
        legacyMigration: false,
        legacyMigrationRequired: false,
      },
      features: FEATURES,
      federation: null,
      passkeys: { webOrigins: service.webOrigins },
    }),
  };
}
