import { expect, test, vi } from "vitest";
import type { UserProfile } from "../../../../contract/people/people-records";
import { makeEngine } from "../../../testing/engine";
import { makeUser } from "../../../testing/records";
import { ApiError } from "../../api/api";
import { changeOwnUser, fetchOwnRecord, refreshOwnUser } from "./own-user";
import { PEOPLE } from "./people";

const profile = (statusText: string, more = {}) =>
  ({
    ...makeUser("me"),
    identityKey: "key",
    fingerprint: "0000",
    statusText,
    ...more,
  }) as unknown as UserProfile;

test("what was asked for before a change never takes its place, and another device's change follows", async () => {
  const answers: ((text: string) => void)[] = [];
  const answer = () =>
    new Promise((resolve) => answers.push((statusText) => resolve({ user: profile(statusText) })));
  const engine = await makeEngine({ areas: [PEOPLE], answers: { "GET /v1/users/me": answer } });
  const shown = () => engine.state.get().me?.statusText;
  void refreshOwnUser(engine);
  await vi.waitFor(() => expect(answers).toHaveLength(1));
  const saved = changeOwnUser(engine, async () => profile("Repotting"));
  // The service's frame comes before its answer.
  await engine.receive({ t: "user.updated", userId: "me" });
  answers[0]?.("Old");
  await saved;
  expect(shown()).toBe("Repotting");
  await vi.waitFor(() => expect(answers).toHaveLength(2));
  answers[1]?.("From the phone");
  await vi.waitFor(() => expect(shown()).toBe("From the phone"));
});

test("a presence that another device has chosen is asked for, with how long it lasts", async () => {
  const user = profile("", { presenceMode: "idle", presenceUntil: 7 });
  const engine = await makeEngine({ areas: [PEOPLE], answers: { "GET /v1/users/me": { user } } });
  await engine.receive({ t: "presence", userId: "me", online: true, presence: "idle" });
  await vi.waitFor(() =>
    expect(engine.state.get().me).toMatchObject({ presenceMode: "idle", presenceUntil: 7 }),
  );
});

test("whoever waits for the answer hears at once that there is none", async () => {
  const busy = new ApiError(503, "busy", "Busy");
  // Another try would be answered.
  const answers = [busy, { user: profile("Late") }];
  const engine = await makeEngine({
    state: { connection: "online" },
    answers: { "GET /v1/users/me": () => answers.shift() },
  });
  await expect(fetchOwnRecord(engine)).rejects.toBe(busy);
});

test("in lists, the user stands as others see them", async () => {
  const user = profile("Repotting", { statusEmoji: "🌱", pronouns: "they" });
  const engine = await makeEngine({ answers: { "GET /v1/users/me": { user } } });
  await fetchOwnRecord(engine);
  const { me } = engine.state.get().users;
  expect(me).toMatchObject({ statusEmoji: "🌱", statusText: "Repotting", pronouns: "they", online: true });
});
