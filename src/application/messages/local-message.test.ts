import { expect, test } from "vitest";
import { type LocalMessage, saidAt } from "./local-message";

const HOUR = 60 * 60_000;
const NOW = 1_800_000_000_000;
const FAR = NOW + 365 * 24 * HOUR;

test.each([
  ["as the service has it", { sentAt: NOW - HOUR, serverTs: NOW }, NOW],
  ["after a day without a network", { sentAt: NOW - 24 * HOUR, serverTs: NOW }, NOW],
  ["by this device's clock until the service has it", { sentAt: NOW, serverTs: null }, NOW],
  ["behind what a clock that was ahead has dated", { sentAt: NOW, serverTs: FAR }, NOW],
  ["sealed, by a sender who told no time", { sentAt: 0, serverTs: NOW }, NOW],
])("the time shown of a message: %s", (_, { sentAt, serverTs }, shown) => {
  const message = { sentAt, serverTs, sortTs: serverTs ?? sentAt } as LocalMessage;
  expect(saidAt(message)).toBe(shown);
});
