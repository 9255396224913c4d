import { expect, it } from "vitest";
import { makeParticipant } from "../testing/call";
import { orderParticipantsByHand, seatPeople } from "./people-order";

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

it("shows who speaks and oneself where there isn't room for all, and moves nobody else", () => {
  const speak = (seated: readonly string[], seats: number, ...speakers: string[]) => {
    const people = [..."abcdef"].map((identity) => {
      return { identity, isLocal: identity === "f", speaking: speakers.includes(identity) };
    });
    return seatPeople(seated, people, seats);
  };
  const all = speak([], 6);
  expect(all.join("")).toBe("abcdef");
  const some = speak(all, 4);
  expect(some.join("")).toBe("abcfde");
  expect(speak(some, 4, "e").join("")).toBe("abefdc");
  expect(speak(some, 4, "c", "d", "e").join("")).toBe("edcfba");
  expect(speak(some, 4, "a", "b", "c", "d").join("")).toBe("abcfde");
  expect(speak(["gone", ...some], 1, "e").slice(0, 1)).toEqual(["f"]);
});
