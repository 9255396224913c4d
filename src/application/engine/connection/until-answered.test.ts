import { expect, test, vi } from "vitest";
import { makeEngine, type TestEngine } from "../../../testing/engine";
import { ApiError } from "../../api/api";
import { untilAnswered } from "./until-answered";

const BUSY = new ApiError(503, "busy", "Busy", { retryAfterMs: 20_000 });

test("what the service couldn't answer is asked again", async () => {
  const engine = await makeEngine({ state: { connection: "online" } });
  const soon = new ApiError(503, "busy", "Busy", { retryAfterMs: 1 });
  const ask = vi.fn(async () => "answer").mockRejectedValueOnce(soon);
  expect(await untilAnswered(engine, ask)).toBe("answer");
});

test.each<[string, (engine: TestEngine) => void]>([
  ["the line goes down", ({ state }) => state.update((now) => ({ ...now, connection: "reconnecting" }))],
  ["the account stops", (engine) => engine.stop()],
])("nobody waits any longer when %s, as the next load waits for this one", async (_, happen) => {
  const engine = await makeEngine({ state: { connection: "online" } });
  const ask = vi.fn().mockRejectedValue(BUSY);
  const given = untilAnswered(engine, ask).catch((error) => error);
  await vi.waitFor(() => expect(ask).toHaveBeenCalledOnce());
  await Promise.resolve();
  happen(engine);
  expect(await given).toBe(BUSY);
  expect(ask).toHaveBeenCalledOnce();
});
