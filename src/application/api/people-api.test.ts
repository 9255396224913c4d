// @vitest-environment node
import { expect, it } from "vitest";
import type { ServerInfo } from "../../../contract/server-info";
import { startLoopbackServer } from "../../testing/loopback-server";
import { ApiClient } from "./api";
import { fetchFederationAddress, resolveFederatedAddress, searchUsers } from "./people-api";

const ada = { id: "u1", username: "ada", displayName: "Ada" };

/**
 * Starts a real server that gives the same answer to whatever is asked, so the client's own
 * request and reading code runs. The paths are read from the server when asked for, with query and
 * escapes as they were sent.
 */
async function engineWith(answer: unknown) {
  const server = await startLoopbackServer((_request, response) => response.end(JSON.stringify(answer)));
  return { api: new ApiClient(server.base), paths: () => server.requests.map((request) => request.path) };
}

it("searches for the first 40 characters, and for nothing not at all", async () => {
  const engine = await engineWith({ users: [ada] });
  expect(await searchUsers(engine, `  a&b ${"x".repeat(50)}`)).toMatchObject([ada]);
  expect(await searchUsers(engine, "  ")).toEqual([]);
  // Trimming comes first, then "a&b" and its space take four of the 40 characters, which leaves 36
  // for the x's. The blank search adds no second path.
  expect(engine.paths()).toEqual([`/v1/users/search?q=a%26b%20${"x".repeat(36)}`]);
});

it("finds people of other servers", async () => {
  const engine = await engineWith({ user: ada });
  expect(await resolveFederatedAddress(engine, " ada@other.example ")).toMatchObject(ada);
  expect(engine.paths()).toEqual(["/v1/federation/resolve?address=ada%40other.example"]);
});

it("asks for the own address only where servers are connected", async () => {
  const engine = await engineWith({ address: "me@here.example" });
  // Adds just the piece of state that the function reads, hence the cast.
  const on = (federation: ServerInfo["federation"]) => ({
    ...engine,
    state: { get: () => ({ server: { federation } as ServerInfo }) },
  });
  expect(await fetchFederationAddress(on(null))).toBeNull();
  // Has to be checked before the next call, which does send a request.
  expect(engine.paths()).toEqual([]);
  expect(await fetchFederationAddress(on({ domain: "here.example" }))).toBe("me@here.example");
});
