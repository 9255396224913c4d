import { cleanup, render, screen } from "@testing-library/react";
import { afterEach, expect, test } from "vitest";
import "./focus";

afterEach(cleanup);

const draw = (isBusy: boolean) => (
  <>
    <button type="button" disabled={isBusy}>
      Save
    </button>
    <a href="/dms">Leave</a>
  </>
);

test("what was disabled while it saved has the focus again, unless somebody has gone on", async () => {
  const { rerender } = render(draw(false));
  const save = screen.getByRole("button", { name: "Save" });
  const leave = screen.getByRole("link", { name: "Leave" });
  for (const [meanwhile, after] of [
    [() => {}, save],
    [() => leave.focus(), leave],
  ] as const) {
    save.focus();
    rerender(draw(true));
    // Browsers take the focus from what is disabled with the next frame. The one of the tests leaves it there.
    save.blur();
    meanwhile();
    rerender(draw(false));
    await new Promise((done) => setTimeout(done));
    expect(document.activeElement).toBe(after);
  }
});
