/*
 * Sends a `meeting.soon` frame to an engine that has just the meetings area, and counts the
 * notices that reach the desktop. Whether or not one is shown, the revision of the meetings has to
 * rise.
 */
import { beforeEach, expect, test, vi } from "vitest";
import { EMPTY_WORKSPACE_PREFS } from "../../../contract/conversations/workspace-prefs";
import { makeEngine } from "../../testing/engine";
import { byId, makeConversation } from "../../testing/records";
import { updatePreferences } from "../preferences/prefs";
import type { AppState } from "../state/app-state";
import { MEETINGS } from "./meeting-notices";

const notify = vi.fn(async () => {});

beforeEach(() => {
  // The mock is shared by the cases, and calls of an earlier one would be counted again.
  notify.mockClear();
  vi.stubGlobal("vantroDesktop", { notify });
  updatePreferences({ notifications: true });
});

const meeting = {
  id: "m1",
  orgId: "o1",
  room: { id: "r1", name: "Shed" },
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

const room = makeConversation("r1", { type: "CHANNEL", orgId: "o1", voice: true });
/**
 * Works on the state it is given, because the pause belongs to the user's own record there.
 */
const paused = ({ me }: AppState) => ({ me: me && { ...me, notificationsPausedUntil: Date.now() + 60_000 } });
/**
 * Muting is looked up by community and then by room, so both ids have to be those of `room`.
 */
const muted = () => ({ nav: { o1: { ...EMPTY_WORKSPACE_PREFS, notify: { r1: "none" as const } } } });

// Each case gives its name, what differs in the meeting that the service answers, what differs in
// the state, and how many notices are expected.
test.each<[string, object, (state: AppState) => Partial<AppState>, number]>([
  ["those who come are called", {}, () => ({}), 1],
  ["who won't come isn't", { myResponse: "declined" }, () => ({}), 0],
  ["nobody is called to what was called off", { cancelled: true }, () => ({}), 0],
  ["nor during a pause", {}, paused, 0],
  ["nor into a room that they have muted", {}, muted, 0],
])("%s", async (_, given, change, calls) => {
  const answers = { "GET /v1/meetings/m1": { meeting: { ...meeting, ...given } } };
  const engine = await makeEngine({ answers, areas: [MEETINGS], state: { conversations: byId(room) } });
  engine.state.update((state) => ({ ...state, ...change(state) }));
  // Read after the state was changed, so that only the frame can account for the rise.
  const before = engine.state.get().meetingsRev;
  await engine.receive({ t: "meeting.soon", meetingId: "m1" });
  expect(notify).toHaveBeenCalledTimes(calls);
  expect(engine.state.get().meetingsRev).toBeGreaterThan(before);
});
