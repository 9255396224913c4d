import { cleanup, render, screen } from "@testing-library/react";
import userEvent from "@testing-library/user-event";
import { useState } from "react";
import { afterEach, expect, test } from "vitest";
import { Panel } from "./panel";

afterEach(cleanup);

function Screen() {
  const [open, setOpen] = useState("");
  const close = () => setOpen("");
  return (
    <>
      <button type="button" onClick={() => setOpen("Details")}>
        Ada
      </button>
      {open === "Details" && (
        <Panel key="details" title="Details" onClose={close}>
          <button type="button" onClick={() => setOpen("Search")}>
            Search
          </button>
        </Panel>
      )}
      {open === "Search" && (
        // biome-ignore lint/a11y/noAutofocus: as the search does
        <Panel key="search" title="Search" head={<input autoFocus />} onClose={close}>
          {null}
        </Panel>
      )}
    </>
  );
}

test("a panel that opens from another one keeps the keys, and closing it leads back past both", async () => {
  render(<Screen />);
  await userEvent.click(screen.getByRole("button", { name: "Ada" }));
  await userEvent.click(screen.getByRole("button", { name: "Search" }));
  await userEvent.keyboard("lemons");
  expect(screen.getByRole("textbox")).toHaveProperty("value", "lemons");
  await userEvent.click(screen.getByRole("button", { name: "Close panel" }));
  expect(document.activeElement).toBe(screen.getByRole("button", { name: "Ada" }));
});
