import { render, screen } from "@testing-library/react";
import { userEvent } from "@testing-library/user-event";
import { useState } from "react";
import { expect, test } from "vitest";
import { AddButton } from "./add-button";
import { RemoveButton } from "./remove-button";

function Answers() {
  const [rows, setRows] = useState(["one"]);
  return (
    <form>
      {rows.map((row) => (
        <p key={row}>
          {rows.length > 1 && <RemoveButton label={`Remove ${row}`} onClick={() => setRows([])} />}
          <input className="input emoji" aria-label={`Emoji ${row}`} />
          <input className="input" aria-label={`Answer ${row}`} />
        </p>
      ))}
      <AddButton label="Add" onClick={() => setRows([...rows, "two"])} />
    </form>
  );
}

test("whoever adds a row writes its words: not the emoji before them, nor on a button that came with it", async () => {
  render(<Answers />);
  await userEvent.click(screen.getByRole("button", { name: "Add" }));
  expect(document.activeElement).toBe(screen.getByLabelText("Answer two"));
});
