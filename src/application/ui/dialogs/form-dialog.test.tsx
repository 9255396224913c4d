import { screen, waitFor } from "@testing-library/react";
import { userEvent } from "@testing-library/user-event";
import { type ReactNode, useState } from "react";
import { expect, test } from "vitest";
import { renderSignedIn } from "../../../testing/signed-in";
import { navigateTo } from "../../navigation/routes";
import { ReadableError } from "../../readable-error";
import { useAction } from "../data/action";
import { ChoiceCards } from "../forms/choice-cards";
import { TextField } from "../forms/forms";
import { SearchField } from "../forms/search-field";
import { Switch } from "../forms/switch";
import { ModalDialog } from "./dialog";
import { FormDialog } from "./form-dialog";

const press = (name: string) => userEvent.click(screen.getByRole("button", { name }));
const isAsked = () => screen.queryByRole("dialog", { name: "Discard your changes?" }) !== null;

function Letter() {
  const [isOpen, setOpen] = useState(true);
  const [text, setText] = useState("");
  const action = useAction();
  const send = async () => {
    await Promise.resolve();
    setOpen(false);
    navigateTo({ section: "friends" });
  };
  if (!isOpen) return null;
  return (
    <FormDialog
      title="Letter"
      submit={{ label: "Send", busyLabel: "Sending…" }}
      action={action}
      onSubmit={() => void action.run(send)}
      onClose={() => setOpen(false)}
    >
      <TextField label="Text" value={text} onValue={setText} data-autofocus />
    </FormDialog>
  );
}

test("what was written isn't lost by a key, and goes where it is sent without a question", async () => {
  await renderSignedIn(<Letter />);
  await userEvent.keyboard("Dear Ada{Escape}");
  await press("Keep editing");
  await press("Cancel");
  await press("Keep editing");
  navigateTo({ section: "home" });
  await waitFor(() => expect(isAsked()).toBe(true));
  await press("Keep editing");
  expect(screen.getByRole<HTMLInputElement>("textbox").value).toBe("Dear Ada");
  await press("Send");
  await waitFor(() => expect(location.pathname).toBe("/friends"));
  expect(screen.queryByRole("dialog")).toBeNull();
});

interface AtWorkProps {
  step: (left: AbortSignal) => Promise<unknown>;
  onLeaving?: "goesOn" | "stops";
}

function AtWork(props: AtWorkProps) {
  const [isOpen, setOpen] = useState(true);
  return isOpen ? <WorkingDialog {...props} onClose={() => setOpen(false)} /> : <p>Elsewhere</p>;
}

function WorkingDialog({ step, onLeaving, onClose }: AtWorkProps & { onClose: () => void }) {
  const [text, setText] = useState("");
  const action = useAction();
  return (
    <FormDialog
      title="Letter"
      submit={{ label: "Send", busyLabel: "Sending…" }}
      action={action}
      onSubmit={() => void action.run(step, onLeaving)}
      onClose={onClose}
    >
      <TextField label="Text" value={text} onValue={setText} data-autofocus />
    </FormDialog>
  );
}

test.each([
  { onLeaving: "stops", question: "Stop this?", leave: "Stop", told: [] },
  { onLeaving: "goesOn", question: "This is still being done", leave: "Close anyway", told: ["Too late"] },
] as const)(
  "whoever leaves what is being sent is asked about that, and hears how it went: $onLeaving",
  async ({ onLeaving, question, leave, told }) => {
    const steps: { left: AbortSignal; fail: (error: Error) => void }[] = [];
    const step = (left: AbortSignal) => new Promise((_, fail) => steps.push({ left, fail }));
    const engine = await renderSignedIn(<AtWork step={step} onLeaving={onLeaving} />);
    const notices = () => engine.state.get().notices.map(({ text }) => text);
    await userEvent.keyboard("Dear Ada{Enter}{Escape}");
    screen.getByRole("dialog", { name: question });
    // How it went stands in the dialog, and the question was about something else.
    steps[0]?.fail(new ReadableError("Too early"));
    await screen.findByText("Too early");
    expect(screen.queryByRole("dialog", { name: question })).toBeNull();
    await userEvent.keyboard("{Escape}");
    expect(isAsked()).toBe(true);
    await press("Keep editing");

    await press("Send");
    await press("Cancel");
    expect(steps[1]?.left.aborted).toBe(false);
    await press(leave);
    screen.getByText("Elsewhere");
    expect(steps[1]?.left.aborted).toBe(true);
    steps[1]?.fail(new ReadableError("Too late"));
    await waitFor(() => expect(notices()).toEqual(told));
  },
);

test("whoever has written nothing hears that it goes on", async () => {
  const engine = await renderSignedIn(<AtWork step={() => new Promise(() => {})} />);
  const notices = () => engine.state.get().notices.map(({ text }) => text);
  await userEvent.keyboard("{Enter}{Escape}");
  screen.getByText("Elsewhere");
  await waitFor(() => expect(notices()).toEqual([expect.stringContaining("still being done")]), {
    timeout: 3000,
  });
});

const COLOURS = [
  { id: "red", label: "Red" },
  { id: "blue", label: "Blue" },
];

/** Some fields inside of a form, and the same ones outside, where they hold at once. */
function Fields({ around }: { around: (fields: ReactNode) => ReactNode }) {
  const [text, setText] = useState("");
  const [search, setSearch] = useState("");
  const [colour, setColour] = useState("red");
  const [isOn, setOn] = useState(false);
  const fields = (
    <>
      <TextField label="Text" value={text} onValue={setText} />
      <SearchField label="Find" value={search} onValue={setSearch} />
      <ChoiceCards label="Colour" choices={COLOURS} chosen={colour} onChoose={setColour} />
      <Switch aria-label="Loud" on={isOn} onChange={setOn} />
      <button type="button" onClick={() => setText("")}>
        Send
      </button>
    </>
  );
  return (
    <ModalDialog title="Fields" onClose={() => {}}>
      {around(fields)}
    </ModalDialog>
  );
}

const inForm = (fields: ReactNode) => <form>{fields}</form>;
const alone = (fields: ReactNode) => fields;
const type = (words: string) => userEvent.type(screen.getByRole("textbox"), words);
const choose = (name: string) => userEvent.click(screen.getByRole("radio", { name }));
const flip = () => userEvent.click(screen.getByRole("switch"));

test.each<[string, (fields: ReactNode) => ReactNode, () => Promise<unknown>, boolean]>([
  ["words", alone, () => type("a"), true],
  ["words that were taken out again", alone, () => type("a{Backspace}"), false],
  ["words that were sent", alone, () => type("a").then(() => press("Send")), false],
  ["a search", inForm, () => userEvent.type(screen.getByRole("searchbox"), "a"), false],
  ["a choice", inForm, () => choose("Blue"), true],
  ["a choice that was put back", inForm, () => choose("Blue").then(() => choose("Red")), false],
  ["a choice that holds at once", alone, () => choose("Blue"), false],
  ["a switch", inForm, flip, true],
  ["a switch that was put back", inForm, () => flip().then(flip), false],
])("a dialog knows whether %s would be lost with it", async (_, around, change, isLost) => {
  await renderSignedIn(<Fields around={around} />);
  await change();
  await userEvent.keyboard("{Escape}");
  expect(isAsked()).toBe(isLost);
});
