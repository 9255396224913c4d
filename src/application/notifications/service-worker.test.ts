/*
 * Follows notices on their three ways out: to the desktop host, through the page's own
 * Notification, and through the service worker, whose messages back to the page are checked as
 * well. The tests run against one shared copy of the modules, which keeps the worker registration
 * between them. Their order therefore matters: the first two need that registration to be absent,
 * and the last one sets it.
 */
import { afterEach, expect, test, vi } from "vitest";
import { makeEngine } from "../../testing/engine";
import { switchSavedAccount } from "../account/switch-account";
import { navigatePath } from "../navigation/routes";
import { startServiceWorker } from "./service-worker";
import { showNotification } from "./show-notification";

vi.mock("../account/switch-account");
// Only the navigation itself is replaced. The rest of the module stays real.
vi.mock("../navigation/routes", async (original) => ({
  ...(await original<object>()),
  navigatePath: vi.fn(),
}));

const notice = { title: "Ada", body: "Hello", tag: "c1", href: "/home/c/c1", database: "first" };

afterEach(() => void vi.unstubAllGlobals());

test("in the desktop app notices go to the host, cut to what it takes, and there is no service worker", async () => {
  const notify = vi.fn(async () => {});
  vi.stubGlobal("vantroDesktop", { notify });
  const register = vi.fn();
  vi.stubGlobal("navigator", { serviceWorker: { register } });
  vi.stubGlobal("isSecureContext", true);
  await startServiceWorker(await makeEngine());
  // The stubbed navigator does offer a service worker, so it is the host's presence alone that
  // stops the registration.
  expect(register).not.toHaveBeenCalled();
  showNotification({ ...notice, body: "x".repeat(9000), title: "y".repeat(900) });
  // 900 characters of title are cut to 200 and 9000 of body to 2000. The tag gets the database in
  // front, which keeps equal tags of two accounts apart.
  const cut = { title: "y".repeat(200), body: "x".repeat(2000), tag: "first:c1" };
  expect(notify).toHaveBeenCalledWith({ ...cut, href: "/home/c/c1", account: "first", silent: false });
});

test("in a browser without an active worker the page itself shows the notice, and opens it", () => {
  const shown: { title: string; tag: string; onclick?: () => void; close: () => void }[] = [];
  // Keeps each notice in `shown`, so that the test can click it by calling its `onclick`.
  class FakeNotification {
    onclick?: () => void;
    close = vi.fn();
    tag: string;
    constructor(
      readonly title: string,
      { tag }: { tag: string },
    ) {
      this.tag = tag;
      shown.push(this);
    }
  }
  vi.stubGlobal("Notification", FakeNotification);
  showNotification(notice);
  // The page's own notice carries the bare tag, without the database that the other two ways put
  // in front.
  expect(shown).toMatchObject([{ title: "Ada", tag: "c1" }]);
  shown[0]?.onclick?.();
  expect(navigatePath).toHaveBeenCalledWith("/home/c/c1");
});

test("a click on a notice opens its page, in the account that it belongs to", async () => {
  // A real EventTarget, so the listener that the code adds receives the messages dispatched below.
  const worker = new EventTarget();
  const showInWorker = vi.fn(async () => {});
  const registration = { active: {}, showNotification: showInWorker };
  vi.stubGlobal("navigator", {
    serviceWorker: Object.assign(worker, { register: async () => registration }),
  });
  vi.stubGlobal("isSecureContext", true);
  const engine = await makeEngine();
  const reconnect = vi.spyOn(engine.socket, "reconnectNow");
  await startServiceWorker(engine);
  const say = (data: object) => worker.dispatchEvent(new MessageEvent("message", { data }));
  // The click in the test before has already called this mock, which would spoil the check that
  // nothing was opened.
  vi.mocked(navigatePath).mockClear();
  say({ type: "vantro-wake" });
  expect(reconnect).toHaveBeenCalledOnce();
  // Refused in turn: an unlisted first part, five parts after "home" where four are the limit, a
  // full address, and dots, which no part may contain.
  for (const href of ["/discover", "/home/a/b/c/d/e", "https://elsewhere.test/home", "/home/c/../x"]) {
    say({ type: "vantro-open", href });
  }
  expect(navigatePath).not.toHaveBeenCalled();
  say({ type: "vantro-open", href: "/home/c/c1", database: engine.store.name });
  expect(navigatePath).toHaveBeenCalledWith("/home/c/c1");
  // A failed switch must end in a notice to the user and not in an unhandled rejection.
  vi.mocked(switchSavedAccount).mockRejectedValueOnce(new Error("?"));
  say({ type: "vantro-open", href: "/later", database: "second" });
  await vi.waitFor(() => expect(engine.state.get().notices[0]?.text).toMatch(/^Switch accounts/));
  expect(switchSavedAccount).toHaveBeenCalledWith(engine, "second", "/later");

  // Goes through the worker this time, because the registration made above is active.
  showNotification({ ...notice, requireInteraction: true });
  const expected = {
    tag: "first:c1",
    requireInteraction: true,
    data: { url: "/home/c/c1", database: "first" },
  };
  expect(showInWorker).toHaveBeenCalledWith("Ada", expect.objectContaining(expected));
});
