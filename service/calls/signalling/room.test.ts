import {
  ConnectionQuality,
  ParticipantInfo,
  ParticipantInfo_State,
  type SignalResponse,
} from "@livekit/protocol";
import { expect, onTestFinished, test, vi } from "vitest";
import type { Participant } from "./participant";
import { Room } from "./room";

/** Of whom the media server has heard a packet with each look, as long as they are there. */
function makeParticipant(sid: string) {
  const sent: SignalResponse["message"][] = [];
  const participant = {
    sid,
    guest: { identity: sid },
    publications: new Map(),
    packetsHeard: 0,
    lostAt: null,
    describe(isHere: boolean) {
      const state = isHere ? ParticipantInfo_State.ACTIVE : ParticipantInfo_State.DISCONNECTED;
      return new ParticipantInfo({ identity: sid, state });
    },
    repeatMutes: () => {},
    catchUp: () => {},
    send: (message: SignalResponse["message"]) => void sent.push(message),
    close: async () => {},
  };
  const qualities = () =>
    sent.flatMap((message) => (message.case === "connectionQuality" ? message.value.updates : []));
  return { participant, sent, qualities, asGuest: participant as unknown as Participant };
}

test("the others see whose connection is gone, and that it is back", async () => {
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  const room = new Room("call", { onScreens: () => {}, onEmpty: () => {} });
  const [ada, ben] = [makeParticipant("ada"), makeParticipant("ben")];
  for (const { asGuest } of [ada, ben]) room.add(asGuest);
  const pass = (seconds: number, ...heard: (typeof ada)[]) => {
    for (let second = 0; second < seconds; second++) {
      for (const { participant } of heard) participant.packetsHeard += 1;
      vi.advanceTimersByTime(1000);
    }
  };
  pass(10, ada, ben);
  pass(6, ada);
  pass(2, ada, ben);
  const { EXCELLENT, LOST } = ConnectionQuality;
  const told = () => ada.qualities().flatMap((one) => (one.participantSid === "ben" ? one.quality : []));
  expect(told()).toEqual([EXCELLENT, LOST, EXCELLENT]);
  for (const { asGuest } of [ada, ben]) await room.leave(asGuest);
});

test("a page that takes up its lost socket hears who has left meanwhile, unless they are back", async () => {
  const room = new Room("call", { onScreens: () => {}, onEmpty: () => {} });
  const [ada, ben] = [makeParticipant("ada"), makeParticipant("ben")];
  const told = () => {
    room.tellEverything(ada.asGuest);
    const last = ada.sent.at(-1);
    const people = last?.case === "update" ? last.value.participants : [];
    return Object.fromEntries(people.map(({ identity, state }) => [identity, ParticipantInfo_State[state]]));
  };
  for (const { asGuest } of [ada, ben]) room.add(asGuest);
  await room.leave(ben.asGuest);
  expect(told()).toEqual({ ada: "ACTIVE", ben: "DISCONNECTED" });
  room.add(ben.asGuest);
  expect(told()).toEqual({ ada: "ACTIVE", ben: "ACTIVE" });
  for (const { asGuest } of [ada, ben]) await room.leave(asGuest);
});
