import { expect, it } from "vitest";
import { makeParticipant } from "../testing/call";
import { orderParticipantsByHand } from "./people-order";

it("lists everybody once, raised hands first, and the user by the device that they look at", () => {
  const participants = [
    makeParticipant("anna"),
    makeParticipant("me"),
    makeParticipant("ben"),
    makeParticipant("cleo"),
    makeParticipant("ben", { identity: "ben.laptop" }),
    makeParticipant("me", { identity: "me.here", isLocal: true }),
  ];
  const ordered = orderParticipantsByHand({ participants, hands: ["cleo", "gone", "me"] });
  expect(ordered.map(({ identity }) => identity)).toEqual([
    "cleo.phone",
    "me.here",
    "anna.phone",
    "ben.phone",
  ]);
});
