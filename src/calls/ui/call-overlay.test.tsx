import { act, fireEvent, screen, within } from "@testing-library/react";
import { expect, it, vi } from "vitest";
import { ApiError } from "../../application/api/api";
import { ModalDialog } from "../../application/ui/dialogs/dialog";
import { serverWith } from "../../community/testing/server";
import type { TestEngineOptions } from "../../testing/engine";
import { byId, makeConversation, makeOrg } from "../../testing/records";
import { renderSignedIn } from "../../testing/signed-in";
import type { CallState } from "../call-state";
import { setMinimized } from "../call-view";
import CallOverlay from "./call-overlay";
import { makeCallState, makeParticipant } from "./testing/call";

const press = (name: string | RegExp) => fireEvent.click(screen.getByRole("button", { name }));
const show = (call: Partial<CallState>, { state, answers }: TestEngineOptions = {}) =>
  renderSignedIn(<CallOverlay />, { answers, state: { ...state, call: makeCallState(call) } });

it("an incoming call can be refused, and one that can't be taken here says why", async () => {
  const engine = await show({ phase: "incoming", video: true });
  const card = screen.getByRole("alertdialog", { name: "Incoming video call from Anna" });
  const answers = within(card).getAllByRole("button");
  expect(answers.map((button) => button.getAttribute("aria-label") ?? button.textContent)).toEqual([
    "Decline",
    "Answer without video",
    "Answer with video",
  ]);
  press("Decline");
  expect(screen.queryByRole("alertdialog")).toBeNull();
  expect(engine.requests).toContainEqual({
    route: "POST /v1/calls/call/decline",
    body: { reason: "declined" },
  });

  engine.state.update((state) => ({
    ...state,
    call: makeCallState({ phase: "incoming", error: "Answer on your phone." }),
  }));
  expect(await screen.findByText("Answer on your phone.")).toBeTruthy();
  expect(screen.queryByRole("button")).toBeNull();
});

it("an incoming call is reached by keyboard from within a dialog", async () => {
  await renderSignedIn(
    <>
      <ModalDialog title="Notes" onClose={() => {}} footer={<button type="button">Save</button>}>
        Some
      </ModalDialog>
      <CallOverlay />
    </>,
    { state: { call: makeCallState({ phase: "incoming" }) } },
  );
  const reached = ["Tab", "Tab", "Tab", "Tab"].map((key) => {
    fireEvent.keyDown(document.activeElement ?? document.body, { key });
    return document.activeElement?.textContent || document.activeElement?.getAttribute("aria-label");
  });
  expect(reached).toEqual(["Save", "Decline", "Answer", "Close"]);
});

it("a call that has ended still shows how, and nothing in it can be pressed", async () => {
  const share = { key: "anna.phone#1", identity: "anna.phone", userId: "anna", name: "Anna" };
  const engine = await show({
    voiceRoom: true,
    participants: [makeParticipant("anna")],
    shares: [{ ...share, isLocal: false, withAudio: false, ready: true }],
    watching: share.key,
    screenSharing: true,
    shareQuality: "standard",
  });
  expect(screen.getByRole("figure").textContent).toContain("Anna is sharing their screen");
  press("Hang up");
  // Whoever has done it themselves goes on with what the call had covered.
  const end = screen.getByRole("region", { name: "Call with Anna" });
  expect([end.textContent, end.inert]).toEqual([expect.stringContaining("Call ended"), true]);
  act(() => setMinimized(engine, false));
  const buttons = screen.getAllByRole<HTMLButtonElement>("button");
  expect(buttons.filter(({ disabled }) => !disabled)).toEqual([]);
});

it("keeps what it covers out of reach until it is small", async () => {
  const call = makeCallState({ participants: [makeParticipant("anna")] });
  const shell = (
    <div key="shell" className="shell">
      <header className="top-bar">
        <button type="button">Search</button>
        <p className="news-line">News</p>
      </header>
      <main>Messages</main>
    </div>
  );
  await renderSignedIn([shell, <CallOverlay key="call" />], { state: { call } });
  const covered = () =>
    ["Search", "News", "Messages"].filter((text) => screen.getByText(text).closest("[inert]") !== null);
  expect(covered()).toEqual(["Search", "Messages"]);
  press("Minimise the call");
  expect(covered()).toEqual([]);
});

it("steps aside when asked to, and when the user goes to another place", async () => {
  const engine = await show({ participants: [makeParticipant("anna")] });
  press("Minimise the call");
  press("Show the call");
  expect(screen.getByRole("list", { name: "People in the call" })).toBeTruthy();
  fireEvent(window, new Event("popstate"));
  expect(engine.state.get().call.minimized).toBe(true);
});

it("opens over a dialog, which is out of reach until it is small again", async () => {
  await renderSignedIn(
    <>
      <ModalDialog title="Notes" onClose={() => {}}>
        Some
      </ModalDialog>
      <CallOverlay />
    </>,
    { state: { call: makeCallState({ minimized: true }) } },
  );
  press("Show the call");
  const stage = screen.getByRole("region", { name: "Call with Anna" });
  const scrim = screen.getByText("Some").closest<HTMLElement>(".scrim");
  expect(scrim?.inert).toBe(true);
  expect(scrim?.compareDocumentPosition(stage)).toBe(Node.DOCUMENT_POSITION_FOLLOWING);
  press("Minimise the call");
  expect(scrim?.inert).toBe(false);
});

it("moderators of a stage bring people up to speak, and hear when that fails", async () => {
  const stage = makeConversation("stage", {
    type: "CHANNEL",
    orgId: "o",
    voice: true,
    options: { stage: true, speakerIds: ["anna"] } as never,
  });
  const permissions = { isOwner: false, effective: ["voice.move_members"] };
  const engine = await show(
    {
      conversationId: "stage",
      voiceRoom: true,
      canModerate: true,
      hands: ["ben"],
      participants: [
        makeParticipant("anna"),
        makeParticipant("ben"),
        makeParticipant("me", { isLocal: true }),
      ],
    },
    {
      state: {
        orgs: [makeOrg("o")],
        conversations: byId(stage),
        server: serverWith("community-safety"),
      },
      answers: {
        "GET /v1/orgs/o": { org: makeOrg("o"), permissions },
        "PUT /v1/conversations/stage/stage/speakers/ben": new ApiError(500, "down", "Down"),
      },
    },
  );
  press("People in the room (3)");
  const rows = within(screen.getByRole("complementary", { name: "People in the room" })).getAllByRole(
    "listitem",
  );
  expect(rows.map(({ textContent }) => textContent)).toEqual([
    expect.stringContaining("ben"),
    expect.stringMatching(/anna.*Speaker/),
    expect.stringContaining("You"),
  ]);
  expect(screen.queryByRole("button", { name: "Moderate me" })).toBeNull();
  await vi.waitFor(() => {
    press("Moderate ben");
    const items = screen.getAllByRole("menuitem").map(({ textContent }) => textContent);
    press("Moderate ben");
    expect(items).toEqual([
      "Mute microphone",
      "Lower hand",
      "Remove from call",
      "Let them speak",
      "Disconnect",
    ]);
  });
  press("Moderate ben");
  fireEvent.click(screen.getByRole("menuitem", { name: "Let them speak" }));
  await vi.waitFor(() => {
    expect(engine.state.get().notices).toMatchObject([{ text: "Couldn't let them speak. Try again." }]);
  });
});
