/*
 * Follows a sign-in link from its query string to the way back to the app. The parser is first
 * tested alone; the other tests render the page through one helper, which puts the query in the
 * address bar, because the page reads its request from there, and answers the service's requests
 * from a table. Sending the decision is covered for the browser, which leaves the page, and for
 * the desktop app, which opens the address outside and goes home.
 */
import { screen } from "@testing-library/react";
import { expect, onTestFinished, test, vi } from "vitest";
import { serverWith } from "../../community/testing/server";
import { renderSignedIn } from "../../testing/signed-in";
import ConsentPage from "./consent-page";
import { parseAuthorizeRequest } from "./parse-authorize-request";

const QUERY = "client_id=a1&redirect_uri=https%3A%2F%2Fseeds.test%3A8080%2Fback";
const long = "x".repeat(501);

// Too long is reported before anything else, and with two such fields the first in the limits
// table is named, here response_type though state comes first in the query. A response_type is
// compared untrimmed, so " code" is refused, while a client_id of one blank is trimmed and counts
// as missing.
test.each([
  [`${QUERY}&scope=&state=s`, { request: expect.objectContaining({ client_id: "a1", state: "s" }) }],
  [`${QUERY}&response_type=token`, { problem: expect.stringContaining("kind of sign-in") }],
  [`${QUERY}&response_type=%20code`, { problem: expect.stringContaining("kind of sign-in") }],
  [`${QUERY}&state=${long}`, { problem: "The app sent a state that's too long." }],
  [
    `${QUERY}&state=${long}&response_type=${long}`,
    { problem: "The app sent a response_type that's too long." },
  ],
  ["client_id=%20&redirect_uri=x", { problem: expect.stringContaining("missing the app's details") }],
])("takes and refuses requests (%#)", (query, expected) => {
  expect(parseAuthorizeRequest(query)).toEqual(expected);
});

/**
 * One scope of each kind: "identify" has a text in SCOPE_TEXTS, which replaces "Who you are" on
 * the page, and "garden" has none, so its own description is shown.
 */
const info = {
  app: { id: "a1", name: "Seeds", ownerUsername: null },
  scopes: [
    { id: "identify", description: "Who you are" },
    { id: "garden", description: "See your garden" },
  ],
  redirectUri: "https://seeds.test:8080/back",
  alreadyAuthorized: false,
};
/**
 * Without features the server is null, as before the service has said what it offers. An empty
 * array is truthy and so gives a server that offers nothing, which is a different case.
 */
const open = (query: string, answers: object, features?: string[]) => {
  history.replaceState(null, "", `/oauth/authorize?${query}`);
  onTestFinished(() => history.replaceState(null, "", "/home"));
  const server = features ? serverWith(...features) : null;
  return renderSignedIn(<ConsentPage />, {
    state: { server },
    answers: { "GET /v2/oauth/authorize/info": info, ...answers },
  });
};

test("one decision is sent, and no address is followed that isn't a page", async () => {
  // The mock keeps the page from leaving, so pagehide doesn't come and the decision stays pending.
  // That is why the button is still disabled at the end.
  const assign = vi.spyOn(location, "assign").mockImplementation(() => {});
  // Handed out one per request: the first has a scheme that safeHttpUrl refuses, the second can be
  // followed.
  const redirects = ["vantro://home", "https://seeds.test:8080/back?code=c"];
  const engine = await open(QUERY, { "POST /v2/oauth/authorize": () => ({ redirect: redirects.shift() }) });
  const allow = await screen.findByRole("button", { name: "Allow" });
  expect(screen.getByRole("main").textContent).toMatch(
    /profile picture See your garden.*back to seeds\.test:8080\./,
  );
  // The second click falls into the decision that is already under way. One address left in the
  // list proves that a single request was sent.
  allow.click();
  allow.click();
  await screen.findByText("The app's address back isn't one Vantro can open.");
  expect(redirects).toHaveLength(1);
  allow.click();
  await vi.waitFor(() =>
    expect(assign).toHaveBeenCalledExactlyOnceWith("https://seeds.test:8080/back?code=c"),
  );
  // The page is still there, and its app on the way.
  expect(allow).toHaveProperty("disabled", true);
  // No response_type is sent, since the link had none.
  expect(engine.requests.at(-1)?.body).toEqual({
    client_id: "a1",
    redirect_uri: "https://seeds.test:8080/back",
    approve: true,
  });
});

test("the desktop app opens the way back in the browser, and says so where it can't", async () => {
  // The first attempt to open the address fails and the next succeeds, so one test sees both the
  // message and the way home.
  const openExternal = vi.fn().mockRejectedValueOnce(new Error("Invalid")).mockResolvedValue(undefined);
  vi.stubGlobal("vantroDesktop", { openExternal });
  const redirect = "http://localhost:3000/back?code=c";
  await open(QUERY, { "POST /v2/oauth/authorize": { redirect } });
  const allow = await screen.findByRole("button", { name: "Allow" });
  allow.click();
  await screen.findByText("The app's address back isn't one Vantro can open.");
  // A failed opening leaves the person on the consent page, where they can decide again.
  expect(location.pathname).toBe("/oauth/authorize");
  allow.click();
  await vi.waitFor(() => expect(location.pathname).toBe("/home"));
  expect(openExternal).toHaveBeenLastCalledWith(redirect);
});

test("a bad link never reaches the service, and one that knows no apps says so", async () => {
  // The redirect_uri is missing, so the problem stands there at the first render, without waiting,
  // and no request is made.
  const engine = await open("client_id=a1", {});
  screen.getByText(/missing the app's details/);
  expect(engine.requests).toEqual([]);
  await open(QUERY, {}, []);
  await screen.findByText("This server doesn't offer “Log in with Vantro” yet.");
});
