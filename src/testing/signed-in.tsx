/** Draws a piece of the signed-in app for a test, with everything around it that the piece may ask for. */
import { cleanup, render } from "@testing-library/react";
import type { ReactNode } from "react";
import { onTestFinished } from "vitest";
import type { ClientEngine } from "../application/engine/client-engine";
import { EngineProvider } from "../application/state/engine-context";
import { makeEngine, type TestEngine, type TestEngineOptions } from "./engine";

export async function renderSignedIn(
  piece: ReactNode,
  options: TestEngineOptions | TestEngine = {},
): Promise<TestEngine> {
  const engine = "store" in options ? options : await makeEngine(options);
  render(<EngineProvider engine={engine as unknown as ClientEngine}>{piece}</EngineProvider>);
  onTestFinished(cleanup);
  return engine;
}
