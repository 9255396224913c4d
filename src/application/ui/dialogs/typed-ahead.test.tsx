import { screen, waitFor } from "@testing-library/react";
import { userEvent } from "@testing-library/user-event";
import { beforeEach, expect, test, vi } from "vitest";
import { renderSignedIn } from "../../../testing/signed-in";
import { ModalDialog } from "./dialog";
import { lazyDialog } from "./lazy-dialog";

beforeEach(() => {
  // What browsers do for the one command that is given.
  document.execCommand = (_command, _showUi, text = "") => {
    if (document.activeElement instanceof HTMLInputElement) document.activeElement.value += text;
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

test("what is typed while a dialog loads stands in its field, and not in the message box", async () => {
  let load = (_: { default: typeof Finder }) => {};
  const Dialog = lazyDialog(() => new Promise<{ default: typeof Finder }>((resolve) => (load = resolve)));
  await renderSignedIn(
    <>
      <textarea aria-label="Message" />
      <Dialog onClose={() => {}} />
    </>,
  );
  const message = screen.getByRole<HTMLTextAreaElement>("textbox", { name: "Message" });
  message.focus();
  await userEvent.keyboard("glaze{Enter}");
  load({ default: Finder });
  await waitFor(() => expect(enter).toHaveBeenCalledOnce());
  expect(screen.getByRole<HTMLInputElement>("textbox", { name: "Words" }).value).toBe("glaze");
  expect(message.value).toBe("");
});
