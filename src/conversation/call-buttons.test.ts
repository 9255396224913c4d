import { expect, test } from "vitest";
import { type CallPlace, callHindrance } from "./call-buttons";

const FREE: CallPlace = {
  serverCalling: true,
  supported: true,
  archived: false,
  canPost: true,
  busy: false,
  running: false,
};

test.each<[Partial<CallPlace>, string | null]>([
  [{}, null],
  [{ running: true }, "A call is in progress: join it below"],
  [{ running: true, busy: true }, "You're already in a call"],
  [{ busy: true, canPost: false }, "You can't start calls here"],
  [{ canPost: false, archived: true }, "This channel is archived"],
  [{ supported: false, serverCalling: false }, "Calling isn't set up on this server"],
])("with %j, %s keeps the user from calling", (given, hindrance) => {
  expect(callHindrance({ ...FREE, ...given })).toBe(hindrance);
});
