import { fireEvent, render, screen } from "@testing-library/react";
import { useState } from "react";
import { expect, test } from "vitest";
import { WordsField, WordsFieldNote } from "./words-field";

const SLOW = "﷽ ".repeat(6000);
const LINES = `a${"\n".repeat(10_000)}b`;

let written = "";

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
    const { unmount } = render(<Field />);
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
    unmount();
  },
);

test("a long text that is laid out at once stays a text that one can change", () => {
  render(<Field />);
  const field = screen.getByRole<HTMLTextAreaElement>("textbox");
  // The browser inserts it.
  expect(fireEvent.paste(field, { clipboardData: { getData: () => "words ".repeat(9000) } })).toBe(true);
  expect([written, field.readOnly]).toEqual(["Lemons: ", false]);
});
