import { cleanup, fireEvent, render, screen } from "@testing-library/react";
import { useState } from "react";
import { afterEach, expect, test } from "vitest";
import { WordsField, WordsFieldNote } from "./words-field";

const SLOW = "﷽ ".repeat(6000);
const LINES = `a${"\n".repeat(10_000)}b`;

let written = "";

afterEach(cleanup);

function Field() {
  const [text, setText] = useState("Lemons: ");
  written = text;
  return (
    <>
      <WordsField value={text} onValue={setText} aria-label="Words" />
      <WordsFieldNote value={text} onValue={setText} />
    </>
  );
}

test.each([
  ["pasted", SLOW],
  ["pasted", LINES],
  ["dropped", SLOW],
])(
  "what is %s and would be laid out for seconds is kept, shown by its beginning, and can be removed",
  (way, text) => {
    render(<Field />);
    const field = screen.getByRole<HTMLTextAreaElement>("textbox");
    field.setSelectionRange(8, 8);
    const given = { getData: () => text };
    if (way === "pasted") fireEvent.paste(field, { clipboardData: given });
    else fireEvent.drop(field, { dataTransfer: given });
    expect(written).toBe(`Lemons: ${text}`);
    expect([field.readOnly, field.value.startsWith("Lemons: "), field.value.length < 400]).toEqual([
      true,
      true,
      true,
    ]);
    fireEvent.click(screen.getByRole("button", { name: "Remove it" }));
    expect([field.readOnly, field.value]).toEqual([false, "Lemons: "]);
    fireEvent.click(screen.getByRole("button", { name: "Put it back" }));
    expect(written).toBe(`Lemons: ${text}`);
  },
);

test("a long text that is laid out at once stays a text that one can change", () => {
  render(<Field />);
  const field = screen.getByRole<HTMLTextAreaElement>("textbox");
  // The browser inserts it.
  expect(fireEvent.paste(field, { clipboardData: { getData: () => "words ".repeat(9000) } })).toBe(true);
  expect([written, field.readOnly]).toEqual(["Lemons: ", false]);
});

test.each([
  ["Latin with one letter in Hebrew", `${"some words ".repeat(1000)}א`],
  ["Arabic", "بعض الكلمات ".repeat(1000)],
  ["Hindi", "कुछ शब्द ".repeat(2000)],
])("nobody's field closes while they type: %s", (_, text) => {
  const { unmount } = render(<Field />);
  const field = screen.getByRole<HTMLTextAreaElement>("textbox");
  for (let end = 500; end < text.length + 500; end += 500) {
    fireEvent.change(field, { target: { value: text.slice(0, end) } });
    expect([field.readOnly, field.value]).toEqual([false, text.slice(0, end)]);
  }
  // Nor when a word is pasted, or when they come back to it.
  expect(fireEvent.paste(field, { clipboardData: { getData: () => "a word" } })).toBe(true);
  unmount();
  render(<WordsField value={text} onValue={() => {}} />);
  expect(screen.getByRole<HTMLTextAreaElement>("textbox").readOnly).toBe(false);
});
