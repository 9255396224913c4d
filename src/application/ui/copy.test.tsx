import { cleanup, fireEvent, render, screen } from "@testing-library/react";
import userEvent from "@testing-library/user-event";
import { afterEach, expect, test, vi } from "vitest";
import { OneTimeSecretBox } from "./copy";

afterEach(cleanup);

test("a secret counts as copied only when the clipboard has it", async () => {
  const user = userEvent.setup();
  const onDone = vi.fn();
  const box = (secret: string) => <OneTimeSecretBox title="Bot token" secret={secret} onDone={onDone} />;
  const { rerender } = render(box("s3cret"));
  const copy = () => screen.getByRole("button", { name: "Copy bot token" });
  const clipboard = vi.spyOn(navigator.clipboard, "writeText").mockRejectedValueOnce(new Error("denied"));
  await user.click(copy());
  expect(copy().textContent).toBe("Copy");
  await user.click(copy());
  expect(clipboard).toHaveBeenLastCalledWith("s3cret");
  expect(copy().textContent).toBe("Copied");
  rerender(box("another"));
  expect(copy().textContent).toBe("Copy");
  await user.click(screen.getByRole("button", { name: "I've saved it" }));
  expect(onDone).toHaveBeenCalledOnce();
});

test("whoever leaves is asked until they have the secret, also by marking and copying it", async () => {
  const mayClose = () => window.dispatchEvent(new Event("beforeunload", { cancelable: true }));
  render(<OneTimeSecretBox title="Bot token" secret="s3cret" onDone={() => {}} />);
  const secret = screen.getByText("s3cret");
  fireEvent.copy(secret);
  expect(mayClose()).toBe(false);
  document.getSelection()?.selectAllChildren(secret);
  fireEvent.copy(secret);
  expect(mayClose()).toBe(true);
});
