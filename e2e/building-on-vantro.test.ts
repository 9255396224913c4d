/** An evening of somebody who builds: a bot that answers in a community, and a website that people sign in to. */
import { type ChildProcess, spawn } from "node:child_process";
import { fileURLToPath } from "node:url";
import * as oauth from "oauth4webapi";
import type { Page } from "playwright-core";
import { afterAll, expect, test } from "vitest";
import { newPerson } from "../service/testing/people";
import { serviceForFile } from "../service/testing/running";
import { ask, newCommunity } from "../service/testing/talk";
import { follow, press, signUpIn } from "./sign-up";
import { appForFile } from "./start-app";

const SITE = "https://seeds.test/signed-in";
/**
 * Resolved from this file, so the folder the tests are started in doesn't matter.
 */
const BOT = fileURLToPath(new URL("./dice-bot.mjs", import.meta.url));

const service = await serviceForFile();
const community = await newCommunity(service, await newPerson(service, "Host"));
const { page } = await appForFile({ service });
await signUpIn(page, service, community, "Ada", "ADMIN");
let program: ChildProcess | undefined;
// The bot is a process of its own and would outlive a failed test. It is undefined if the first
// test failed before starting it.
afterAll(() => void program?.kill());

const open = (path: string) => follow(page, path);
const agree = (question: string, name: string) =>
  page.getByRole("dialog", { name: question }).getByRole("button", { name, exact: true }).click();
/** Whoever keeps it says so: the app asks nobody who leaves then. */
const takeSecret = async () => {
  // The secret has to be read before the button is pressed, as the box goes away with it.
  const secret = await page.locator(".secret-box code").innerText();
  await press(page, "I've saved it");
  return secret;
};
/**
 * Relies on the ID being the first `code` element in the article.
 */
const idOf = (name: string) => page.getByRole("article", { name }).locator("code").first().innerText();

/** Read before the page gets it, which leaves at once: the browser forgets the answer with it. */
async function nextAnswer(path: string): Promise<{ answer: Promise<{ redirect: string }> }> {
  // Has to be called before the press that sends the request. The promise is wrapped in an object
  // because an async function that returned it bare would wait for it, and the answer can't come
  // before the caller has pressed.
  const browser = await page.context().newCDPSession(page);
  // Listens before `Fetch.enable`, so that no pause can be missed.
  const paused = new Promise<{ requestId: string }>((done) => browser.once("Fetch.requestPaused", done));
  const answer = paused.then(async ({ requestId }) => {
    // The body can be read while the response is held. Continuing then lets the page have it, and
    // detaching ends the interception.
    const { body, base64Encoded } = await browser.send("Fetch.getResponseBody", { requestId });
    await browser.send("Fetch.continueRequest", { requestId });
    await browser.detach();
    return JSON.parse(base64Encoded ? atob(body) : body);
  });
  // The `Response` stage pauses once the service has answered; at the request stage there would be
  // no body to read yet. Awaiting this means that the interception is on when the caller gets the
  // promise.
  await browser.send("Fetch.enable", { patterns: [{ urlPattern: `*${path}`, requestStage: "Response" }] });
  return { answer };
}

test("a bot answers one person and everybody, and posts by itself, until it is removed", async () => {
  await open("/settings/developer");
  await press(page, "New bot");
  await page.getByLabel("Bot name").fill("Dice");
  await press(page, "Make bot");
  // The bot gets the service's address and its token through the environment, on top of the test's
  // own variables.
  const env = { ...process.env, API: service.origin, TOKEN: await takeSecret() };
  program = spawn(process.execPath, [BOT], { env, stdio: "inherit" });
  const botId = await idOf("Dice");

  await open("/workspace/bots");
  await page.getByLabel("Bot ID").fill(botId);
  await press(page, "Look up");
  await press(page, "Add to community");
  await page.getByText("Bots here · 1").waitFor();

  // The program tells the service of its commands as soon as it runs.
  const known = `GET /v1/orgs/${community.orgId}/commands?channelId=${community.channels.general}`;
  // Sending a command before both are known would find no option to pick, so this polls until the
  // bot has registered them.
  await expect.poll(async () => (await ask(service, community.owner, known)).commands).toHaveLength(2);
  await open(`/home/c/${community.channels.general}`);
  const field = page.getByRole("textbox", { name: "Message general" });
  await field.fill("/s");
  await page.getByRole("option").waitFor();
  // The first Enter takes the suggested command and the second sends it.
  await field.press("Enter");
  await field.press("Enter");
  const own = page.getByRole("list", { name: "Answers only you can see" });
  // The roll is random, so one digit is all that can be expected. Looking inside this list shows
  // that the answer was meant for Ada alone.
  await own.getByText(/^Ada rolled \d of 6$/).waitFor();
  // With one side the only possible roll is 1, which makes the public answer certain: "Ada rolled
  // 1 of 1".
  await field.fill("/roll sides:1");
  await field.press("Enter");
  await page.locator(".message-row").getByText("Ada rolled 1 of 1").waitFor();
  await page.locator(".message-row").getByText("Who is next?").waitFor();

  await open("/workspace/bots");
  await press(page, "Remove");
  await agree("Remove Dice from Makers?", "Remove");
  await page.getByText("Bots here · 0").waitFor();
  await open(`/home/c/${community.channels.general}`);
  // `field` is a locator and is looked up again at each use, so it still works after the page has
  // gone elsewhere and back.
  await field.fill("/roll ");
  await field.press("Enter");
  await page.getByText("/roll isn't there any more.").waitFor();
});

