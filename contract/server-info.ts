/** What the server says about itself. Optional parts of the app are on when their name is in `features`. */
import * as v from "valibot";
import { orNull, record } from "./reading/record";

export const ServerInfo = record({
  version: v.string(),
  api: v.number(),
  minClientApi: v.number(),
  instanceName: orNull(v.string()),
  /** "invite" when signing up needs an invitation code. */
  registration: v.string(),
  calling: v.boolean(),
  attachmentMaxBytes: v.number(),
  /** Takes precedence over `attachmentMaxBytes`. */
  fileMaxBytes: v.optional(v.number()),
  /** Absent on servers that are too old for e-mail accounts. */
  accounts: v.optional(
    record({
      registration: v.boolean(),
      legacyLogin: v.boolean(),
      legacyRegistration: v.boolean(),
      legacyMigration: v.boolean(),
      legacyMigrationRequired: v.optional(v.boolean(), false),
    }),
  ),
  features: v.optional(v.array(v.string()), []),
  federation: v.nullish(record({ domain: v.string() })),
  /** The web origins whose pages may use passkeys. */
  passkeys: v.nullish(record({ webOrigins: v.array(v.string()) })),
});
export type ServerInfo = v.InferOutput<typeof ServerInfo>;
