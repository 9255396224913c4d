import { screen, waitFor } from "@testing-library/react";
import { userEvent } from "@testing-library/user-event";
import { type ComponentType, useState } from "react";
import { beforeEach, expect, test, vi } from "vitest";
import { renderSignedIn } from "../../../testing/signed-in";
import { ModalDialog } from "../dialogs/dialog";
import { lazyDialog } from "../dialogs/lazy-dialog";
import { holdTyping } from "./coming";

beforeEach(() => {
  // What browsers do for the commands that are given.
  document.execCommand = (command, _showUi, text = "") => {
    const { activeElement } = document;
    if (!(activeElement instanceof HTMLInputElement)) return false;
    activeElement.value =
      command === "delete" ? activeElement.value.slice(0, -1) : activeElement.value + text;
    return true;
  };
});

const enter = vi.fn();

function Finder({ onClose }: { onClose: () => void }) {
  return (
    <ModalDialog title="Search" onClose={onClose}>
      <input aria-label="Words" data-autofocus onKeyDown={({ key }) => key === "Enter" && enter()} />
    </ModalDialog>
  );
}

function Page({ Dialog }: { Dialog: ComponentType<{ onClose: () => void }> }) {
  const [isOpen, setOpen] = useState(false);
  return (
    <>
      <textarea aria-label="Message" onKeyDown={({ key }) => key === "F2" && setOpen(true)} />
      {isOpen && <Dialog onClose={() => {}} />}
    </>
  );
}

test("what is typed until a dialog is there and beyond stands in its field, in order, and not in the message box", async () => {
  let load = (_: { default: typeof Finder }) => {};
  const Dialog = lazyDialog(() => new Promise<{ default: typeof Finder }>((resolve) => (load = resolve)));
  await renderSignedIn(<Page Dialog={Dialog} />);
  const message = screen.getByRole<HTMLTextAreaElement>("textbox", { name: "Message" });
  message.focus();
  await userEvent.keyboard("{F2}gals{Backspace}");
  load({ default: Finder });
  await screen.findByRole("dialog");
  await userEvent.keyboard("axy{Enter}", { delay: null });
  await waitFor(() => expect(enter).toHaveBeenCalledOnce());
  expect(screen.getByRole<HTMLInputElement>("textbox", { name: "Words" }).value).toBe("galaxy");
  expect(message.value).toBe("");
});

test("whoever looks at another window meanwhile finds their words where they were meant", async () => {
  const hasFocus = vi.spyOn(document, "hasFocus").mockReturnValue(false);
  const field = document.body.appendChild(document.createElement("input"));
  const arrive = holdTyping((focused) => focused === field);
  await userEvent.keyboard("I do");
  vi.useFakeTimers();
  arrive();
  await vi.advanceTimersByTimeAsync(60_000);
  hasFocus.mockRestore();
  field.focus();
  await vi.advanceTimersByTimeAsync(0);
  vi.useRealTimers();
  expect(field.value).toBe("I do");
  field.remove();
});
