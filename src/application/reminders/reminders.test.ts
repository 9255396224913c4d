/*
 * Pins down the times offered for a reminder and the order of the groups in the list, with fixed
 * local times so that the clock doesn't matter.
 */
import { expect, test } from "vitest";
import { defaultReminderTime, groupReminders, quickReminderTime, type ReminderItem } from "./reminders";

/**
 * Without a zone the text is read as local time, and "24:00" is the midnight that ends the day.
 */
const at = (time: string) => new Date(`2024-03-05T${time}`).getTime();

// At 18:00 sharp the evening is already taken to be tomorrow's.
test.each([
  ["10m", "10:00", at("10:10")],
  ["1h", "10:00", at("11:00")],
  ["evening", "17:59", at("18:00")],
  ["evening", "18:00", new Date("2024-03-06T18:00").getTime()],
  ["tomorrow", "23:59", new Date("2024-03-06T09:00").getTime()],
] as const)("%s at %s", (choice, now, time) => {
  expect(quickReminderTime(choice, at(now))).toBe(time);
});

// Quarter hours, but not too near: four minutes before 10:15 it moves on to 10:30, while four
// minutes and a second before midnight is enough.
test.each([
  ["10:10:30", "10:15"],
  ["10:11", "10:30"],
  ["23:55:59", "24:00"],
])("at %s a new reminder starts with %s", (now, time) => {
  expect(defaultReminderTime(at(now))).toBe(at(time));
});

test("reminders come in the order in which they matter", () => {
  const item = (id: string, state: ReminderItem["state"], dueAt: number, given: Partial<ReminderItem> = {}) =>
    ({ id, state, dueAt, firedAt: null, completedAt: null, ...given }) as ReminderItem;
  // What is to come is sorted soonest first, the rest latest first. Without firedAt or completedAt
  // the due time counts, so "d" with 4 comes before "c" with 3, and "f" with 2 before "e" with 1.
  const groups = groupReminders([
    item("b", "scheduled", 2),
    item("a", "scheduled", 1),
    item("c", "fired", 9, { firedAt: 3 }),
    item("d", "fired", 4),
    item("e", "done", 9, { completedAt: 1 }),
    item("f", "dismissed", 2),
  ]);
  const ids = Object.values(groups).map((group) => group.map(({ id }) => id).join(""));
  expect(ids).toEqual(["ab", "dc", "fe"]);
});
