/*
 * Shows that the provider answers the update library from the authenticated release and not from
 * what the library passes in. A real `SignedReleaseTrust` accepts a freshly signed document first,
 * because the provider reads its version and file from there. Options without such a trust object
 * must fail in the constructor.
 */
import { join } from "node:path";
import type { ProviderRuntimeOptions } from "electron-updater/out/providers/Provider";
import { expect, test } from "vitest";
import { temporaryFolder } from "../../testing/files";
import { APP_ID, Publisher, releaseDocument, UPDATE_ORIGIN } from "../../testing/signed-releases";
import { SignedReleaseProvider } from "./signed-provider";
import { SignedReleaseTrust } from "./signed-release";

// The provider never uses the library's own network.
const runtime = { platform: "win32", isUseMultipleRangeRequest: true } as ProviderRuntimeOptions;

test("offers only the file of the release that was authenticated", () => {
  const folder = temporaryFolder();
  const publisher = new Publisher();
  const keys = { keys: [publisher.key], appId: APP_ID, checkpointFile: join(folder, "update-trust.json") };
  const trust = new SignedReleaseTrust(keys, UPDATE_ORIGIN, "stable");
  const { version, file } = trust.accept(publisher.publish(releaseDocument()));

  const provider = new SignedReleaseProvider({ trust }, null, runtime);
  const { url, sha512, size } = file;
  // Only the version is right here. The foreign path and the empty digest must not show up in the
  // resolved file.
  const info = { version, files: [], path: "https://elsewhere.example/a.exe", sha512: "", releaseDate: "" };
  expect(provider.resolveFiles(info)).toEqual([{ url: new URL(url), info: { url, sha512, size } }]);
  expect(() => provider.resolveFiles({ ...info, version: "1.2.4" })).toThrow(
    "Update version changed after authentication",
  );
  // The runtime options above ask for `true`; the provider overrides them.
  expect(provider.isUseMultipleRangeRequest).toBe(false);
});

// The last case has a `trust` member, but a plain object isn't an instance of
// `SignedReleaseTrust`.
test.each([[null], [{}], [{ trust: {} }]])("refuses to work without trusted keys: %j", (options) => {
  expect(() => new SignedReleaseProvider(options, null, runtime)).toThrow(
    "Signed update provider requires pinned release keys",
  );
});
