import { fireEvent, render, screen } from "@testing-library/react";
import { expect, it, vi } from "vitest";
import PollBuilderDialog from "./poll-builder-dialog";

it("builds a poll only of answers that differ", () => {
  const onSend = vi.fn();
  render(<PollBuilderDialog onSend={onSend} onClose={() => {}} />);
  const fill = (name: string, value: string) =>
    fireEvent.change(screen.getByRole("textbox", { name }), { target: { value } });
  const send = screen.getByRole<HTMLButtonElement>("button", { name: "Send poll" });
  fill("Question", "Tea?");
  fill("Option 1", "Yes");
  fill("Option 2", " yes ");
  screen.getByText("Each answer must be different.");
  expect(send.disabled).toBe(true);
  fill("Option 2", "No");
  fireEvent.change(screen.getByRole("combobox", { name: "Close voting" }), { target: { value: "60" } });
  const before = Date.now();
  fireEvent.submit(send.form ?? send);
  const [poll] = onSend.mock.lastCall ?? [];
  expect(poll).toMatchObject({ question: "Tea?", multi: false, options: [{ text: "Yes" }, { text: "No" }] });
  expect(poll.endsAt).toBeGreaterThanOrEqual(before + 3_600_000);
});
