import { beforeEach, expect, test, vi } from "vitest";
import { makeEngine } from "../../testing/engine";
import { updatePreferences } from "../preferences/prefs";
import { MEETINGS } from "./meeting-notices";

const notify = vi.fn(async () => {});

beforeEach(() => {
  notify.mockClear();
  vi.stubGlobal("vantroDesktop", { notify });
  updatePreferences({ notifications: true });
});

const meeting = {
  id: "m1",
  orgId: "o1",
  title: "Sync",
  startsAt: 1,
  endsAt: 2,
  timeZone: "UTC",
  organizer: { id: "ada" },
  participants: [],
  cancelled: false,
  canEdit: false,
  rev: 1,
};

test.each([
  ["those who come are called", {}, 1],
  ["who won't come isn't", { myResponse: "declined" }, 0],
  ["nobody is called to what was called off", { cancelled: true }, 0],
])("%s", async (_, given, calls) => {
  const answers = { "GET /v1/meetings/m1": { meeting: { ...meeting, ...given } } };
  const engine = await makeEngine({ answers, areas: [MEETINGS] });
  const before = engine.state.get().meetingsRev;
  await engine.receive({ t: "meeting.soon", meetingId: "m1" });
  expect(notify).toHaveBeenCalledTimes(calls);
  expect(engine.state.get().meetingsRev).toBeGreaterThan(before);
});
