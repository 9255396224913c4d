/** Signing up and in, the devices that hold an account's keys, and the account itself. */
import { leftovers } from "../leftovers";
import type { Area } from "../service";
import { accountRoutes } from "./account";
import { deletionRoutes } from "./deletion";
import { deviceRoutes } from "./devices";
import { emailChangeRoutes } from "./email-change";
import { freshStartRoutes } from "./fresh-start";
import { keyBackupRoutes } from "./key-backup";
import { pairingRoutes } from "./pairing";
import { passkeyRoutes } from "./passkeys";
import { recoveryRoutes } from "./recovery";
import { registrationRoutes } from "./registration";
import { signInRoutes } from "./sign-in";
import { socialRoutes } from "./social";
import { twoStepRoutes } from "./two-step";

export const accountArea: Area = {
  routes: [
    registrationRoutes,
    signInRoutes,
    socialRoutes,
    recoveryRoutes,
    twoStepRoutes,
    passkeyRoutes,
    accountRoutes,
    emailChangeRoutes,
    deletionRoutes,
    keyBackupRoutes,
    freshStartRoutes,
    deviceRoutes,
    pairingRoutes,
  ],
  start: leftovers.goOn,
  features: ["account-delete", "email-change", "key-backup", "recovery-codes", "two-step"],
};
