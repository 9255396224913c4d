/** "Log in with Vantro" as a website and a program without a server of its own use it, with a library that many use. */
import * as oauth from "oauth4webapi";
import { expect, test } from "vitest";
import { tinyJpeg } from "../../../contract/pictures/testing/pictures";
import { request } from "../../testing/client";
import { newPerson } from "../../testing/people";
import { serviceForFile } from "../../testing/running";
import { ask } from "../../testing/talk";

/**
 * Plays the whole sign-in against a running service, with oauth4webapi doing the app's part. Ada
 * owns the apps and Ben is the one who signs in; the tests share both people and the service, but
 * those that need an app register a new one, so no grant carries over. `decide` gets an address
 * with a code, `trade` turns that into tokens, and `whoIs` shows whether an access token still
 * works. The clock is shared as well: once one test has moved it forward, it stays so for those
 * after it.
 */
const HOME = "https://seeds.test/signed-in?from=vantro";
/**
 * oauth4webapi refuses to send requests over plain http unless this goes along with them.
 */
const insecure = { [oauth.allowInsecureRequests]: true };

const service = await serviceForFile();
const ada = await newPerson(service, "Ada");
const ben = await newPerson(service, "Ben");

/**
 * The endpoints are written out by hand, so the library has no metadata to fetch first.
 */
const provider = (): oauth.AuthorizationServer => ({
  issuer: service.origin,
  token_endpoint: `${service.origin}/v2/oauth/token`,
  userinfo_endpoint: `${service.origin}/v2/oauth/userinfo`,
});

/**
 * Each call takes up one of the ten apps that Ada may own, and none is deleted afterwards. The
 * tests make four, so there is room for six more.
 */
async function newApp(): Promise<{ client: oauth.Client; secret: string }> {
  const body = { name: "Seed calendar", redirectUris: [HOME, "http://localhost:5173/back"] };
  const { app, clientSecret } = await ask(service, ada, "POST /v2/developer/apps", body);
  return { client: { client_id: app.id }, secret: clientSecret };
}

/** What the person's page sends when they press "Allow", and where it then leads them. */
async function decide({ client_id }: oauth.Client, more: object = {}): Promise<URL> {
  // `more` comes last so that a test can add a scope or a challenge, or turn `approve` around.
  // Without a scope the service takes it as "identify".
  const asked = { client_id, redirect_uri: HOME, response_type: "code", state: "s1", approve: true, ...more };
  return new URL((await ask(service, ben, "POST /v2/oauth/authorize", asked)).redirect);
}

async function trade(
  client: oauth.Client,
  proof: oauth.ClientAuth,
  back: URL,
  verifier: string | typeof oauth.nopkce,
) {
  // Throws unless the address brings back the state "s1" that `decide` sent. The library accepts
  // only parameters that have been through this check for the request that follows.
  const answer = oauth.validateAuthResponse(provider(), client, back, "s1");
  const asked = await oauth.authorizationCodeGrantRequest(
    provider(),
    client,
    proof,
    answer,
    HOME,
    verifier,
    insecure,
  );
  // An error answer from the service makes this throw an object with its `error` code, which is
  // what the tests match on.
  return oauth.processAuthorizationCodeResponse(provider(), client, asked);
}

async function whoIs(client: oauth.Client, token: string) {
  const answer = await oauth.userInfoRequest(provider(), client, token, insecure);
  // There is no ID token whose subject could be compared, so the library has to be told to skip
  // that check.
  return oauth.processUserInfoResponse(provider(), client, oauth.skipSubjectCheck, answer);
}

