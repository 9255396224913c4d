import { expect, test } from "vitest";
import { temporaryFolder } from "../testing/files";
import { testHost } from "../testing/host";
import { readConfiguration } from "./configuration";

const TEST_PROFILE = { VANTRO_TEST_USER_DATA: "/tmp/profile" };

function read(network: object = {}, environment: NodeJS.ProcessEnv = {}, isPackaged = false) {
  const host = testHost();
  const folder = temporaryFolder({
    "dist/build-info.json": JSON.stringify(host.build),
    "dist/runtime-config.json": JSON.stringify({ ...host.network, ...network }),
  });
  return readConfiguration(folder, isPackaged, environment);
}

test("a loopback test service replaces both addresses", () => {
  const { network, testApi, testUserData } = read(
    {},
    { ...TEST_PROFILE, VANTRO_TEST_API_ORIGIN: "http://127.0.0.1:4100" },
  );
  expect(network).toMatchObject({
    apiOrigin: "http://127.0.0.1:4100",
    websocketUrl: "ws://127.0.0.1:4100/v1/ws",
  });
  expect([testApi, testUserData]).toEqual([true, "/tmp/profile"]);
});

test("the environment is ignored in a packaged app, and a test service without a test profile", () => {
  const environment = { VANTRO_TEST_API_ORIGIN: "http://127.0.0.1:4100" };
  const packaged = read({}, { ...TEST_PROFILE, ...environment }, true);
  for (const { network, testApi, testUserData } of [packaged, read({}, environment)]) {
    expect([network.apiOrigin, testApi, testUserData]).toEqual(["https://api.vantro.example", false, null]);
  }
});

test.each([
  "http://localhost:4100",
  "https://127.0.0.1:4100",
  "http://127.0.0.1:4100/api",
  "http://127.0.0.1:4100/?x=1",
  "http://someone@127.0.0.1:4100",
  "http://10.0.0.1",
])("%s is no test service", (address) => {
  const environment = { ...TEST_PROFILE, VANTRO_TEST_API_ORIGIN: address };
  expect(() => read({}, environment)).toThrow("Test backend must be an isolated loopback origin");
});

test.each([
  { origin: "https://other.example" },
  { apiOrigin: "http://api.vantro.example" },
  { websocketUrl: "ws://api.vantro.example/v1/ws" },
  { connectOrigins: "https://media.vantro.example" },
])("a package with %j is refused", (change) => {
  expect(() => read(change)).toThrow("Invalid packaged network configuration");
});

test("a test service doesn't excuse a package made for another origin", () => {
  const environment = { ...TEST_PROFILE, VANTRO_TEST_API_ORIGIN: "http://127.0.0.1:4100" };
  expect(() => read({ origin: "https://other.example" }, environment)).toThrow("Invalid packaged network");
});
