import { expect, test } from "vitest";
import type { TransferFile, TransferJob } from "../../../media/transfers/transfer-job";
import { overallPercent, transferStatus } from "./transfer-texts";

const MIB = 1_048_576;
const file = (more: Partial<TransferFile> = {}): TransferFile => ({
  name: "film.mp4",
  type: "video/mp4",
  size: 4 * MIB,
  lastModified: 0,
  phase: "waiting",
  done: 0,
  total: 4 * MIB,
  needsFile: false,
  originalUploaded: false,
  speedBps: null,
  remainingSeconds: null,
  ...more,
});
const job = (files: TransferFile[], more: Partial<TransferJob> = {}): TransferJob => {
  return {
    id: "j",
    conversationId: "c1",
    caption: "",
    createdAt: 1,
    status: "running",
    error: null,
    files,
    ...more,
  };
};

test.each([
  [job([file({ phase: "done" }), file({ phase: "encrypting", done: MIB })]), "Encrypting… 25%"],
  [
    job([file({ phase: "uploading", done: 3 * MIB, speedBps: 512_000, remainingSeconds: 2 })]),
    "Uploading… 75% · 3.0 MB of 4.0 MB · 500 KB/s · about 2s left",
  ],
  [job([file()], { status: "interrupted" }), "Interrupted: continue where it stopped"],
  [job([file()], { status: "failed", error: "No room." }), "No room."],
])("says how far a message is", (shown, text) => {
  expect(transferStatus(shown)).toBe(text);
});

test("counts what has reached the service, and no encrypting", () => {
  const files = [
    file({ phase: "previewing", originalUploaded: true }),
    file({ phase: "uploading", done: 2 * MIB }),
    file({ phase: "encrypting", done: 4 * MIB }),
  ];
  expect(overallPercent(files)).toBe(50);
});
