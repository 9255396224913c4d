import { act, cleanup, render, screen } from "@testing-library/react";
import userEvent from "@testing-library/user-event";
import { afterEach, beforeEach, expect, it, vi } from "vitest";
import { leadOn } from "../../navigation/leaving";
import { navigatePath, useRoute } from "../../navigation/routes";
import { ModalDialog } from "./dialog";
import { UnsavedChanges } from "./unsaved-changes";

afterEach(cleanup);

function Page({ unsaved }: { unsaved: boolean }) {
  const { section, settingsPage } = useRoute();
  return (
    <>
      <p>{section === "settings" ? settingsPage : section}</p>
      {settingsPage === "security" && <UnsavedChanges active={unsaved} />}
      <UnsavedChanges active={unsaved && settingsPage === "security"} />
    </>
  );
}

const press = (name: string) => userEvent.click(screen.getByRole("button", { name }));
const go = (path: string) => act(() => navigatePath(path));
const isAsked = () => screen.queryByRole("dialog", { name: "Discard your changes?" }) !== null;

beforeEach(() => {
  window.history.replaceState(null, "", "/home");
  window.history.pushState(null, "", "/settings/security");
});

it("asks before another address takes the place of what isn't saved, once for the whole page", async () => {
  render(<Page unsaved />);
  go("/settings/shortcuts");
  expect(window.location.pathname).toBe("/settings/security");
  await press("Keep editing");
  expect([isAsked(), window.location.pathname]).toEqual([false, "/settings/security"]);
  go("/settings/shortcuts");
  await press("Discard");
  screen.getByText("shortcuts");
  expect(isAsked()).toBe(false);
  go("/home");
  expect([isAsked(), window.location.pathname]).toEqual([false, "/home"]);
});

it("asks no more once everything is saved", () => {
  const { rerender } = render(<Page unsaved />);
  go("/home");
  expect(isAsked()).toBe(true);
  rerender(<Page unsaved={false} />);
  expect(isAsked()).toBe(false);
  go("/home");
  screen.getByText("home");
});

it("takes the browser's step back only with a yes", async () => {
  render(<Page unsaved />);
  // What the browser does: the address is the other one when the page hears of it.
  act(() => {
    window.history.replaceState(null, "", "/home");
    window.dispatchEvent(new PopStateEvent("popstate"));
  });
  expect(window.location.pathname).toBe("/settings/security");
  screen.getByText("security");
  await press("Discard");
  screen.getByText("home");
  expect(window.location.pathname).toBe("/home");
});

it.each([true, false])(
  "keeps a dialog open with what isn't saved when the app goes elsewhere: %s",
  (unsaved) => {
    const close = vi.fn();
    render(
      <ModalDialog title="Draft" onClose={close}>
        <UnsavedChanges active={unsaved} />
      </ModalDialog>,
    );
    act(() => leadOn(() => navigatePath("/home")));
    expect(window.location.pathname).toBe("/home");
    expect(close).toHaveBeenCalledTimes(unsaved ? 0 : 1);
  },
);

it("has the person asked before the window closes", () => {
  const mayClose = () => window.dispatchEvent(new Event("beforeunload", { cancelable: true }));
  const { rerender } = render(<Page unsaved={false} />);
  expect(mayClose()).toBe(true);
  rerender(<Page unsaved />);
  expect(mayClose()).toBe(false);
});
