import { expect, test, vi } from "vitest";
import { makeEngine } from "../../testing/engine";
import { switchSavedAccount } from "../account/switch-account";
import { takePendingMessage } from "../navigation/pending-links";
import { navigatePath } from "../navigation/routes";
import { openNotice } from "./clicked-notice";
import { CLICKED_NOTICES } from "./open-notice";

vi.mock("../account/switch-account", () => ({ switchSavedAccount: vi.fn(async () => {}) }));
vi.mock("../navigation/routes", async (original) => ({
  ...(await original<object>()),
  navigatePath: vi.fn(),
}));

test("a notice that was clicked before any account was open opens its own, once", async () => {
  openNotice({ href: "/dms/c/c1", database: "second" });
  const engine = await makeEngine({ areas: [CLICKED_NOTICES] });
  CLICKED_NOTICES.goLive?.(engine);
  expect(switchSavedAccount).toHaveBeenCalledExactlyOnceWith(engine, "second", "/dms/c/c1");
  openNotice({ href: "/dms/c/c2", database: engine.store.name });
  expect(navigatePath).toHaveBeenCalledExactlyOnceWith("/dms/c/c2");
  openNotice({ href: "/m/c3/named", database: engine.store.name });
  expect([takePendingMessage(), vi.mocked(navigatePath).mock.calls.length]).toEqual(["/m/c3/named", 1]);
});
