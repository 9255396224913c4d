/** What the service says about itself before anybody signs in. */
import { ATTACHMENT_MAX_BYTES, FILE_MAX_BYTES } from "../attachments/limits";
import type { Routes } from "../router";
import type { Service } from "../service";

export const SERVICE_VERSION = "1.0.0-local";

export function serverInfoRoutes(service: Service): Routes {
  const features = service.areas.flatMap((area) => area.features ?? []).sort();
  return {
    "GET /v1/server-info": () => ({
      version: SERVICE_VERSION,
      api: 2,
      minClientApi: 1,
      instanceName: "Vantro on this machine",
      registration: service.invitation === null ? "open" : "invite",
      // Voice rooms come with the calls.
      calling: features.includes("voice-rooms"),
      attachmentMaxBytes: ATTACHMENT_MAX_BYTES,
      fileMaxBytes: FILE_MAX_BYTES,
      accounts: {
        registration: true,
        legacyLogin: true,
        legacyRegistration: false,
        legacyMigration: false,
        legacyMigrationRequired: false,
      },
      features,
      federation: null,
      passkeys: { webOrigins: service.webOrigins },
    }),
  };
}
