/** What the user has sent is kept, however little time the page has left. */
import { it } from "vitest";
import { newPerson } from "../service/testing/people";
import { serviceForFile } from "../service/testing/running";
import { newCommunity } from "../service/testing/talk";
import { signUpIn } from "./sign-up";
import { appForFile } from "./start-app";

const service = await serviceForFile();
const community = await newCommunity(service, await newPerson(service, "Ben"));
const app = await appForFile({ service });

it("a message is still there when the app ends before the page hears that it is on the disk", async () => {
  await signUpIn(app.page, service, community, "Ada");
  await app.page.getByRole("link", { name: "Channel general" }).click();
  const box = app.page.getByRole("textbox", { name: "Message general" });
  await box.waitFor();
  await app.page.evaluate(() => {
    const { put } = IDBObjectStore.prototype;
    const isShown = () =>
      [...document.querySelectorAll("article")].some(({ textContent }) =>
        textContent?.includes("Buy lemons"),
      );
    const hang = () => {
      console.log("written");
      for (const end = performance.now() + 10_000; performance.now() < end; );
    };
    IDBObjectStore.prototype.put = function (value, key) {
      // The draft is written at the same place before.
      if (key === "waiting" && isShown()) queueMicrotask(hang);
      return put.call(this, value, key);
    };
  });
  const written = app.page.waitForEvent("console", (line) => line.text() === "written");
  await box.fill("Buy lemons");
  // The page never answers that it has the key.
  box.press("Enter").catch(() => {});
  await written;
  await app.restart();
  await app.page.getByRole("article").filter({ hasText: "Buy lemons" }).waitFor({ timeout: 20_000 });
});
