// @ts-check
/**
 * Installs the packages where they are missing, for the commands that are programs of theirs. With `--done`, npm has just
 * installed them, and it is noted that they are there.
 */
import { workAsOwner } from "./owner.mjs";
import { ensurePackages, notePackages } from "./packages.mjs";
import { runCommand } from "./setup.mjs";

await runCommand(async () => {
  if (!process.argv.includes("--done")) return ensurePackages();
  workAsOwner();
  // Without the tools there is nothing that could build the app.
  const isWhole = !process.env.npm_config_omit && process.env.NODE_ENV !== "production";
  if (isWhole) notePackages();
});
