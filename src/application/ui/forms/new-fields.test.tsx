import { cleanup, render, screen } from "@testing-library/react";
import { userEvent } from "@testing-library/user-event";
import { useState } from "react";
import { afterEach, expect, test, vi } from "vitest";
import { AddButton } from "./add-button";
import { RemoveButton } from "./remove-button";

afterEach(cleanup);

function Answers({ onSave }: { onSave?: () => void }) {
  const [rows, setRows] = useState(["one"]);
  return (
    <form
      onSubmit={(event) => {
        event.preventDefault();
        onSave?.();
      }}
    >
      {rows.map((row) => (
        <p key={row}>
          {rows.length > 1 && <RemoveButton label={`Remove ${row}`} onClick={() => setRows([])} />}
          <input className="input emoji" aria-label={`Emoji ${row}`} />
          <input className="input" aria-label={`Answer ${row}`} />
        </p>
      ))}
      <AddButton label="Add" onClick={() => setRows([...rows, "two"])} />
      <button type="submit">Save</button>
    </form>
  );
}

test("whoever adds a row writes its words: not the emoji before them, nor on a button that came with it", async () => {
  render(<Answers />);
  await userEvent.click(screen.getByRole("button", { name: "Add" }));
  expect(document.activeElement).toBe(screen.getByLabelText("Answer two"));
});

test("an Enter too many saves nothing, until something stands in the new row", async () => {
  const save = vi.fn();
  render(<Answers onSave={save} />);
  screen.getByRole("button", { name: "Add" }).focus();
  await userEvent.keyboard("{Enter}{Enter}{Enter}");
  expect(screen.getAllByRole("textbox")).toHaveLength(4);
  expect(save).not.toHaveBeenCalled();
  await userEvent.keyboard("Yes{Enter}");
  expect(save).toHaveBeenCalledOnce();
});
