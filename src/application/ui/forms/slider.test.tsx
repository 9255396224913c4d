import { cleanup, fireEvent, render, screen } from "@testing-library/react";
import userEvent from "@testing-library/user-event";
import { useState } from "react";
import { afterEach, expect, test } from "vitest";
import { Slider } from "./slider";

afterEach(() => {
  cleanup();
  document.documentElement.dir = "";
});

/** A recording of four and a half seconds. */
function Position() {
  const [ms, setMs] = useState(0);
  return <Slider label="Position" value={ms} max={4500} keyStep={1000} onValue={setMs} />;
}

test.each([
  ["ltr", "{ArrowRight}{ArrowUp}{ArrowUp}{ArrowLeft}", "2000"],
  ["ltr", "{ArrowUp}{ArrowUp}{ArrowUp}{ArrowUp}{ArrowUp}", "4500"],
  ["ltr", "{ArrowUp}{ArrowDown}{ArrowDown}", "0"],
  ["rtl", "{ArrowLeft}{ArrowLeft}{ArrowRight}", "1000"],
])("%s: %s leads from the beginning to %s", async (dir, keys, value) => {
  document.documentElement.dir = dir;
  render(<Position />);
  const slider = screen.getByRole<HTMLInputElement>("slider");
  slider.focus();
  await userEvent.keyboard(keys);
  expect(slider.value).toBe(value);
});

test("a space scrolls nothing away under whoever moves it by keys", () => {
  render(<Position />);
  // As browsers tell that nobody else is to act on the key.
  expect(fireEvent.keyDown(screen.getByRole("slider"), { key: " " })).toBe(false);
});
