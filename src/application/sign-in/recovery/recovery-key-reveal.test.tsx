/*
 * Renders the reveal screen with a short key and checks what a person can do with it. The first
 * test follows the checkbox, which both enables the last button and lets the page go. The second
 * replaces the browser's object URLs and link clicks with recorders, so the saved file can be read
 * back, and runs on a fake clock to get past the waits.
 */
import { act, cleanup, render, screen } from "@testing-library/react";
import userEvent from "@testing-library/user-event";
import { afterEach, expect, test, vi } from "vitest";
import { RecoveryKeyReveal } from "./recovery-key-reveal";

afterEach(() => {
  cleanup();
  vi.useRealTimers();
  vi.restoreAllMocks();
});

const button = (name: string) => screen.findByRole<HTMLButtonElement>("button", { name });

test("the recovery key is kept before the page can be left in peace", async () => {
  // `dispatchEvent` returns false when a listener has called `preventDefault` on a cancelable
  // event, so false means that the browser would ask first.
  const mayLeave = () => window.dispatchEvent(new Event("beforeunload", { cancelable: true }));
  const onDone = vi.fn();
  render(<RecoveryKeyReveal code="ABCD-EF2" onDone={onDone} />);
  expect(document.activeElement?.textContent).toBe("Save your recovery key");
  const groups = [...screen.getByLabelText("Recovery key").children].map(({ textContent }) => textContent);
  expect(groups).toEqual(["ABCD", "EF2"]);
  expect([(await button("Open Vantro")).disabled, mayLeave()]).toEqual([true, false]);
  await userEvent.click(screen.getByRole("checkbox"));
  expect(mayLeave()).toBe(true);
  await userEvent.click(await button("Open Vantro"));
  expect(onDone).toHaveBeenCalledOnce();
});

test("the recovery key can be copied and saved as a file", async () => {
  // The fake clock also moves along with real time. Without that, the polling in `findByRole`
  // could wait forever.
  vi.useFakeTimers({ shouldAdvanceTime: true });
  const user = userEvent.setup({ advanceTimers: vi.advanceTimersByTime });
  const files: Blob[] = [];
  vi.spyOn(URL, "createObjectURL").mockImplementation((file) => {
    files.push(file as Blob);
    return "blob:key";
  });
  const release = vi.spyOn(URL, "revokeObjectURL").mockImplementation(() => {});
  const saved: string[] = [];
  // An ordinary function and not an arrow, since `this` has to be the link that was clicked.
  vi.spyOn(HTMLAnchorElement.prototype, "click").mockImplementation(function (this: HTMLAnchorElement) {
    saved.push(`${this.download} ${this.href}`);
  });
  render(<RecoveryKeyReveal code="ABCD-EF2" onDone={() => {}} />);
  await user.click(await button("Copy"));
  expect(await navigator.clipboard.readText()).toBe("ABCD-EF2");
  await button("Copied");
  // As long as `COPIED_FOR_MS`, after which the button has its first label back.
  act(() => vi.advanceTimersByTime(1500));
  await button("Copy");

  await user.click(await button("Save as a file"));
  expect(saved).toEqual(["vantro-recovery-key.txt blob:key"]);
  expect(await files[0]?.text()).toBe(
    "Vantro recovery key\n\nABCD-EF2\n\nKeep this somewhere safe. Anyone with it can read your messages.\n",
  );
  vi.advanceTimersByTime(30_000);
  expect(release).toHaveBeenCalledWith("blob:key");
});
