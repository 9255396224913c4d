/*
 * Starts the app against a test service, prints its console, errors, title, address and first 400
 * characters of text, saves a screenshot and times the stop. It asserts nothing, so only a thrown
 * error fails it.
 */
import { test } from "vitest";
import { startApp, startTestService } from "./start-app";
test("look", async () => {
  const service = await startTestService();
  const app = await startApp({ service });
  app.page.on("console", (m) => console.log("console:", m.text()));
  app.page.on("pageerror", (m) => console.log("error:", m.message));
  await app.page.waitForTimeout(3000);
  console.log(await app.page.title(), app.page.url(), await app.page.evaluate(() => document.body.innerText.slice(0, 400)));
  await app.page.screenshot({ path: "/tmp/app.png" });
  const started = Date.now();
  await app.stop();
  console.log("stopped in", Date.now() - started);
  await service.stop();
});
