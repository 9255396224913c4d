import { cleanup, render, screen, waitFor } from "@testing-library/react";
import userEvent from "@testing-library/user-event";
import { useState } from "react";
import { expect, onTestFinished, test, vi } from "vitest";
import { useQuestion } from "../dialogs/question";
import "./keys";

const button = (name: string) => screen.getByRole("button", { name });
const draw = (piece: React.ReactNode) => {
  vi.spyOn(Element.prototype, "getClientRects").mockReturnValue([{}] as unknown as DOMRectList);
  onTestFinished(cleanup);
  return render(piece);
};

/** Browsers tell of a focus that is lost. */
function lose(element: HTMLElement): void {
  element.dispatchEvent(new FocusEvent("focusout", { bubbles: true, relatedTarget: null }));
}

function Form({ isBusy }: { isBusy: boolean }) {
  return (
    <>
      <button type="button" disabled={isBusy}>
        Save
      </button>
      <a href="/dms">Leave</a>
    </>
  );
}

test("a control that was disabled while it saved has the focus again, unless somebody has gone on", async () => {
  const { rerender } = draw(<Form isBusy={false} />);
  const save = button("Save");
  const goOn = () => new Promise((done) => requestAnimationFrame(() => setTimeout(done)));
  const work = async (meanwhile?: () => unknown) => {
    save.focus();
    // Browsers take the focus from what is disabled. The one of the tests leaves it there.
    save.addEventListener("blur", () => rerender(<Form isBusy />), { once: true });
    save.blur();
    await meanwhile?.();
    rerender(<Form isBusy={false} />);
  };
  for (const howLong of [undefined, goOn]) {
    await work(howLong);
    expect(document.activeElement).toBe(document.body);
    await waitFor(() => expect(document.activeElement).toBe(save));
  }

  const link = screen.getByRole("link", { name: "Leave" });
  await work(() => link.focus());
  await goOn();
  expect(document.activeElement).toBe(link);
});

function Blocked() {
  const question = useQuestion();
  const [names, setNames] = useState(["Ada", "Ben", "Cleo"]);
  const unblock = (name: string) => setNames((all) => all.filter((other) => other !== name));
  const askFirst = (name: string) => question.ask({ title: "Sure?", confirm: "Yes" }, () => unblock(name));
  return (
    <main>
      <a href="/dms">Leave</a>
      <div>
        {names.map((name) => (
          <button key={name} type="button" onClick={() => (name === "Ada" ? askFirst(name) : unblock(name))}>
            {name}
          </button>
        ))}
      </div>
      <button type="button">Undo</button>
      {question.ui}
    </main>
  );
}

test("when what was pressed goes away, the focus goes on to what follows from it, or to its neighbour", async () => {
  draw(<Blocked />);
  const press = async (name: string) => {
    button(name).focus();
    await userEvent.keyboard("{Enter}");
    lose(document.body);
  };
  await press("Ben");
  await waitFor(() => expect(document.activeElement).toBe(button("Cleo")));
  await press("Cleo");
  await waitFor(() => expect(document.activeElement).toBe(button("Ada")));
  await press("Ada");
  await press("Yes");
  await waitFor(() => expect(document.activeElement).toBe(button("Undo")));
});

test("where nothing is left to press, the focus goes to the heading of the page", async () => {
  const { rerender } = draw(
    <div className="page-frame">
      <h1>Devices</h1>
      <button type="button">Remove</button>
    </div>,
  );
  button("Remove").focus();
  rerender(
    <div className="page-frame">
      <h1>Devices</h1>
    </div>,
  );
  lose(document.body);
  await waitFor(() => expect(document.activeElement).toBe(screen.getByRole("heading")));
});
