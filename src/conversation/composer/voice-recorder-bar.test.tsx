import { act, cleanup, fireEvent, screen } from "@testing-library/react";
import { userEvent } from "@testing-library/user-event";
import { useState } from "react";
import { expect, it, vi } from "vitest";
import { onDesktopSettings } from "../../application/navigation/desktop-settings";
import { isPageHeld } from "../../application/navigation/page-hold";
import { RefusedDeviceError } from "../../application/refused-device";
import type { VoiceRecording } from "../../media/voice/voice-recorder";
import { makeEngine } from "../../testing/engine";
import { byId, makeConversation } from "../../testing/records";
import { renderSignedIn } from "../../testing/signed-in";
import { useVoiceDraft } from "./voice-drafts";
import { VoiceRecorderBar } from "./voice-recorder-bar";

/** A microphone that hears what the test says. */
const microphone = vi.hoisted(() => ({
  recording: null as VoiceRecording | null,
  reachLimit: () => {},
  cancelled: false,
  start: async () => {},
}));

vi.mock("../../media/voice/voice-recorder", () => ({
  VoiceRecorder: class {
    elapsedMs = 3000;
    constructor(onLimit: () => void) {
      microphone.reachLimit = onLimit;
    }
    start = () => microphone.start();
    stop = async () => microphone.recording;
    cancel = () => {
      microphone.cancelled = true;
    };
  },
}));

interface BarProps {
  onSend?: (recording: VoiceRecording) => Promise<boolean>;
  onClose?: () => void;
}

function Bar({ onSend = async () => true, onClose = () => {} }: BarProps) {
  return <VoiceRecorderBar {...useVoiceDraft("c1")} onSend={onSend} onClose={onClose} />;
}

/** The bar takes the place of what was pressed for it. */
function Composer() {
  const [isRecording, setRecording] = useState(false);
  return (
    <main>
      {isRecording ? (
        <Bar />
      ) : (
        <button type="button" onClick={() => setRecording(true)}>
          Record
        </button>
      )}
    </main>
  );
}

const SPOKEN = { blob: new Blob(["la"]), mime: "audio/webm", durationMs: 3000 };
const button = (name: string) => screen.findByRole("button", { name });

it("keeps a recording that couldn't be sent, and closes after one that was", async () => {
  microphone.recording = SPOKEN;
  const onSend = vi.fn().mockResolvedValueOnce(false).mockResolvedValueOnce(true);
  const onClose = vi.fn();
  await renderSignedIn(<Bar onSend={onSend} onClose={onClose} />, await makeEngine());
  expect(await screen.findByText("0:03 / 10:00")).toBeTruthy();
  act(microphone.reachLimit);
  fireEvent.click(await button("Send voice message"));
  await vi.waitFor(() => expect(onSend).toHaveBeenCalledWith(SPOKEN));
  await vi.waitFor(async () =>
    expect(((await button("Send voice message")) as HTMLButtonElement).disabled).toBe(false),
  );
  expect(onClose).not.toHaveBeenCalled();
  fireEvent.click(await button("Send voice message"));
  await vi.waitFor(() => expect(onClose).toHaveBeenCalledOnce());
});

it("stops when the window is hidden, and says what was too short", async () => {
  Object.assign(microphone, { recording: null, cancelled: false });
  await renderSignedIn(<Bar />, await makeEngine());
  await screen.findByText("0:03 / 10:00");
  // It watches the window once it is drawn.
  await act(async () => {});
  vi.spyOn(document, "visibilityState", "get").mockReturnValue("hidden");
  await act(async () => void document.dispatchEvent(new Event("visibilitychange")));
  expect((await screen.findByRole("alert")).textContent).toBe("Too short to send. Hold on a little longer.");
  expect(microphone.cancelled).toBe(false);
  cleanup();
  expect(microphone.cancelled).toBe(true);
});

it("keeps what was said when its speaker looks into another conversation, unless they cancel it", async () => {
  microphone.recording = SPOKEN;
  const engine = await makeEngine({ state: { conversations: byId(makeConversation("c1")) } });
  const open = async () => {
    cleanup();
    await renderSignedIn(<Bar />, engine);
  };
  await open();
  await screen.findByText("0:03 / 10:00");
  await vi.waitFor(() => expect(isPageHeld()).toBe(true));
  await open();
  await button("Send voice message");
  cleanup();
  expect(isPageHeld()).toBe(true);
  await open();
  fireEvent.click(await button("Delete voice message"));
  fireEvent.click(await button("Cancel recording"));
  cleanup();
  expect(isPageHeld()).toBe(false);
  await open();
  await button("Cancel recording");
});

it("stops at the next key, and doesn't throw away what was said", async () => {
  let begin = () => {};
  const begun = new Promise<void>((resolve) => {
    begin = resolve;
  });
  vi.spyOn(microphone, "start").mockReturnValueOnce(begun);
  vi.spyOn(Element.prototype, "getClientRects").mockReturnValue([{}] as unknown as DOMRectList);
  await renderSignedIn(<Composer />, await makeEngine());
  (await button("Record")).focus();
  await userEvent.keyboard("{Enter}");
  // Browsers tell of a focus that is lost.
  document.body.dispatchEvent(new FocusEvent("focusout", { bubbles: true }));
  await vi.waitFor(async () => expect(document.activeElement).toBe(await button("Stop")));
  begin();
  await screen.findByText("0:03 / 10:00");
  expect(document.activeElement).toBe(await button("Stop"));
});

it("leads to where a refused microphone is allowed again", async () => {
  vi.spyOn(microphone, "start").mockRejectedValueOnce(new RefusedDeviceError("microphone"));
  const opened = vi.fn();
  const stop = onDesktopSettings(opened);
  await renderSignedIn(<Bar />, await makeEngine());
  fireEvent.click(await button("Desktop settings"));
  expect(opened).toHaveBeenCalledWith("permissions");
  stop();
});
