/*
 * Renders a form whose button is disabled while busy, and checks that the button regains the focus
 * afterwards, but not once the link has taken it.
 */
import { render, screen, waitFor } from "@testing-library/react";
import { expect, test } from "vitest";
import { returnFocusAfterWork } from "./busy-focus";

function Form({ isBusy }: { isBusy: boolean }) {
  return (
    <>
      <button type="button" disabled={isBusy}>
        Save
      </button>
      <a href="/dms">Leave</a>
    </>
  );
}

test("a control that was disabled while it saved has the focus again, unless somebody has gone on", async () => {
  returnFocusAfterWork();
  const { rerender } = render(<Form isBusy={false} />);
  const save = screen.getByRole("button", { name: "Save" });
  const work = (meanwhile?: () => void) => {
    save.focus();
    rerender(<Form isBusy />);
    save.blur(); // as browsers do it
    meanwhile?.();
    rerender(<Form isBusy={false} />);
  };

  work();
  await waitFor(() => expect(document.activeElement).toBe(save));

  const link = screen.getByRole("link", { name: "Leave" });
  work(() => link.focus());
  // Mutation observers report in a microtask, so this timeout lets them run first. Without it the
  // check would pass before anything could steal the focus.
  await new Promise((done) => setTimeout(done));
  expect(document.activeElement).toBe(link);
});
