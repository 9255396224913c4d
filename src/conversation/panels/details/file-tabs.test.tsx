/*
 * Puts a text file and a picture into the local store while the files tab is shown, and checks
 * that saving several offers both, each under its own heading, though the tab itself is for files
 * other than pictures.
 */
import { fireEvent, screen } from "@testing-library/react";
import { expect, it } from "vitest";
import type { AttachmentRef } from "../../../../contract/messages/attachment-ref";
import { makeMessage } from "../../../testing/local-message";
import { makeConversation } from "../../../testing/records";
import { renderSignedIn } from "../../../testing/signed-in";
import { FilesTab } from "./file-tabs";

const file = (id: string, mime: string): AttachmentRef => {
  return { id, name: id, mime, size: 1, key: "", nonce: "", sha256: "" };
};

it("offers everything that has been loaded for saving, not only what its own page lists", async () => {
  const { store } = await renderSignedIn(<FilesTab conversation={makeConversation("c1")} />);
  // Stored after the first render, so the button is awaited with findByRole instead of being
  // looked up at once.
  await store.putMessages([
    makeMessage("m1", 1, { attachments: [file("notes.txt", "text/plain")] }),
    makeMessage("m2", 2, { attachments: [file("sky.png", "image/png")] }),
  ]);
  fireEvent.click(await screen.findByRole("button", { name: "Save several…" }));
  const tabs = screen.getAllByRole("tab").map(({ textContent }) => textContent);
  expect(tabs).toEqual(["Photos and videos (1)", "Files (1)"]);
});
