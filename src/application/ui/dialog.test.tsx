import { fireEvent, render, screen } from "@testing-library/react";
import { expect, test, vi } from "vitest";
import { ModalDialog } from "./dialog";

test("a dialog that a double click opens stays, and closes with a press beside it", () => {
  const onClose = vi.fn();
  render(
    <ModalDialog title="Plans" onClose={onClose}>
      Water the beans
    </ModalDialog>,
  );
  const beside = screen.getByRole("dialog").parentElement ?? document.body;
  fireEvent.mouseDown(beside, { detail: 2 });
  expect(onClose).not.toHaveBeenCalled();
  fireEvent.mouseDown(beside, { detail: 1 });
  expect(onClose).toHaveBeenCalledOnce();
});
