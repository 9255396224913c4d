import { cleanup, render, screen, waitFor } from "@testing-library/react";
import userEvent from "@testing-library/user-event";
import { useState } from "react";
import { expect, onTestFinished, test, vi } from "vitest";
import { useAction } from "../data/action";
import { useQuestion } from "../dialogs/question";
import { useWork } from "./held-focus";
import "./keys";

const button = (name: string) => screen.getByRole("button", { name });
const draw = (piece: React.ReactNode) => {
  vi.spyOn(Element.prototype, "getClientRects").mockReturnValue([{}] as unknown as DOMRectList);
  onTestFinished(cleanup);
  return render(piece);
};

const drawn = () => new Promise((done) => requestAnimationFrame(() => setTimeout(done)));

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
  const work = async (meanwhile?: () => unknown) => {
    save.focus();
    // Browsers take the focus from what is disabled. The one of the tests leaves it there.
    save.addEventListener("blur", () => rerender(<Form isBusy />), { once: true });
    save.blur();
    await meanwhile?.();
    rerender(<Form isBusy={false} />);
  };
  for (const howLong of [undefined, drawn]) {
    await work(howLong);
    expect(document.activeElement).toBe(document.body);
    await waitFor(() => expect(document.activeElement).toBe(save));
  }

  const link = screen.getByRole("link", { name: "Leave" });
  await work(() => link.focus());
  await drawn();
  expect(document.activeElement).toBe(link);
});

interface StepsProps {
  last: number;
  save: () => Promise<unknown>;
}

function Steps({ last, save }: StepsProps) {
  const { busy, run } = useAction();
  const [at, setAt] = useState(1);
  const move = (by: number) => () =>
    void run(async () => {
      await save();
      setAt(at + by);
    });
  return (
    <>
      <button type="button" disabled={busy || at === 0} onClick={move(-1)}>
        Back
      </button>
      <output>{at}</output>
      <button type="button" disabled={busy || at === last} onClick={move(1)}>
        On
      </button>
      <button type="button">Delete</button>
    </>
  );
}

/** Goes on all the time, and has nothing to do with it. */
function Download() {
  useWork(true);
  return null;
}

test("what its own press disables has the focus again once that is saved, or it goes on to the other way", async () => {
  let saved = () => {};
  const save = () => new Promise<void>((done) => (saved = done));
  draw(
    <>
      <Download />
      <Steps last={3} save={save} />
    </>,
  );
  button("On").focus();
  for (const [at, next] of [
    ["2", "On"],
    ["3", "Back"],
    ["2", "Back"],
    ["1", "Back"],
    ["0", "On"],
  ] as const) {
    const pressed = document.activeElement;
    await userEvent.keyboard("{Enter}");
    await drawn();
    // However long it takes.
    expect(document.activeElement).toBe(pressed);
    saved();
    await screen.findByText(at);
    await waitFor(() => expect(document.activeElement).toBe(button(next)));
  }
});

function Tags() {
  const [tags, setTags] = useState<readonly string[]>([]);
  const [typed, setTyped] = useState("");
  const add = () => {
    setTags([...tags, typed]);
    setTyped("");
  };
  return (
    <div>
      <input aria-label="Tag" value={typed} onChange={({ target }) => setTyped(target.value)} />
      <button type="button" disabled={!typed} onClick={add}>
        Add
      </button>
      <output>{tags.join()}</output>
    </div>
  );
}

test("from a button that needs words, the next ones go into its field again", async () => {
  draw(<Tags />);
  await userEvent.click(screen.getByRole("textbox"));
  for (const key of ["{Enter}", " "]) await userEvent.keyboard(`one{Tab}${key}`);
  await userEvent.keyboard("two{Tab}{Enter}");
  expect(screen.getByRole("status").textContent).toBe("one,one,two");
});

test("what others disable keeps its place, so that no key presses its neighbour", async () => {
  const { rerender } = draw(<Form isBusy={false} />);
  button("Save").focus();
  await userEvent.keyboard("{Shift}");
  await drawn();
  rerender(<Form isBusy />);
  lose(document.body);
  await drawn();
  await userEvent.keyboard("{Shift}");
  await drawn();
  expect(document.activeElement).toBe(button("Save"));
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
