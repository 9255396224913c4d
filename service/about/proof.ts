/**
 * Lets this user's other programs tell the service from whatever else may answer on its port. Only who can read the data
 * folder has the key that opens the proof, and the address in it keeps anybody from passing on the proof of another. A copy
 * of the folder has the same key, so the proof also names the folder by what it keeps where it is moved.
 */
import { statSync } from "node:fs";
import type { Routes } from "../router";
import type { Service } from "../service";

export function proofRoutes({ vault, folder }: Service): Routes {
  const { dev, ino } = statSync(folder, { bigint: true });
  return {
    "GET /proof/:nonce": (call) => ({
      proof: vault.seal(`${call.origin} ${call.param("nonce")} ${dev}:${ino}`),
    }),
  };
}