test("a website signs somebody in, and doesn't know them any more once that is taken back", async () => {
  await open("/settings/developer");
  await press(page, "New app");
  await page.getByLabel("App name").fill("Seed calendar");
  await page.getByLabel("Redirect URIs, one per line").fill(SITE);
  await press(page, "Make app");
  const proof = oauth.ClientSecretPost(await takeSecret());
  const client = { client_id: await idOf("Seed calendar") };
  const provider = {
    issuer: service.origin,
    token_endpoint: `${service.origin}/v2/oauth/token`,
    userinfo_endpoint: `${service.origin}/v2/oauth/userinfo`,
  };
  // oauth4webapi refuses plain HTTP addresses unless this is set.
  const insecure = { [oauth.allowInsecureRequests]: true };

  // `state` has to come back unchanged: `validateAuthResponse` below is given the same "s1" and
  // throws if the redirect carries another.
  const asked = { ...client, redirect_uri: SITE, response_type: "code", scope: "identify", state: "s1" };
  await page.goto(`${new URL(page.url()).origin}/oauth/authorize?${new URLSearchParams(asked)}`);
  await page.getByText("You'll go back to seeds.test.").waitFor();
  // Set up before "Allow" is pressed, or the answer would be gone before it could be read.
  const decision = await nextAnswer("/v2/oauth/authorize");
  await press(page, "Allow");
  const { redirect } = await decision.answer;
  // This machine has no other browser, so the test goes there in its place.
  const isBox = (other: Page) => other.url().startsWith("data:");
  // The question opens as a page of its own with a `data:` address, which may take a moment to
  // appear among the context's pages.
  await expect.poll(() => page.context().pages().some(isBox)).toBe(true);
  const box = page.context().pages().find(isBox);
  await box?.getByText("Open seeds.test in your browser?").waitFor();
  // Cancelling keeps the app from opening the site; the test already holds the redirect address.
  await box?.getByRole("button", { name: "Cancel" }).click();
  const back = oauth.validateAuthResponse(provider, client, new URL(redirect), "s1");
  // The exchange repeats the redirect URI that the code was issued for. `nopkce` fits the request
  // above, which sent no code challenge.
  const traded = await oauth.authorizationCodeGrantRequest(
    provider,
    client,
    proof,
    back,
    SITE,
    oauth.nopkce,
    insecure,
  );
  const { access_token } = await oauth.processAuthorizationCodeResponse(provider, client, traded);
  // Uses the same access token at each call, so the first call proves that it works and the last
  // one that revoking ended it. The subject isn't known beforehand, hence `skipSubjectCheck`.
  const whoIs = async () => {
    const answer = await oauth.userInfoRequest(provider, client, access_token, insecure);
    return oauth.processUserInfoResponse(provider, client, oauth.skipSubjectCheck, answer);
  };
  expect(await whoIs()).toMatchObject({ preferred_username: "ada", name: "Ada" });

  // Waits until the app itself is back after the consent page before going on to its settings.
  await page.getByRole("navigation", { name: "Home, communities, create and discover" }).waitFor();
  await open("/settings/security");
  await press(page, "Revoke");
  await agree("Revoke Seed calendar's access?", "Revoke");
  await page.getByText("You haven't signed in to any apps with Vantro.").waitFor();
  // An error status makes `processUserInfoResponse` throw, so a refused token shows as a
  // rejection.
  await expect(whoIs()).rejects.toThrow();
});
