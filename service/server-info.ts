/** What the service says about itself before anybody signs in. */
import type { Routes } from "./router";
import type { Service } from "./service";

/** Optional parts of the client that this service answers for. */
const FEATURES = [
  "account-delete",
  "animated-community-images",
  "channel-delete",
  "channel-preferences",
  "communities",
  "community-branding",
  "community-channels",
  "community-permissions",
  "community-preferences",
  "community-settings",
  "community-tags",
  "community-templates",
  "connections",
  "decoration-favorites",
  "forum-guidelines",
  "forum-tags",
  "group-add-policy",
  "group-photos",
  "guest-expiry",
  "invite-links",
  "key-backup",
  "leave-many",
  "message-collections",
  "message-requests",
  "permission-preview",
  "profile-collectibles",
  "profile-links",
  "profile-media",
  "profile-theme",
  "pronouns",
  "rail-folders",
  "recovery-codes",
  "reminders",
  "role-hoist",
  "saved-items",
  "search",
  "self-controls",
  "slowmode",
  "status-expiry",
  "suggested-people",
  "template-links",
  "two-step",
];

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