test("a website signs somebody in, stays so, and loses it all when that is taken back", async () => {
  // Ben needs a photo before the sign-in, or there would be no picture address to follow later.
  const photo = { method: "PUT", headers: { authorization: `Bearer ${ben.token}` }, body: tinyJpeg(1) };
  await fetch(`${service.origin}/v1/users/me/photo`, photo);
  const { client, secret } = await newApp();
  const proof = oauth.ClientSecretBasic(secret);
  const back = await decide(client, { scope: "identify email" });
  // The registered address has a query of its own, so the code has to be joined on with `&` and
  // `from=vantro` has to survive.
  expect(back.href).toMatch(/^https:\/\/seeds\.test\/signed-in\?from=vantro&code=/);
  const tokens = await trade(client, proof, back, oauth.nopkce);
  expect(tokens).toMatchObject({ token_type: "bearer", scope: "identify email" });
  // The picture's address can't be known beforehand. It's set apart from the exact comparison and
  // fetched instead.
  const { picture, ...known } = await whoIs(client, tokens.access_token);
  const seen = async () => (await fetch(String(picture))).status;
  expect(await seen()).toBe(200);
  expect(known).toEqual({
    sub: ben.userId,
    preferred_username: "ben",
    name: "Ben",
    email: "ben@example.test",
    email_verified: true,
  });

  // The library's type allows an answer without a refresh token. The empty default satisfies the
  // compiler, and such an answer would then fail at the service.
  const renew = async (token = "", by = proof) => {
    const asked = await oauth.refreshTokenGrantRequest(provider(), client, by, token, insecure);
    return oauth.processRefreshTokenResponse(provider(), client, asked);
  };
  // This sign-in began with the secret, so the right refresh token alone isn't enough. The refusal
  // mustn't use the token up either: the next call renews with it.
  await expect(renew(tokens.refresh_token, oauth.None())).rejects.toMatchObject({ error: "invalid_client" });
  // The answer to the first attempt was lost.
  await renew(tokens.refresh_token);
  // The same token works a second time because nothing from the first renewal has been used yet.
  const renewed = await renew(tokens.refresh_token);
  expect(await whoIs(client, renewed.access_token)).toMatchObject({ sub: ben.userId });

  const { grants } = await ask(service, ben, "GET /v2/oauth/grants");
  expect(grants).toMatchObject([
    { app: { name: "Seed calendar", ownerUsername: "ada" }, scopes: ["identify", "email"] },
  ]);
  // A code that is asked for but not traded yet, to show that taking the grant back ends waiting
  // codes along with the tokens.
  const pending = await decide(client);
  await ask(service, ben, `DELETE /v2/oauth/grants/${client.client_id}`);
  await expect(whoIs(client, renewed.access_token)).rejects.toThrow();
  expect(await seen()).toBe(404);
  await expect(renew(renewed.refresh_token)).rejects.toMatchObject({ error: "invalid_grant" });
  await expect(trade(client, proof, pending, oauth.nopkce)).rejects.toMatchObject({ error: "invalid_grant" });
});

test("a refresh token that comes back after its successor was used ends the sign-in for both who hold one", async () => {
  const { client, secret } = await newApp();
  const proof = oauth.ClientSecretBasic(secret);
  const renew = async (token = "") => {
    const asked = await oauth.refreshTokenGrantRequest(provider(), client, proof, token, insecure);
    return oauth.processRefreshTokenResponse(provider(), client, asked);
  };
  // Two sign-ins of the same person to the same app, both under one grant. The second shows at the
  // end that only the sign-in with the reused token is lost, not the grant.
  const own = await trade(client, proof, await decide(client), oauth.nopkce);
  const elsewhere = await trade(client, proof, await decide(client), oauth.nopkce);
  const stolen = await renew(own.refresh_token);
  // This use is what settles it: until a successor has been used, the older refresh token would
  // pass for a repeated attempt and still be accepted.
  await whoIs(client, stolen.access_token);
  await expect(renew(own.refresh_token)).rejects.toMatchObject({ error: "invalid_grant" });
  await expect(whoIs(client, stolen.access_token)).rejects.toThrow();
  await expect(renew(stolen.refresh_token)).rejects.toMatchObject({ error: "invalid_grant" });
  await whoIs(client, elsewhere.access_token);
});

