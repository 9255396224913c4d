/*
 * Checks that a presence told during a request for a profile wins over the one in the answer.
 */
import { expect, test } from "vitest";
import { makeEngine, type TestEngine } from "../../../testing/engine";
import { makeUser } from "../../../testing/records";
import { ensureUser, PEOPLE } from "./people";

test("somebody who comes online while their profile is on its way shows as online", async () => {
  const engine: TestEngine = await makeEngine({
    areas: [PEOPLE],
    answers: {
      "GET /v1/users/*": async () => {
        // Told after the request began and before its answer, so the `online: false` below is the
        // older news.
        await engine.receive({ t: "presence", userId: "ben", online: true, presence: "dnd" });
        return { user: { ...makeUser("ben"), identityKey: "key", fingerprint: "print", online: false } };
      },
    },
  });
  await ensureUser(engine, "ben");
  expect(engine.state.get().users.ben).toMatchObject({ online: true, presence: "dnd" });
});
