/*
 * Renders the voice channel page and the sidebar's call panel for a signed-in user and checks what
 * they show and do. The helpers build one community, "club", with one channel, "room", and each
 * test lays its own call state over them. Clicks are judged by the engine's state, by a window
 * event or by what is on screen afterwards. Texts that hang on the community's details are
 * awaited, since those come from an answered request.
 */
import { fireEvent, screen, within } from "@testing-library/react";
import { beforeEach, expect, it, vi } from "vitest";
import { serverWith } from "../../community/testing/server";
import type { TestEngineOptions } from "../../testing/engine";
import { byId, knownUsers, makeConversation, makeOrg, makeUser } from "../../testing/records";
import { renderSignedIn } from "../../testing/signed-in";
import type { CallState } from "../call-state";
import { supportCalls } from "../testing/media-room";
import SidebarCallPanel from "./sidebar-call-panel";
import { makeCallState, makeParticipant } from "./testing/call";
import { VoiceRoomPage } from "./voice-room-page";

// Vitest runs the returned function after each test, so stubbed globals don't leak into the next
// one.
beforeEach(() => {
  supportCalls();
  return () => vi.unstubAllGlobals();
});

/**
 * getByRole throws when no button or more than one matches, so each use also checks that the name
 * is unique.
 */
const button = (name: string | RegExp) => screen.getByRole<HTMLButtonElement>("button", { name });
/**
 * Both people are in the call on the server's side. The user's own call state is separate and is
 * set by each test that needs one.
 */
const activeCall = {
  id: "call",
  video: false,
  state: "ACTIVE",
  startedAt: 1,
  participantIds: ["anna", "me"],
};
/**
 * Given fields come last and replace the defaults, options or activeCall included.
 */
const makeRoom = (given = {}) =>
  makeConversation("room", {
    type: "CHANNEL",
    orgId: "club",
    name: "Shed",
    voice: true,
    activeCall,
    ...given,
  });

/**
 * The request's answer decides whether inviting is allowed, so one flag covers both cases of the
 * invite row.
 */
const inClub = (canInvite: boolean): TestEngineOptions => ({
  state: {
    orgs: [makeOrg("club", { name: "Club" })],
    server: { ...serverWith(), calling: true },
    users: knownUsers(makeUser("anna"), makeUser("me")),
  },
  answers: { "GET /v1/orgs/club": { org: makeOrg("club"), permissions: { isOwner: false, canInvite } } },
});

/**
 * The same record goes to the page as its property and into the state by id, so the selectors find
 * the channel that the page shows.
 */
async function showRoom(given = {}, { state, answers }: TestEngineOptions = inClub(true)) {
  const room = makeRoom(given);
  const options = { answers, state: { ...state, conversations: byId(room) } };
  return await renderSignedIn(<VoiceRoomPage channel={room} />, options);
}

it("shows who is in the room, and nobody twice", async () => {
  await showRoom();
  // Narrowed to the room's region, so list items elsewhere on the screen don't count.
  const people = within(screen.getByRole("region", { name: "Voice room" })).getAllByRole("listitem");
  // The last child of each item is the name's span; the avatar before it is left out. Comparing
  // the whole array also catches a person listed twice.
  expect(people.map(({ lastChild }) => lastChild?.textContent)).toEqual(["Anna", "Me (you)"]);
  expect(screen.getByRole("heading", { name: "In the room — 2" })).toBeTruthy();
  expect(button("Join voice").disabled).toBe(false);
  // The row appears once the community's details have arrived, so it is waited for.
  await screen.findByRole("button", { name: /Invite people/ });
});

// Two causes at once: the stage and the missing right to speak give two separate notes, while the
// other call disables the button and gives its reason.
it("says on a stage how to get the word, and joins nobody while they are in another call", async () => {
  const { state, answers } = inClub(false);
  // The phase is "connected" by default, and the conversation differs from "room", which makes
  // this another call.
  const call = makeCallState({ conversationId: "elsewhere" });
  await showRoom({ canSpeak: false, options: { stage: true } }, { answers, state: { ...state, call } });
  expect(screen.getByText(/^This is a stage: you listen until/)).toBeTruthy();
  expect(screen.getByText("You can listen here, but not speak.")).toBeTruthy();
  expect(button("Join voice").disabled).toBe(true);
  expect(screen.getByText("You're already in a call")).toBeTruthy();
  expect(screen.queryByRole("button", { name: /Invite people/ })).toBeNull();
});

