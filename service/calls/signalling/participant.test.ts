import { EventEmitter } from "node:events";
import { setImmediate as turn } from "node:timers/promises";
import {
  AddTrackRequest,
  SignalRequest,
  SignalResponse,
  TrackSource,
  TrackType,
  VideoLayer,
} from "@livekit/protocol";
import { parse } from "sdp-transform";
import { beforeEach, expect, it, onTestFinished } from "vitest";
import type { WebSocket } from "ws";
import { writeAnswer } from "./answer";
import { Participant } from "./participant";
import { Publication } from "./publication";
import { Room } from "./room";

const CAMERA = { cid: "camera", type: TrackType.VIDEO, source: TrackSource.CAMERA };
const LONG = "x".repeat(3000);

let room: Room;
beforeEach(() => {
  room = new Room("call", { onScreens: () => {}, onEmpty: () => {} });
});

/** Says over its socket what a test wants, and keeps what it hears. */
function join(identity: string) {
  const heard: SignalResponse["message"][] = [];
  const socket = Object.assign(new EventEmitter(), {
    OPEN: 1,
    readyState: 1,
    send: (bytes: Uint8Array) => heard.push(SignalResponse.fromBinary(bytes).message),
    close: () => {},
  });
  const rights = { mayPublish: true, isMuted: false };
  const guest = { room: "call", identity, name: identity, metadata: "", rights };
  const participant = new Participant(guest, room, socket as unknown as WebSocket, true, (error) => {
    throw error;
  });
  room.add(participant);
  onTestFinished(() => room.leave(participant));
  const say = async (message: SignalRequest["message"]) => {
    socket.emit("message", new SignalRequest({ message }).toBinary());
    await turn();
  };
  const publish = async (request: Partial<AddTrackRequest>) => {
    const before = heard.length;
    await say({ case: "addTrack", value: new AddTrackRequest(request) });
    return heard.slice(before).some((message) => message.case === "trackPublished");
  };
  return { participant, heard, say, publish };
}

it.each([
  ["a camera", CAMERA, true],
  ["a track of no kind", { ...CAMERA, source: TrackSource.UNKNOWN }, false],
  ["a track of a kind that nobody knows", { ...CAMERA, source: 99 as TrackSource }, false],
  ["a microphone that passes for a picture", { ...CAMERA, source: TrackSource.MICROPHONE }, false],
  ["a long name", { ...CAMERA, name: LONG }, false],
  ["a long name of its size", { ...CAMERA, layers: [new VideoLayer({ rid: LONG })] }, false],
])("%s is published or refused", async (_, request, isTaken) => {
  expect(await join("ada").publish(request)).toBe(isTaken);
});

it("nobody publishes more than two tracks of a kind at once", async () => {
  const ada = join("ada");
  for (let time = 0; time < 4; time++) expect(await ada.publish(CAMERA)).toBe(true);
  expect(ada.participant.publications.size).toBe(2);
});

it("nothing that somebody calls their tracks gets into the others' session descriptions", () => {
  const evil = "a\r\nm=audio 9 RTP/AVP 0";
  const names = { cid: evil, name: evil, stream: evil, sid: evil, layers: [new VideoLayer({ rid: evil })] };
  const { stream, info } = new Publication(new AddTrackRequest({ ...CAMERA, ...names }));
  const offer = parse(
    "v=0\r\nm=video 9 UDP/TLS/RTP/SAVPF 96\r\na=mid:0\r\na=recvonly\r\na=rtpmap:96 VP8/90000\r\n",
  );
  const answer = writeAnswer(offer, 1, {}, () => {
    return { kind: "outgoing", ssrc: 7, owner: "PA_1", stream, track: info.sid };
  });
  expect(parse(answer).media).toMatchObject([{ msid: `PA_1|camera ${info.sid}` }]);
});
