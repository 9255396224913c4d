import { cleanup, render, screen, waitFor } from "@testing-library/react";
import userEvent from "@testing-library/user-event";
import { afterEach, expect, it, vi } from "vitest";
import { TextField } from "../forms/forms";
import "../keys/keys";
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
  await userEvent.type(field(), "S{Enter}");
  screen.getByText(/At most four letters\.$/);
  expect(save).not.toHaveBeenCalled();
  await userEvent.type(field(), "{Backspace}{Backspace}{Enter}");
  await screen.findByRole("button", { name: "Saved" });
  expect(save.mock.calls).toEqual([["SIL"]]);
});

it("leaves the keyboard where it was when a pressed button has done its work", async () => {
  const save = vi.fn(async (text: string) => ({ rev: 3, text }));
  const { rerender } = render(<TagForm stored={{ rev: 1, text: "SILL" }} save={save} />);
  await userEvent.type(field(), "{Backspace}");
  rerender(<TagForm stored={{ rev: 2, text: "LEAF" }} save={save} />);
  screen.getByText("Tag: now “LEAF”");
  await userEvent.click(screen.getByRole("button", { name: "Use what is saved" }));
  expect(field().value).toBe("LEAF");
  await userEvent.type(field(), "{Backspace}");
  screen.getByRole("button", { name: "Save" }).focus();
  await userEvent.keyboard("{Enter}");
  const saved = await screen.findByRole("button", { name: "Saved" });
  await waitFor(() => expect(document.activeElement).not.toBe(saved));
  expect(document.activeElement?.contains(saved)).toBe(true);
  expect(document.activeElement).not.toBe(document.body);
});