test("a program without a server signs in by PKCE, and nobody else can use its code", async () => {
  const { client, secret } = await newApp();
  const verifier = oauth.generateRandomCodeVerifier();
  const challenge = {
    code_challenge: await oauth.calculatePKCECodeChallenge(verifier),
    code_challenge_method: "S256",
  };
  const back = await decide(client, challenge);
  // A wrong verifier mustn't spend the code, because the same address is traded with the right one
  // just after.
  const stolen = trade(client, oauth.None(), back, oauth.generateRandomCodeVerifier());
  await expect(stolen).rejects.toMatchObject({ error: "invalid_grant" });
  const { access_token: token } = await trade(client, oauth.None(), back, verifier);
  expect(await whoIs(client, token)).toMatchObject({ name: "Ben" });
  // Who uses a code again may be a thief, and so may have been who used it first.
  await expect(trade(client, oauth.None(), back, verifier)).rejects.toMatchObject({ error: "invalid_grant" });
  // Using the code again fails, and it also ends the sign-in that the first use had opened.
  await expect(whoIs(client, token)).rejects.toThrow();

  // With neither a secret nor a challenge, nothing shows who is asking, so the client itself is
  // refused.
  const unproven = trade(client, oauth.None(), await decide(client), oauth.nopkce);
  await expect(unproven).rejects.toMatchObject({ error: "invalid_client" });
  const late = await decide(client);
  // Codes live for 60 seconds, so 61 are enough to outlast the one just asked for.
  await service.pass(61_000);
  const proof = oauth.ClientSecretPost(secret);
  await expect(trade(client, proof, late, oauth.nopkce)).rejects.toMatchObject({ error: "invalid_grant" });
  const { clientSecret } = await ask(service, ada, `POST /v2/developer/apps/${client.client_id}/secret`);
  // A fresh code is used here, so that the replaced secret is the only thing that can be wrong.
  const old = trade(client, proof, await decide(client), oauth.nopkce);
  await expect(old).rejects.toMatchObject({ error: "invalid_client" });
  await trade(client, oauth.ClientSecretPost(clientSecret), await decide(client), oauth.nopkce);
});

test("the pages of other websites reach what signs people in, and nothing else", async () => {
  const from = { origin: "http://localhost:5173" };
  const asked = await fetch(`${service.origin}/v2/oauth/userinfo`, { method: "OPTIONS", headers: from });
  expect([asked.status, asked.headers.get("access-control-allow-headers")]).toEqual([204, "authorization"]);
  // The app doesn't exist, and still the answer has to carry the header: without it the browser
  // would keep the error from the page's script.
  const answer = await fetch(`${service.origin}/v2/oauth/token`, {
    method: "POST",
    headers: from,
    body: new URLSearchParams({ client_id: "app_gone" }),
  });
  expect([answer.headers.get("access-control-allow-origin"), await answer.json()]).toMatchObject([
    "*",
    { error: "invalid_client" },
  ]);
  const others = await fetch(`${service.origin}/v2/oauth/grants`, { headers: from });
  expect([others.status, others.headers.get("access-control-allow-origin")]).toEqual([403, null]);
});

test("an address that the app hasn't registered exactly so gets nothing", async () => {
  const { client } = await newApp();
  const place = "POST /v2/oauth/authorize";
  // Each address is a near miss of a registered one or lies elsewhere: another query value, a
  // slash too many, no query, another port, another host.
  for (const redirect_uri of [
    HOME.replace("vantro", "elsewhere"),
    `${HOME}/`,
    "https://seeds.test/signed-in",
    "http://localhost:5174/back",
    "https://evil.test/signed-in",
  ]) {
    // Refusing has to be tried as well, since a "no" also leads the person back to an address.
    for (const approve of [true, false]) {
      const { status, body } = await request(
        service.origin,
        place,
        { ...client, redirect_uri, approve },
        ben.token,
      );
      expect([status, body.redirect]).toEqual([400, undefined]);
    }
  }
  // At a registered address a refusal does lead back, with the error and the state beside the
  // address's own query, and without a code.
  const refused = await decide(client, { approve: false });
  expect(Object.fromEntries(refused.searchParams)).toEqual({
    from: "vantro",
    error: "access_denied",
    state: "s1",
  });
});
