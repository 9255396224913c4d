/** Chromium's settings for the app: those that no flag reaches, put into its profile before its first start. */

import { existsSync, mkdirSync, writeFileSync } from "node:fs";
import { join } from "node:path";

/** The app keeps its own sign-ins, so nothing offers to remember or to fill in what is typed into its forms. */
const PREFERENCES = {
  autofill: { credit_card_enabled: false, profile_enabled: false },
  credentials_enable_service: false,
};

export function prepareProfile(profile: string): void {
  const folder = join(profile, "Default");
  const file = join(folder, "Preferences");
  mkdirSync(folder, { recursive: true, mode: 0o700 });
  if (!existsSync(file)) writeFileSync(file, JSON.stringify(PREFERENCES), { mode: 0o600 });
}
