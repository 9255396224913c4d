/*
 * Checks the rules of the meeting form with fixed instants and named zones, so neither the clock
 * nor the zone of the machine matters.
 */
import { expect, test } from "vitest";
import {
  defaultMeetingStart,
  meetingFormFields,
  meetingStepComplete,
  validateMeetingForm,
} from "./meeting-form";

const MINUTE = 60_000;
const now = Date.parse("2024-03-05T10:00:20Z");

// The last case crosses midnight, so the date has to move along with the time.
test.each([
  ["2024-03-05T10:00:20Z", "2024-03-05", "10:30"],
  ["2024-03-05T10:10:00Z", "2024-03-05", "10:30"],
  ["2024-03-05T23:31:00Z", "2024-03-06", "00:00"],
])("at %s a new meeting starts on %s at %s", (moment, date, time) => {
  expect(defaultMeetingStart(Date.parse(moment), "UTC")).toEqual({ date, time });
});

// Kathmandu is 5:45 ahead of UTC, so 10:00 reads 15:45. An unknown zone empties date and time, but
// the length needs no zone and stays.
test("a meeting is edited in its own zone", () => {
  const fields = meetingFormFields(now, now + 120 * MINUTE, "Asia/Kathmandu");
  expect(fields).toEqual({ date: "2024-03-05", time: "15:45", minutes: 120 });
  expect(meetingFormFields(now, now + MINUTE, "Moon/Crater")).toEqual({ date: "", time: "", minutes: 1 });
});

const form = { title: "Sync", roomId: "r1", date: "2024-03-05", time: "09:56", timeZone: "UTC" };

// At 10:00:20 a start at 09:56 still passes and one at 09:54 doesn't, so `LATEST_START` has to lie
// between those distances. An unreadable date is reported once, without a second complaint about
// the past.
test.each([
  [{}, []],
  [{ time: "09:54" }, ["Pick a time that hasn't passed yet"]],
  [
    { title: " ", roomId: null, date: "tomorrow" },
    ["Give the meeting a title", "Pick a voice room", "Set the date as YYYY-MM-DD and the time as HH:MM"],
  ],
])("the form with %j", (given, problems) => {
  expect(validateMeetingForm({ ...form, ...given }, now)).toEqual(problems);
});

test("the first step only needs a room", () => {
  const problems = ["Give the meeting a title"];
  expect(meetingStepComplete(0, "r1", problems)).toBe(true);
  expect(meetingStepComplete(0, null, [])).toBe(false);
  expect(meetingStepComplete(1, "r1", problems)).toBe(false);
  expect(meetingStepComplete(1, "r1", [])).toBe(true);
});
