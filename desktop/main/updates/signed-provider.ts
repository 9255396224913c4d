/**
 * Feeds the update library from signed releases, so that it downloads only what a verified document names.
 * This module loads the library: import it only where updates are on.
 */
import { Provider, type ResolvedUpdateFileInfo, type UpdateInfo } from "electron-updater";
import type { ProviderRuntimeOptions } from "electron-updater/out/providers/Provider";
import { type ReleaseArtifact, SignedReleaseTrust } from "./signed-release";

export class SignedReleaseProvider extends Provider<UpdateInfo> {
  private readonly trust: SignedReleaseTrust;

  /** Called by the library, with the options that the feed was set with. */
  constructor(options: unknown, _updater: unknown, runtimeOptions: ProviderRuntimeOptions) {
    super({ ...runtimeOptions, isUseMultipleRangeRequest: false });
    const trust = typeof options === "object" && options !== null && "trust" in options && options.trust;
    if (!(trust instanceof SignedReleaseTrust)) {
      throw new Error("Signed update provider requires pinned release keys");
    }
    this.trust = trust;
  }

  override async getLatestVersion(): Promise<UpdateInfo> {
    const { version, file, releasedAt } = await this.trust.fetchRelease();
    return {
      version,
      files: [updateFile(file)],
      path: file.url,
      sha512: file.sha512,
      releaseDate: releasedAt,
    };
  }

  override resolveFiles(info: UpdateInfo): ResolvedUpdateFileInfo[] {
    const { version, file } = this.trust.release;
    if (info.version !== version) throw new Error("Update version changed after authentication");
    return [{ url: new URL(file.url), info: updateFile(file) }];
  }
}

function updateFile({ url, sha512, size }: ReleaseArtifact) {
  return { url, sha512, size };
}
