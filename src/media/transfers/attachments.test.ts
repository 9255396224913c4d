/*
 * Sends the same picture twice through uploadAttachments, with a mocked thumbnail maker and
 * scripted server answers. The first preview is stored and the second is refused for lack of room,
 * which must not fail the sending.
 */
import { expect, test, vi } from "vitest";
import { ApiError } from "../../application/api/api";
import { makeEngine } from "../../testing/engine";
import { uploadAttachments } from "./attachments";
import { makePreviewThumbnail } from "./preview-thumbnail";

vi.mock("./preview-thumbnail", () => ({ makePreviewThumbnail: vi.fn() }));

test("a picture that is sent at once has its preview, or none when there is no room for that", async () => {
  // Taken in order of the requests: each file is uploaded before its own preview, so the 507 meets
  // the second preview.
  const answers: (string | ApiError)[] = [
    "photo",
    "preview",
    "photo",
    new ApiError(507, "storage_full", "Full"),
  ];
  const answer = () => {
    const next = answers.shift();
    // An ApiError is handed back as the answer, not thrown here.
    return typeof next === "string" ? { id: next, size: 1, expiresAt: null } : next;
  };
  const engine = await makeEngine({ answers: { "POST /v1/attachments": answer } });
  const preview = new File(["small"], "a-preview.webp", { type: "image/webp" });
  vi.mocked(makePreviewThumbnail).mockResolvedValue({ file: preview, w: 800, h: 600 });
  const source = new Blob(["photo"], { type: "image/png" });
  const file = { name: "a.png", type: source.type, size: source.size, lastModified: 0, source };
  const [first, second] = await uploadAttachments(engine, "c", [file, file]);
  expect(first).toMatchObject({
    id: "photo",
    w: 800,
    h: 600,
    thumbnail: { id: "preview", mime: "image/webp" },
  });
  // The measured size survives although the preview's upload failed.
  expect(second).toMatchObject({ id: "photo", w: 800, h: 600 });
  expect(second?.thumbnail).toBeUndefined();
});
