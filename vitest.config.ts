import { fileURLToPath } from "node:url";
import react from "@vitejs/plugin-react";
import { defineConfig } from "vitest/config";

const fromRoot = (path: string) => fileURLToPath(new URL(path, import.meta.url));

const electron = fromRoot("./desktop/testing/electron.ts");
/** For slow and busy machines. Only a test that fails waits as long. */
const patient = { testTimeout: 120_000, hookTimeout: 120_000, expect: { poll: { timeout: 30_000 } } };

export default defineConfig({
  test: {
    // What the app logs in a test that passes is part of what the test does.
    silent: "passed-only",
    projects: [
      {
        plugins: [react()],
        test: {
          ...patient,
          name: "page",
          include: ["src/**/*.test.{ts,tsx}"],
          environment: "happy-dom",
          // Its links navigate before the page's own listeners had their say, which no browser does.
          environmentOptions: {
            happyDOM: {
              settings: { navigation: { disableMainFrameNavigation: true, disableFallbackToSetURL: true } },
            },
          },
          // A new context for each file costs a third of what a new process does.
          pool: "vmForks",
          setupFiles: ["src/testing/patience.ts", "src/testing/setup.ts"],
        },
      },
      {
        resolve: { alias: { electron } },
        test: {
          ...patient,
          name: "native",
          include: ["{contract,desktop,service,scripts}/**/*.test.ts"],
          exclude: ["desktop/chromium/**"],
          environment: "node",
          setupFiles: ["src/testing/patience.ts"],
        },
      },
      {
        resolve: { alias: { electron } },
        test: {
          ...patient,
          // Whatever opens real windows, which want the machine for themselves.
          name: "app",
          include: ["{e2e,desktop/chromium}/**/*.test.ts"],
          environment: "node",
          setupFiles: ["src/testing/patience.ts"],
          maxWorkers: "75%",
          sequence: { groupOrder: 1 },
        },
      },
    ],
  },
});
