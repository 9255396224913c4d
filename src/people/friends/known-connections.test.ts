import { expect, test, vi } from "vitest";
import { makeEngine } from "../../testing/engine";
import { makeUser } from "../../testing/records";
import { CONNECTIONS, newIncomingRequests } from "./known-connections";

const ask = (id: string, at: number) => ({ user: makeUser(id), at });
const idsOf = (requests: readonly { user: { id: string } }[]) => requests.map(({ user }) => user.id);

test("a request is told of once, also over restarts, and again when it comes again", () => {
  const [ada, ben] = [ask("ada", 10), ask("ben", 20)];
  expect(idsOf(newIncomingRequests(null, [ada, ben], 10))).toEqual(["ben"]);
  expect(idsOf(newIncomingRequests([ada], [ada, ben], 20))).toEqual(["ben"]);
  expect(idsOf(newIncomingRequests([], [ada], 20))).toEqual(["ada"]);
});

test.each([
  ["Ada sent you a connection request. Accept it in Friends › Pending.", 0],
  [undefined, Number.MAX_SAFE_INTEGER],
])("a request is told of as %j when notifications are paused until %i", async (text, pausedUntil) => {
  localStorage.clear();
  const list = { connected: [], incoming: [ask("ada", 10)], outgoing: [] };
  const engine = await makeEngine({
    areas: [CONNECTIONS],
    state: { server: { features: ["connections"] } as never },
    answers: { "GET /v1/connections": list },
  });
  engine.state.update((state) => ({
    ...state,
    me: state.me && { ...state.me, notificationsPausedUntil: pausedUntil },
  }));
  await engine.receive({ t: "connections.updated" });
  await vi.waitFor(() => expect(engine.state.get().users.ada).toBeDefined());
  expect(engine.state.get().notices[0]?.text).toBe(text);
});
