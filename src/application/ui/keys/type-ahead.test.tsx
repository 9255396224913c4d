import { cleanup, render, screen } from "@testing-library/react";
import { userEvent } from "@testing-library/user-event";
import { useRef } from "react";
import { afterEach, beforeEach, expect, test } from "vitest";
import { navigateTo, type Route, useRoute } from "../../navigation/routes";
import { UnsavedChanges } from "../dialogs/unsaved-changes";
import "./keys";
import { typeAhead, useMessageBox } from "./message-boxes";

afterEach(cleanup);
beforeEach(() => {
  // What browsers do for the commands that are given.
  document.execCommand = (_command, _showUi, text = "") => {
    const { activeElement } = document;
    if (activeElement instanceof HTMLTextAreaElement) activeElement.value += text;
    return true;
  };
  navigateTo({ section: "home", conversationId: "general" });
});

function MessageBox({ conversationId }: Pick<Route, "conversationId">) {
  const field = useRef<HTMLTextAreaElement>(null);
  useMessageBox(field, { conversationId, threadRoot: null });
  return <textarea ref={field} aria-label={`Message ${conversationId}`} />;
}

function Screen() {
  const { conversationId } = useRoute();
  return <MessageBox key={conversationId} conversationId={conversationId} />;
}

/** Sets out for a place that can't be opened before the returned function is called. */
function setOutFor(conversationId: string): () => Promise<void> {
  let open = () => {};
  const opened = new Promise<void>((resolve) => (open = resolve));
  const arrival = typeAhead(async (goTo) => {
    await opened;
    goTo({ section: "home", conversationId });
  });
  return () => {
    open();
    return arrival;
  };
}

const PLACE = { section: "home", conversationId: "kitchen" } as const;

/** Somebody sets out for the garden, thinks better of it, and goes to the kitchen. */
test.each<[string, () => () => Promise<void>]>([
  [
    "at once",
    () => {
      navigateTo(PLACE);
      return async () => {};
    },
  ],
  ["after a while", () => setOutFor(PLACE.conversationId)],
])("whoever has gone on to another place %s stays there, and so do their words", async (_, goOn) => {
  render(<Screen />);
  const openGarden = setOutFor("garden");
  await userEvent.keyboard("Only for the garden");
  const openKitchen = goOn();
  await userEvent.keyboard("Tea?");
  await openGarden();
  await openKitchen();
  const box = await screen.findByRole<HTMLTextAreaElement>("textbox", { name: "Message kitchen" });
  await expect.poll(() => box.value).toBe("Tea?");
});

test("a space alone is a press that came late, and no text", async () => {
  render(<Screen />);
  const openKitchen = setOutFor("kitchen");
  await userEvent.keyboard(" ");
  await openKitchen();
  const box = await screen.findByRole<HTMLTextAreaElement>("textbox", { name: "Message kitchen" });
  box.focus();
  await userEvent.keyboard("Tea");
  expect(box.value).toBe("Tea");
});

test.each([
  ["Discard", "kitchen", "Teapot"],
  ["Keep editing", "general", "pot"],
])(
  "at the question that comes before the way no words are taken, and %s decides on those around it",
  async (answer, place, words) => {
    render(
      <>
        <Screen />
        <UnsavedChanges active />
      </>,
    );
    const openKitchen = setOutFor("kitchen");
    await userEvent.keyboard("Tea");
    const arrival = openKitchen();
    const button = await screen.findByRole("button", { name: answer });
    await userEvent.keyboard("for two");
    expect(document.activeElement).toBe(screen.getByRole("button", { name: "Keep editing" }));
    await userEvent.click(button);
    await userEvent.keyboard("pot");
    await arrival;
    const box = await screen.findByRole<HTMLTextAreaElement>("textbox", { name: `Message ${place}` });
    box.focus();
    await expect.poll(() => box.value).toBe(words);
  },
);
