import { beforeEach, expect, test, vi } from "vitest";
import { updatePreferences } from "../preferences/prefs";
import { showMeetingNotice, showMessageNotice, showReminderNotice, showRequestNotice } from "./notices";
import { showNotification } from "./show-notification";

vi.mock("./show-notification");

beforeEach(() => {
  vi.spyOn(document, "hasFocus").mockReturnValue(false);
});

test.each([
  [
    "a message",
    () =>
      showMessageNotice("Ada", "Hello", { section: "home", conversationId: "c1", threadRoot: null }, "db"),
  ],
  ["a wish to connect", () => showRequestNotice("Ada", "db")],
  ["a reminder", () => showReminderNotice("Tea", "Now", null, "db")],
  ["a meeting", () => showMeetingNotice("Tea", "Now", null, "db")],
])("%s arrives with the sound that the user has chosen", (_, show) => {
  const silent = [true, false].map((messageSound) => {
    updatePreferences({ notifications: true, messageSound });
    vi.mocked(showNotification).mockClear();
    show();
    return vi.mocked(showNotification).mock.calls.map(([notice]) => notice.silent);
  });
  expect(silent).toEqual([[false], [true]]);
});