it("lets in whoever is only being called", async () => {
  const { state, answers } = inClub(true);
  // The same foreign conversation as in the test before, but still ringing. The phase alone makes
  // the difference, so joining stays possible.
  const call = makeCallState({ phase: "incoming", conversationId: "elsewhere" });
  await showRoom({}, { answers, state: { ...state, call } });
  expect(button("Join voice").disabled).toBe(false);
  expect(screen.queryByText("You're already in a call")).toBeNull();
});

// With the call's conversation equal to the room's, the button changes from joining to opening.
// Pressing it must clear minimized and start no second call.
it("leads back to the call that is hidden behind the room's own page", async () => {
  const { state, answers } = inClub(true);
  const call = makeCallState({ conversationId: "room", minimized: true });
  const engine = await showRoom({}, { answers, state: { ...state, call } });
  fireEvent.click(button("Open the call"));
  expect(engine.state.get().call.minimized).toBe(false);
});

/**
 * Starts from a connected call in the room. The given fields are merged last, so a test can change
 * the phase, people or latency alone.
 */
const showPanel = (call: Partial<CallState>) => {
  const { state, answers } = inClub(true);
  const here = makeCallState({ conversationId: "room", title: "#Shed", voiceRoom: true, ...call });
  return renderSignedIn(<SidebarCallPanel />, {
    answers,
    state: { ...state, conversations: byId(makeRoom()), call: here },
  });
};

// Follows the panel from its labels to the end of the call. Disconnecting comes last, because it
// removes the region that the earlier steps need.
it("the sidebar tells of the call and its line, and ends it", async () => {
  const anna = makeParticipant("anna", { cameraOn: true });
  const engine = await showPanel({ participants: [anna], latencyMs: 300, path: "udp · direct" });
  // textContent joins neighbouring elements without a space, hence "ConnectedShed". The "#" of the
  // title is expected to be gone.
  expect(button("Show the call: Shed").textContent).toBe("Video ConnectedShed / Club");
  // No weak line and no stalled media are given here, so 300 ms alone must call for attention.
  const line = button("Connection needs attention, 300 ms");
  fireEvent.click(line);
  expect(line.getAttribute("aria-expanded")).toBe("true");
  fireEvent.keyDown(line, { key: "Escape" });
  expect(line.getAttribute("aria-expanded")).toBe("false");
  // Listening starts before the click, or the event could pass unheard. The once option removes
  // the listener after the first event.
  const invited = new Promise((resolve) =>
    window.addEventListener("vantro:invite-to-community", resolve, { once: true }),
  );
  fireEvent.click(await screen.findByRole("button", { name: "Invite people" }));
  expect(await invited).toMatchObject({ detail: "club" });
  fireEvent.click(button("Disconnect"));
  // The state must keep why the call ended, and the panel must be gone from the screen.
  expect(engine.state.get().call.endReason).toBe("hangup");
  expect(screen.queryByRole("region", { name: "Your call" })).toBeNull();
});

// Stalled media and the user's own weak line call for attention; another person's weak line must
// not, as the user's connection isn't at fault.
it.each([
  ["nothing comes", { media: "stalled" }, true],
  [
    "the own line is slow",
    { participants: [makeParticipant("me", { isLocal: true, connectionWeak: true })] },
    true,
  ],
  [
    "somebody else's line is slow",
    { participants: [makeParticipant("anna", { connectionWeak: true })] },
    false,
  ],
] as const)("says whether the connection needs attention when %s", async (_, call, isWeak) => {
  // A latency of 20 ms is low enough to raise no alarm, so the result comes from the row's own
  // field.
  await showPanel({ ...call, latencyMs: 20 });
  expect(button(isWeak ? "Connection needs attention, 20 ms" : "Call connected, 20 ms")).toBeTruthy();
});

// Both phases have no working connection yet, or none at the moment, and must read the same.
it.each(["outgoing", "reconnecting"] as const)("waits with its buttons while a call is %s", async (phase) => {
  await showPanel({ phase });
  expect(button("Show the call: Shed").textContent).toContain("Connecting…");
  // A fieldset has the role "group", and disabling it disables the buttons inside, so one check
  // covers them together.
  expect(screen.getByRole<HTMLFieldSetElement>("group").disabled).toBe(true);
});
