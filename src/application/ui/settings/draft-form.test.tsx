/*
 * Tries the draft, its form and a text field together, as a user would: by typing and pressing
 * Enter. The problem is worked out from the draft on each drawing, so it comes and goes with the
 * text.
 */
import { cleanup, render, screen } from "@testing-library/react";
import userEvent from "@testing-library/user-event";
import { afterEach, expect, it, vi } from "vitest";
import { TextField } from "../forms/forms";
import { DraftForm } from "./draft-form";
import { useDraft } from "./use-draft";

afterEach(cleanup);

interface Tag {
  rev: number;
  text: string;
}

function TagForm({ stored, save }: { stored: Tag; save: (text: string) => Promise<Tag> }) {
  const draft = useDraft({
    stored,
    // The revision is left out, so the draft compares and saves the text alone.
    read: ({ text }: Tag) => ({ text }),
    load: async () => stored,
    save: ({ text }) => save(text),
  });
  const { text } = draft.value;
  return (
    <DraftForm
      draft={draft}
      names={{ text: "Tag" }}
      problem={text.length > 4 ? "At most four letters." : null}
    >
      <TextField label="Tag" value={text} onValue={(typed) => draft.change({ text: typed })} />
    </DraftForm>
  );
}

const field = () => screen.getByRole<HTMLInputElement>("textbox", { name: "Tag" });

it("saves with Enter, but nothing that has a problem", async () => {
  const save = vi.fn(async (text: string) => ({ rev: 2, text }));
  render(<TagForm stored={{ rev: 1, text: "SILL" }} save={save} />);
  // "SILL" becomes "SILLS", five letters, so Enter must not save.
  await userEvent.type(field(), "S{Enter}");
  screen.getByText(/At most four letters\.$/);
  expect(save).not.toHaveBeenCalled();
  // Two letters go, not one: "SILL" again would equal what is stored and leave nothing to save.
  await userEvent.type(field(), "{Backspace}{Backspace}{Enter}");
  await screen.findByRole("button", { name: "Saved" });
  expect(save.mock.calls).toEqual([["SIL"]]);
});
