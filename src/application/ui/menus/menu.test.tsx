import { cleanup, fireEvent, render, screen, waitFor } from "@testing-library/react";
import userEvent from "@testing-library/user-event";
import { useEffect, useState } from "react";
import { afterEach, expect, test, vi } from "vitest";
import { ModalDialog } from "../dialogs/dialog";
import { TextField } from "../forms/forms";
import {
  AnchoredMenu,
  contextMenuHandlers,
  type MenuEntry,
  type MenuGroup,
  PopupMenu,
  useMenuAnchor,
} from "./menu";

afterEach(() => {
  cleanup();
  vi.restoreAllMocks();
});

const ENTRIES: MenuEntry[] = [
  { label: "Rename" },
  { label: "More", submenu: [{ label: "Copy" }] },
  { label: "Leave" },
];

function Page() {
  const menu = useMenuAnchor();
  const [isDialogOpen, setDialogOpen] = useState(false);
  useEffect(() => {
    const openSettings = ({ key }: KeyboardEvent) => key === "F2" && setDialogOpen(true);
    window.addEventListener("keydown", openSettings);
    return () => window.removeEventListener("keydown", openSettings);
  }, []);
  return (
    <>
      <button type="button" onClick={(event) => menu.open(event.currentTarget)}>
        Menu
      </button>
      {menu.anchor && (
        <PopupMenu
          anchor={menu.anchor}
          entries={ENTRIES}
          label="Sample"
          onClose={menu.close}
          onDone={menu.close}
        />
      )}
      {isDialogOpen && (
        <ModalDialog title="Settings" onClose={() => setDialogOpen(false)}>
          <TextField label="Name" value="" onValue={() => {}} first />
        </ModalDialog>
      )}
    </>
  );
}

const NOWHERE = { point: null, close: () => {} };

const item = (name: string) => screen.getByRole("menuitem", { name });

test("a dialog that a shortcut opens takes the place of the menu, and closes to the menu's button", async () => {
  render(<Page />);
  await userEvent.click(screen.getByRole("button", { name: "Menu" }));
  expect(document.activeElement).toBe(item("Rename"));
  await userEvent.keyboard("{F2}");
  screen.getByRole("dialog", { name: "Settings" });
  expect(screen.queryByRole("menu")).toBeNull();
  expect(document.activeElement).toBe(screen.getByRole("textbox", { name: "Name" }));
  fireEvent.keyDown(document.activeElement ?? document, { key: "Escape", isComposing: true });
  screen.getByRole("dialog", { name: "Settings" });
  await userEvent.keyboard("{Escape}");
  expect(screen.queryByRole("dialog")).toBeNull();
  expect(document.activeElement).toBe(screen.getByRole("button", { name: "Menu" }));
});

test("Home, End and the first letters of a name lead through a menu", async () => {
  render(<Page />);
  await userEvent.click(screen.getByRole("button", { name: "Menu" }));
  for (const [keys, name] of [
    ["{End}", "Leave"],
    ["{Home}", "Rename"],
    ["mo", "More"],
  ] as const) {
    await userEvent.keyboard(keys);
    expect(document.activeElement).toBe(item(name));
  }
});

test("a submenu that the pointer closes gives the focus back to its item", async () => {
  render(<Page />);
  await userEvent.click(screen.getByRole("button", { name: "Menu" }));
  await userEvent.click(item("More"));
  expect(document.activeElement).toBe(item("Copy"));
  await userEvent.hover(item("Leave"));
  await waitFor(() => expect(screen.getAllByRole("menu")).toHaveLength(1));
  expect(document.activeElement).toBe(item("More"));
});

test("a menu without anything to choose still closes by keys", async () => {
  const onClose = vi.fn();
  const entries = [{ label: "Rename", disabled: true }];
  render(
    <PopupMenu anchor={document.body} entries={entries} label="Empty" onClose={onClose} onDone={onClose} />,
  );
  await userEvent.keyboard("{Escape}");
  expect(onClose).toHaveBeenCalledOnce();
});

test.each<[groups: MenuGroup, shown: string[]]>([
  [["separator", [false, "separator"], { label: "Edit" }, ["separator"]], ["menuitem"]],
  [
    [{ label: "Edit" }, ["separator", null], "separator", [[{ label: "Leave" }]]],
    ["menuitem", "separator", "menuitem"],
  ],
])("a line stands only between entries that are offered", (entries, shown) => {
  render(<AnchoredMenu menu={{ ...NOWHERE, anchor: document.body }} label="Groups" entries={entries} />);
  const drawn = [...screen.getByRole("menu").querySelectorAll(".menu-item, hr")];
  expect(drawn.map((entry) => entry.getAttribute("role") ?? "separator")).toEqual(shown);
});

test("a menu that has nothing to offer is over at once", () => {
  const close = vi.fn();
  const menu = { ...NOWHERE, anchor: document.body, close };
  render(<AnchoredMenu menu={menu} label="Nothing" entries={[[], "separator", false]} />);
  expect(close).toHaveBeenCalledOnce();
  expect(screen.queryByRole("menu")).toBeNull();
});

test("on a phone, the way back from a submenu leads to the item that opened it", async () => {
  vi.spyOn(window, "matchMedia").mockReturnValue({ matches: true } as MediaQueryList);
  render(<Page />);
  await userEvent.click(screen.getByRole("button", { name: "Menu" }));
  await userEvent.click(item("More"));
  await userEvent.click(screen.getByRole("button", { name: "Back to previous menu" }));
  expect(document.activeElement).toBe(item("More"));
});

test("a context menu opens for the innermost row, and for a finger only when it rests there", () => {
  vi.useFakeTimers();
  const opened = vi.fn();
  render(
    <div {...contextMenuHandlers((row) => opened(row.title))} title="list">
      <p {...contextMenuHandlers((row, place) => opened(row.title, place?.clientX))} title="row">
        Words
      </p>
    </div>,
  );
  const words = screen.getByText("Words");
  const hold = (then?: () => void) => {
    fireEvent.pointerDown(words, { pointerType: "touch", clientX: 40 });
    then?.();
    vi.advanceTimersByTime(600);
  };
  hold(() => fireEvent.pointerMove(words, { clientX: 45, clientY: 60 }));
  hold(() => fireEvent.pointerUp(words));
  expect(opened).not.toHaveBeenCalled();
  // The finger's leaving is a press beside the menu only where none has opened.
  expect(fireEvent.touchEnd(words)).toBe(true);
  hold(() => fireEvent.pointerMove(words, { clientX: 44 }));
  expect(fireEvent.touchEnd(words)).toBe(false);
  fireEvent.contextMenu(words, { clientX: 7 });
  expect(opened.mock.calls).toEqual([
    ["row", 40],
    ["row", 7],
  ]);
  vi.useRealTimers();
});
