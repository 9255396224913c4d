// @ts-check
/** What the packager puts into an installed app. The README's section on packaging says how to run it. */
import { readFileSync } from "node:fs";
import { join } from "node:path";
import { ROOT } from "./setup.mjs";

/** macOS gives a signed app only the devices that are named here, to each of its processes. */
const entitlements = join(ROOT, "scripts/entitlements.plist");
const { network } = JSON.parse(readFileSync(join(ROOT, "contract/deployment.json"), "utf8"));

export default {
  appId: "app.vantro.desktop",
  productName: "Vantro",
  // biome-ignore lint/suspicious/noTemplateCurlyInString: the packager fills it in. Signed releases ask for this name.
  artifactName: "Vantro-${version}-${arch}.${ext}",
  directories: { output: "dist/packages", buildResources: "desktop/resources" },
  // Only what is named here: profiles and sources lie in the same folder. The host is built with all that it needs.
  files: [
    "package.json",
    "dist/build-info.json",
    "dist/runtime-config.json",
    "dist/electron/**",
    "dist/renderer/**",
    "desktop/resources/**",
    "!**/*.map",
    "!node_modules/**",
  ],
  npmRebuild: false,
  // macOS and Linux read from the package which links it opens; on Windows the app says it itself.
  protocols: [{ name: "Vantro", schemes: ["vantro"] }],
  // Becomes `app-update.yml`, without which the update library downloads nothing.
  publish: [{ provider: "generic", url: network.updateOrigin }],
  electronFuses: {
    runAsNode: false,
    enableNodeOptionsEnvironmentVariable: false,
    enableNodeCliInspectArguments: false,
    enableEmbeddedAsarIntegrityValidation: true,
    onlyLoadAppFromAsar: true,
  },
  win: { target: "nsis", icon: "desktop/resources/icon.ico" },
  mac: {
    target: "dmg",
    category: "public.app-category.social-networking",
    entitlements,
    entitlementsInherit: entitlements,
    extendInfo: {
      NSMicrophoneUsageDescription: "Vantro uses the microphone for calls and voice messages.",
      NSCameraUsageDescription: "Vantro uses the camera for video calls.",
    },
  },
  linux: { target: "AppImage", category: "Network" },
};
