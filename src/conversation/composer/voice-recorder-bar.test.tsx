import { act, cleanup, fireEvent, render, screen } from "@testing-library/react";
import { expect, it, onTestFinished, vi } from "vitest";
import type { VoicePiece, VoiceRecording } from "./pieces";
import { VoiceRecorderBar } from "./voice-recorder-bar";

/** A microphone that hears what the test says. */
function microphone(recording: VoiceRecording | null) {
  const heard = { reachLimit: () => {}, cancelled: false };
  class VoiceRecorder {
    elapsedMs = 3000;
    constructor(onLimit: () => void) {
      heard.reachLimit = onLimit;
    }
    start = async () => {};
    stop = async () => recording;
    cancel = () => {
      heard.cancelled = true;
    };
  }
  const voice: VoicePiece = {
    VoiceRecorder,
    pickVoiceRecordingMime: () => "audio/webm",
    voiceMessageFileName: () => "voice.webm",
    formatVoiceClock: (ms) => `${ms / 1000} s`,
    longestRecording: 600_000,
    voicePlayer: { toggle: vi.fn(), release: vi.fn() },
    useVoicePlayer: () => ({ key: null, status: "idle" }),
  };
  return { voice, heard };
}

const SPOKEN = { blob: new Blob(["la"]), mime: "audio/webm", durationMs: 3000 };
const button = (name: string) => screen.findByRole("button", { name });

it("keeps a recording that couldn't be sent, and closes after one that was", async () => {
  const { voice, heard } = microphone(SPOKEN);
  const onSend = vi.fn().mockResolvedValueOnce(false).mockResolvedValueOnce(true);
  const onClose = vi.fn();
  render(<VoiceRecorderBar voice={voice} onSend={onSend} onClose={onClose} />);
  onTestFinished(cleanup);
  expect(await screen.findByText("3 s / 600 s")).toBeTruthy();
  act(heard.reachLimit);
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
  const { voice, heard } = microphone(null);
  render(<VoiceRecorderBar voice={voice} onSend={vi.fn()} onClose={() => {}} />);
  onTestFinished(cleanup);
  await screen.findByText("3 s / 600 s");
  // It watches the window once it is drawn.
  await act(async () => {});
  vi.spyOn(document, "visibilityState", "get").mockReturnValue("hidden");
  await act(async () => void document.dispatchEvent(new Event("visibilitychange")));
  expect((await screen.findByRole("alert")).textContent).toBe("Too short to send. Hold on a little longer.");
  expect(heard.cancelled).toBe(false);
  cleanup();
  expect(heard.cancelled).toBe(true);
});
