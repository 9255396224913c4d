import { cleanup, render, screen } from "@testing-library/react";
import userEvent from "@testing-library/user-event";
import { useState } from "react";
import { afterEach, expect, test } from "vitest";
import { Tabs } from "./tabs";

afterEach(() => {
  cleanup();
  document.documentElement.dir = "";
});

const TABS = ["Online", "All", "Pending"].map((label) => ({ id: label, label }));

function People({ first = "Online" }) {
  const [chosen, setChosen] = useState(first);
  return <Tabs label="People" tabs={TABS} chosen={chosen} onChoose={setChosen} />;
}

test.each([
  ["ltr", "{ArrowRight}", "All"],
  ["ltr", "{ArrowLeft}", "Pending"],
  ["ltr", "{End}{ArrowRight}", "Online"],
  ["rtl", "{ArrowLeft}", "All"],
  ["rtl", "{End}{Home}", "Online"],
])("in a %s language, %s leads to %s", async (direction, keys, expected) => {
  document.documentElement.dir = direction;
  render(<People />);
  await userEvent.tab();
  await userEvent.keyboard(keys);
  const chosen = screen.getByRole("tab", { selected: true });
  expect([chosen.textContent, document.activeElement]).toEqual([expected, chosen]);
  await userEvent.tab();
  expect(document.activeElement).toBe(document.body);
});

test("the row can be reached while none of its tabs is chosen", async () => {
  render(<People first="Add friend" />);
  await userEvent.tab();
  expect(document.activeElement?.textContent).toBe("Online");
  await userEvent.keyboard("{ArrowRight}");
  expect(screen.getByRole("tab", { selected: true }).textContent).toBe("All");
});
