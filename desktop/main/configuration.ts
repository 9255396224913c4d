/** Reads and checks what the package says about this build and its network, and a developer's test settings. */
import { readFileSync } from "node:fs";
import { join, resolve } from "node:path";
import * as v from "valibot";
import { ORIGIN } from "../../contract/deployment";
import type { BuildInfo } from "../shared/bridge";
import type { DesktopNetworkConfig } from "./host";

export interface Configuration {
  build: BuildInfo;
  network: DesktopNetworkConfig;
  /** The folder of an isolated test profile, or null for the user's own. */
  testUserData: string | null;
  testApi: boolean;
}

const BUILD_INFO = v.looseObject({
  version: v.string(),
  commit: v.string(),
  timestamp: v.string(),
  channel: v.string(),
  distribution: v.string(),
  updateLab: v.boolean(),
});

const NETWORK = v.looseObject({
  origin: v.literal(ORIGIN),
  apiOrigin: v.string(),
  websocketUrl: v.string(),
  connectOrigins: v.array(v.string()),
  updateOrigin: v.string(),
  publisherName: v.nullable(v.string()),
  releaseApproved: v.boolean(),
  privateUpdatesEnabled: v.boolean(),
  updateKeys: v.array(v.object({ keyId: v.string(), publicKey: v.string() })),
  updateAppId: v.optional(v.string()),
});

/** A packaged app takes nothing from its environment: who starts it must not choose where it sends tokens. */
export function readConfiguration(
  appFolder: string,
  isPackaged: boolean,
  environment: NodeJS.ProcessEnv,
): Configuration {
  const build = v.parse(BUILD_INFO, readJson(join(appFolder, "dist/build-info.json")));
  const packaged = readJson(join(appFolder, "dist/runtime-config.json"));
  const testUserData = (!isPackaged && environment.VANTRO_TEST_USER_DATA) || null;
  const testOrigin = (testUserData && environment.VANTRO_TEST_API_ORIGIN) || null;
  const network = checkNetwork(packaged, testOrigin);
  return {
    build,
    network,
    testUserData: testUserData && resolve(testUserData),
    testApi: testOrigin !== null,
  };
}

function readJson(path: string): unknown {
  return JSON.parse(readFileSync(path, "utf8"));
}

function checkNetwork(packaged: unknown, testOrigin: string | null): DesktopNetworkConfig {
  const testAddresses = testOrigin ? loopbackAddresses(testOrigin) : null;
  const { success, output } = v.safeParse(NETWORK, packaged);
  if (!success) throw new Error("Invalid packaged network configuration");
  if (testAddresses) return { ...output, ...testAddresses };
  const encrypted =
    new URL(output.apiOrigin).protocol === "https:" && new URL(output.websocketUrl).protocol === "wss:";
  if (!encrypted) throw new Error("Invalid packaged network configuration");
  return output;
}

function loopbackAddresses(address: string) {
  const url = new URL(address);
  if (url.href !== `${url.origin}/` || url.protocol !== "http:" || url.hostname !== "127.0.0.1") {
    throw new Error("Test backend must be an isolated loopback origin");
  }
  return { apiOrigin: url.origin, websocketUrl: `${url.origin.replace("http:", "ws:")}/v1/ws` };
}
