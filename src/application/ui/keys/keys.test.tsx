import { render, screen } from "@testing-library/react";
import userEvent from "@testing-library/user-event";
import { expect, test } from "vitest";
import { ModalDialog } from "../dialogs/dialog";
import "./keys";

test("whoever presses a button of a dialog in the middle of a text types on there, and presses nothing by a space", async () => {
  let copies = 0;
  render(
    <ModalDialog title="Forward" onClose={() => {}}>
      <input aria-label="Note" />
      <button type="button" onClick={() => (copies += 1)}>
        Copy link
      </button>
    </ModalDialog>,
  );
  const note = screen.getByRole<HTMLInputElement>("textbox", { name: "Note" });
  await userEvent.type(note, "Look");
  await userEvent.click(screen.getByRole("button", { name: "Copy link" }));
  await userEvent.keyboard("s good");
  expect([note.value, copies]).toEqual(["Looks good", 1]);
});
