/*
 * Runs the syncing of arrangements, first with two devices of one account, then with one engine
 * whose answers are scripted. The functions that make a change end before the service has
 * confirmed it, because the sending goes on behind them. So what the changing device shows is
 * checked at once, while whatever needs an answer or the other device is waited for.
 * `pendingChanges` tells what is still unconfirmed.
 */
import { expect, test, vi } from "vitest";
import { EMPTY_WORKSPACE_PREFS } from "../../../contract/conversations/workspace-prefs";
import { makeEngine } from "../../testing/engine";
import { makeConversation } from "../../testing/records";
import { liveAccount } from "../../testing/two-people";
import { servePage } from "../account/testing/served-page";
import { ApiError } from "../api/api";
import { CONVERSATIONS } from "../engine/conversations";
import type { Engine } from "../engine/engine";
import type { PrefOp } from "./workspace-prefs-changes";
import { pendingChanges, restorePendingChanges } from "./workspace-prefs-documents";
import { arrange, changePreferences, later, PREFERENCES, refreshPreferences } from "./workspace-prefs-sync";

const page = servePage();
const PERSONAL = "/v1/me/preferences/personal";

const personal = ({ state }: Engine) => state.get().nav.personal;
const star = (conversationId: string): PrefOp => ({
  op: "place",
  conversationId,
  sectionId: null,
  starred: true,
});
/**
 * Refuses only the one method, so by default documents can still be fetched while changes can't be
 * sent.
 */
const refuse = (status: number, method = "PUT") =>
  page.service.trouble({ kind: "refuse", path: PERSONAL, method, status, code: "down" });

async function twoDevices(name: string) {
  const first = await liveAccount(page.service, name, [CONVERSATIONS, PREFERENCES]);
  const second = await first.secondDevice();
  return [first.engine, second.engine] as const;
}

test("what one device arranges shows on the other, also what both change at once or without a network", async () => {
  const [desk, phone] = await twoDevices("Ada");
  await arrange(desk, "a", star("a"));
  expect(personal(desk)?.starred).toEqual(["a"]);
  await vi.waitFor(() => expect(personal(phone)?.starred).toEqual(["a"]));

  // Neither has heard of the other's change.
  await Promise.all([arrange(desk, "b", star("b")), arrange(phone, "c", star("c"))]);
  // If both send on the same revision, the slower one gets a 409, keeps its change and sends it
  // again on the document that came with it. Either order of b and c is right, but both devices
  // have to end with the same one.
  await vi.waitFor(() => {
    expect(personal(desk)?.starred.toSorted()).toEqual(["a", "b", "c"]);
    expect(personal(phone)).toEqual(personal(desk));
  });

  refuse(503);
  await later(phone, { op: "save", conversationId: "a", messageId: "m", savedAt: 1 });
  // A 503 leaves the change in the list; only a confirmed document, a 400 or a 404 takes it off.
  await vi.waitFor(() => expect(pendingChanges(phone)).toHaveProperty("personal"));
  await arrange(desk, "d", star("d"));
  await vi.waitFor(() => {
    expect(personal(desk)).toMatchObject({ saved: [{ messageId: "m" }] });
    expect(personal(phone)).toEqual(personal(desk));
    expect(pendingChanges(phone)).toEqual({});
  });
});

test("what wasn't sent before the page ended is sent after the next start, on top of what others did", async () => {
  const [desk, phone] = await twoDevices("Cleo");
  refuse(503);
  await arrange(desk, "a", star("a"));
  await vi.waitFor(() => expect(pendingChanges(desk)).toHaveProperty("personal"));
  const stored = JSON.parse(JSON.stringify(pendingChanges(desk)));
  desk.stop();
  await arrange(phone, "b", star("b"));
  await vi.waitFor(() => expect(pendingChanges(phone)).toEqual({}));

  // Entries that are no valid change are filtered out, and a value that is no list counts as no
  // changes. `constructor` is a name that plain objects inherit.
  const broken = { personal: [...stored.personal, { op: "place" }, { op: "constructor" }, 5], other: "x" };
  restorePendingChanges(phone, broken);
  expect(personal(phone)?.starred).toEqual(["b", "a"]);
  // Restoring only shows the changes; it is the refresh that sends them, after fetching the
  // document.
  await refreshPreferences(phone, ["personal"]);
  await vi.waitFor(() => expect(pendingChanges(phone)).toEqual({}));
  expect(personal(phone)?.starred).toEqual(["b", "a"]);
});

const document = (rev: number, starred: string[] = []) => {
  return { workspaceId: "org", rev, prefs: { ...EMPTY_WORKSPACE_PREFS, starred } };
};

test("changes that the service refuses for good are taken back; others wait after four conflicts", async () => {
  const place = "PUT /v1/me/preferences/org";
  const conversations = { a: makeConversation("a", { type: "CHANNEL", orgId: "org" }) };
  const engine = await makeEngine({ state: { conversations, nav: { org: document(0, ["z"]).prefs } } });
  let rev = 0;
  engine.answers[place] = () =>
    new ApiError(409, "stale", "", { details: { current: document(++rev, ["y"]) } });
  await arrange(engine, "a", star("a"));
  // Until the service has answered, what the last start has left is shown.
  expect(engine.state.get().nav.org?.starred).toEqual(["z", "a"]);
  await vi.waitFor(() => expect(engine.state.get().nav.org?.starred).toEqual(["y", "a"]));
  // Without a document the first attempt is based on 0, each later one on the revision that the
  // last conflict brought. The fourth conflict brings 4, which is adopted, but nothing more is
  // sent.
  expect(engine.requests.map(({ body }) => (body as { baseRev: number }).baseRev)).toEqual([0, 1, 2, 3]);
  expect(pendingChanges(engine)).toEqual({ org: [star("a")] });

  engine.answers[place] = new ApiError(400, "invalid_request", "");
  await changePreferences(engine, "org", star("b"));
  // A 400 empties the whole list, so a goes together with b, and y remains from the last
  // conflict's document.
  await vi.waitFor(() => expect(engine.state.get().nav.org?.starred).toEqual(["y"]));
  expect(pendingChanges(engine)).toEqual({});
});
