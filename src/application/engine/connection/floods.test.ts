import { expect, onTestFinished, test, vi } from "vitest";
import { BLOCKS } from "../../../people/block-changes";
import { makeEngine, type TestEngine } from "../../../testing/engine";
import { byId, makeConversation, makeOrg, makeUser } from "../../../testing/records";
import { PREFERENCES } from "../../preferences/workspace-prefs-sync";
import { REMINDERS } from "../../reminders/live-reminders";
import { CONVERSATIONS } from "../conversations";
import { CHANGE_NOTICES } from "./change-notices";
import { ensureUser, PEOPLE } from "./people";
import { PLACES } from "./places";
import type { ServerFrame } from "./server-frames";

const MANY = 5000;

const person = (id: string, more = {}) => ({
  ...makeUser(id),
  identityKey: "key",
  fingerprint: "0",
  ...more,
});

async function open(): Promise<TestEngine> {
  vi.useFakeTimers({ shouldAdvanceTime: true });
  onTestFinished(() => void vi.useRealTimers());
  const people = Array.from({ length: MANY }, (_, n) => makeUser(`user${n}`));
  const talk = makeConversation("talk", { type: "CHANNEL", orgId: "club", joined: true });
  const directs = people.map(({ id }) => makeConversation(`with-${id}`, { type: "DM", joined: true }));
  return makeEngine({
    areas: [PLACES, CONVERSATIONS, PEOPLE, CHANGE_NOTICES, BLOCKS, PREFERENCES, REMINDERS],
    state: {
      connection: "online",
      orgs: [makeOrg("club")],
      conversations: byId(talk, ...directs),
      users: byId(...people),
    },
    answers: {
      "GET /v1/orgs": { orgs: [makeOrg("club")] },
      "GET /v1/conversations": { conversations: [talk, ...directs] },
      "GET /v1/conversations/talk": { conversation: { ...talk, name: "Renamed" } },
      "GET /v1/users/me": { user: person("me") },
      "GET /v1/users/*": ({ route }: { route: string }) => ({
        user: person(route.split("/").at(-1) ?? "", { displayName: "Renamed" }),
      }),
      "GET /v1/blocks": { users: [] },
    },
  });
}

test.each<[string, (n: number) => ServerFrame]>([
  ["one person", () => ({ t: "user.updated", userId: "user7" })],
  ["the user", () => ({ t: "user.updated", userId: "me" })],
  ["many people", (n) => ({ t: "user.updated", userId: `user${n}` })],
  ["one conversation", () => ({ t: "conv.updated", conversationId: "talk" })],
  ["many conversations", (n) => ({ t: "conv.updated", conversationId: `with-user${n}` })],
  ["communities", () => ({ t: "org.updated" })],
  ["connections and blocks", () => ({ t: "connections.updated" })],
  ["preferences", () => ({ t: "prefs.updated", workspaceId: "personal" })],
  ["reminders", () => ({ t: "reminders.changed" })],
])("5,000 changes of %s in ten seconds cost a handful of requests", async (_, frame) => {
  const engine = await open();
  for (let n = 0; n < MANY; n += 1) {
    await engine.receive(frame(n));
    if (n % 50 === 0) await vi.advanceTimersByTimeAsync(100);
  }
  await vi.advanceTimersByTimeAsync(5000);
  expect(engine.requests.length).toBeLessThanOrEqual(20);
});

test("the last of many changes shows, and whoever changed among thousands is asked for when they are met", async () => {
  const engine = await open();
  const names = (...ids: string[]) => ids.map((id) => engine.state.get().users[id]?.displayName);
  for (let n = 0; n < 100; n += 1) await engine.receive({ t: "user.updated", userId: "user7" });
  await engine.receive({ t: "conv.updated", conversationId: "talk" });
  await vi.advanceTimersByTimeAsync(1000);
  expect([...names("user7"), engine.state.get().conversations.talk?.name]).toEqual(["Renamed", "Renamed"]);

  for (let n = 0; n < 100; n += 1) await engine.receive({ t: "user.updated", userId: `user${100 + n}` });
  await vi.advanceTimersByTimeAsync(1000);
  await ensureUser(engine, "user150");
  await vi.waitFor(() =>
    expect(names("user150", "user151")).toEqual(["Renamed", makeUser("user151").displayName]),
  );
});

test("a community of thousands that wakes up is drawn in a few steps, each person as they are in the end", async () => {
  const engine = await open();
  let steps = 0;
  engine.state.subscribe(() => {
    steps += 1;
  });
  for (const presence of ["idle", "dnd"]) {
    for (let n = 0; n < MANY; n += 1)
      await engine.receive({ t: "presence", userId: `user${n}`, online: true, presence });
  }
  await vi.advanceTimersByTimeAsync(1000);
  const presences = Object.values(engine.state.get().users).map((user) => user.presence);
  expect(presences).toEqual(Array.from({ length: MANY }, () => "dnd"));
  expect(steps).toBeLessThan(100);
});
