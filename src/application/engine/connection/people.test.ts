import { expect, test, vi } from "vitest";
import { liveAccount } from "../../../testing/two-people";
import { servePage } from "../../account/testing/served-page";
import type { Engine } from "../engine";
import { sendText } from "../messages/compose";
import { syncSummaries } from "../reading/summary-sync";
import { refreshAll } from "./refresh";

const page = servePage();

const soon = (check: () => void) => vi.waitFor(check, { timeout: 100_000, interval: 10 });

test("who wrote last goes by the name of today, also when it changed while nobody was told", async () => {
  const ada = await liveAccount(page.service, "Ada");
  const ben = await liveAccount(page.service, "Ben");
  const group = { name: "Lunch", memberIds: [ben.userId] };
  await ada.engine.api.call("POST", "/v1/conversations/group", { body: group });
  await refreshAll(ada.engine);
  const [id = ""] = Object.keys(ada.engine.state.get().conversations);
  await sendText(ada.engine, id, "At noon");
  const named = (engine: Engine, name: string) =>
    soon(() => {
      const { local, users } = engine.state.get();
      expect([local[id]?.lastSenderName, users[ada.userId]?.displayName]).toEqual([name, name]);
    });
  await named(ben.engine, "Ada");
  await ada.engine.api.call("PATCH", "/v1/users/me", { body: { displayName: "Adele" } });
  await named(ben.engine, "Adele");

  await ben.engine.snapshots.flush();
  ben.engine.stop();
  const farewell = { password: "Ada likes long walks", confirmEmail: "ada@example.test" };
  await ada.engine.api.call("DELETE", "/v2/account", { body: farewell });
  const engine = await ben.restart();
  await refreshAll(engine);
  await syncSummaries(engine);
  await named(engine, "Deleted account");
});
