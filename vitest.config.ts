import react from "@vitejs/plugin-react";
import { defineConfig } from "vitest/config";

const fromRoot = (path: string) => new URL(path, import.meta.url).pathname;

export default defineConfig({
  test: {
    projects: [
      {
        plugins: [react()],
        test: {
          name: "page",
          include: ["src/**/*.test.{ts,tsx}"],
          environment: "happy-dom",
          // Its links navigate before the page's own listeners had their say, which no browser does.
          environmentOptions: {
            happyDOM: {
              settings: { navigation: { disableMainFrameNavigation: true, disableFallbackToSetURL: true } },
            },
          },
          setupFiles: ["src/testing/setup.ts"],
        },
      },
      {
        resolve: { alias: { electron: fromRoot("./desktop/testing/electron.ts") } },
        test: { name: "native", include: ["{desktop,service,scripts}/**/*.test.ts"], environment: "node" },
      },
      {
        test: {
          name: "app",
          include: ["e2e/**/*.test.ts"],
          environment: "node",
          testTimeout: 60_000,
          hookTimeout: 60_000,
          maxWorkers: 4,
          // Real windows want the machine for themselves.
          sequence: { groupOrder: 1 },
        },
      },
    ],
  },
});
