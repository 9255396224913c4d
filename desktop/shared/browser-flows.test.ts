/*
 * Pins down which Discord authorize addresses `discordAuthorization` lets through. A builder makes
 * one address that passes, and the refusal cases depart from it in one respect, so a failing case
 * points at the rule that broke. What passes comes back normalised together with its state; the
 * rest must give null.
 */
import { expect, it } from "vitest";
import { DISCORD_ORIGIN, ORIGIN } from "../../contract/deployment";
import { discordAuthorization } from "./browser-flows";

const STATE = "s".repeat(43);

/**
 * `changes` is spread last, so it overrides a default or adds a parameter. It can empty a
 * parameter but not remove it: `scope: ""` still yields `scope=`.
 */
function authorizeAddress(changes: Record<string, string> = {}, path = "/oauth2/authorize"): string {
  const query = new URLSearchParams({
    client_id: "123456789",
    response_type: "code",
    redirect_uri: `${ORIGIN}/discord/callback`,
    scope: "identify guilds",
    state: STATE,
    ...changes,
  });
  return `${DISCORD_ORIGIN}${path}?${query}`;
}

it("accepts the service's own authorization and names its state", () => {
  // `permissions` is a parameter that the check doesn't look at, so it has to survive in the
  // returned address.
  const url = authorizeAddress({ scope: "bot", permissions: "8" });
  expect(discordAuthorization(url)).toEqual({ url, state: STATE });
});

// The double space splits into "identify", "" and "guilds", and the empty scope is not a known
// one. The second state is caught by counting: six parameters collapse into a map of five.
it.each([
  ["another scope", authorizeAddress({ scope: "identify email" })],
  ["no scope", authorizeAddress({ scope: "" })],
  ["a double space between scopes", authorizeAddress({ scope: "identify  guilds" })],
  ["a second state", `${authorizeAddress()}&state=${STATE}`],
  ["a short state", authorizeAddress({ state: "s" })],
  ["a token in place of a code", authorizeAddress({ response_type: "token" })],
  ["a return address with a query", authorizeAddress({ redirect_uri: `${ORIGIN}/discord/callback?a=b` })],
  ["a foreign return address", authorizeAddress({ redirect_uri: "https://evil.example/discord/callback" })],
  ["a malformed client", authorizeAddress({ client_id: "12a45" })],
  ["another path", authorizeAddress({}, "/oauth2/authorize/x")],
  ["a fragment", `${authorizeAddress()}#x`],
  ["a user name", authorizeAddress().replace("https://", "https://me@")],
  ["another origin", authorizeAddress().replace(DISCORD_ORIGIN, "https://discord.com.evil.example")],
  ["no address", undefined],
])("refuses %s", (_, raw) => expect(discordAuthorization(raw)).toBeNull());
