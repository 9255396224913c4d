/** Showing what one plays elsewhere: the way through the system's browser and back, and what a friend sees of it. */
import { chmod, mkdtemp, readFile, rm, writeFile } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterAll, expect, test, vi } from "vitest";
import { decide, openSignIn } from "../service/testing/linked-accounts";
import { newPerson } from "../service/testing/people";
import { serviceForFile } from "../service/testing/running";
import { newCommunity } from "../service/testing/talk";
import { signUpIn } from "./sign-up";
import { appForFile } from "./start-app";

const folder = await mkdtemp(join(tmpdir(), "vantro-opener-"));
afterAll(() => rm(folder, { recursive: true }));
const opened = join(folder, "opened");
/** Notes the address that the app opens, in place of the system's browser. */
await writeFile(join(folder, "xdg-open"), `#!/bin/sh\nprintf %s "$1" > "${opened}"\n`);
await chmod(join(folder, "xdg-open"), 0o755);
vi.stubEnv("PATH", `${folder}:${process.env.PATH}`);

const service = await serviceForFile();
const community = await newCommunity(service, await newPerson(service, "Host"));
const [{ page: ada }, { page: ben }] = await Promise.all([appForFile({ service }), appForFile({ service })]);
await signUpIn(ada, service, community, "Ada");
await signUpIn(ben, service, community, "Ben");

test("an account is connected in the browser, and a friend sees it for as long as it is shown", async () => {
  await ben.getByRole("button", { name: "Ada" }).first().click();
  const card = ben.getByRole("dialog", { name: "Ada" });
  await card.getByText("@ada", { exact: true }).waitFor();

  await ada.locator(".user-panel").getByRole("button", { name: "Settings", exact: true }).click();
  const settings = ada.getByRole("dialog", { name: "Settings" });
  await settings.getByRole("button", { name: "My Profile", exact: true }).click();
  const own = ada.getByRole("region", { name: "Connections" });
  await own.getByRole("button", { name: "Connect" }).first().click();
  await expect.poll(() => readFile(opened, "utf8").catch(() => "")).toContain(service.origin);
  const address = await readFile(opened, "utf8");
  await decide(address, await openSignIn(address), { name: "ada_plays" });

  await own.getByText("Steam · ada_plays").waitFor();
  await card.getByRole("link", { name: "ada_plays" }).waitFor();
  await card.getByText("Recently played").waitFor();
  await own.getByRole("switch", { name: "Show Steam on your profile" }).click();
  await card.getByRole("link", { name: "ada_plays" }).waitFor({ state: "detached" });
});
