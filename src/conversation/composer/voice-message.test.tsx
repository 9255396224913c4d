import { act, fireEvent, screen } from "@testing-library/react";
import { expect, it, vi } from "vitest";
import { ApiError } from "../../application/api/api";
import { isPageHeld } from "../../application/navigation/page-hold";
import { TRANSFERS } from "../../media/transfers/transfer-manager";
import { renderSignedIn } from "../../testing/signed-in";
import { GROUP, openComposer, sent } from "./testing/composer-page";
import { useVoiceDraft } from "./voice-drafts";

vi.mock("../../media/transfers/upload-request", () => ({
  sendUploadRequest: async () => JSON.stringify({ id: "file", size: 21, expiresAt: null }),
}));

const RECORDING = { blob: new Blob(["hello"]), mime: "audio/webm", durationMs: 2000 };

/** In place of a microphone. */
function Speaker() {
  const { keep } = useVoiceDraft(GROUP.id);
  return (
    <button type="button" onClick={() => keep({ recording: RECORDING, isSending: false })}>
      Speak
    </button>
  );
}

async function speakOffline() {
  const engine = await openComposer(GROUP, {
    answers: { "POST /v1/attachments/uploads": new ApiError(0, "network", "Can't reach the server.") },
  });
  await renderSignedIn(<Speaker />, engine);
  fireEvent.click(screen.getByRole("button", { name: "Speak" }));
  fireEvent.click(screen.getByRole("button", { name: "Send voice message" }));
  await screen.findByText("Can't reach the server.");
  return engine;
}

it("sends what was said without a connection as soon as there is one", async () => {
  const engine = await speakOffline();
  expect(screen.queryByRole("button", { name: "Send voice message" })).toBeNull();
  // It is nowhere else.
  expect(isPageHeld()).toBe(true);
  engine.answers["POST /v1/attachments/uploads"] = new ApiError(501, "direct_upload_unavailable", "No");
  act(() => TRANSFERS.refreshed?.(engine));
  await vi.waitFor(() => expect(sent(engine)).toHaveLength(1));
  expect(sent(engine)[0]?.attachments).toMatchObject([{ voice: true, durationMs: 2000 }]);
  await vi.waitFor(() => expect(isPageHeld()).toBe(false));
});
