/*
 * Checks how paged and searched lists deal with answers that come late or fail. Both tests render
 * a small component over the hooks and settle its requests by hand: each waits in a map under its
 * words until the test resolves or rejects it, and the rows are then read as text.
 */
import { act, screen } from "@testing-library/react";
import { userEvent } from "@testing-library/user-event";
import { useState } from "react";
import { expect, test } from "vitest";
import { renderSignedIn } from "../../../testing/signed-in";
import { ReadableError } from "../../readable-error";
import { type ListPage, usePagedData, useSearch } from "./list-data";
import { LoadedList } from "./loaded-list";

interface Held<Answer> {
  resolve: (answer: Answer) => void;
  reject: (error: Error) => void;
}

/** Answers that come when the test says so. */
function heldAnswers<Answer>() {
  const asked = new Map<string, Held<Answer>>();
  // Asking for the same words again replaces the entry, so a retry is settled through the newer
  // promise.
  const ask = (words: string) =>
    new Promise<Answer>((resolve, reject) => asked.set(words, { resolve, reject }));
  return { asked, ask };
}

const idOf = ({ id }: { id: string }) => id;
const items = (...ids: string[]) => ids.map((id) => ({ id }));
const rows = () => screen.queryAllByRole("listitem").map((row) => row.textContent);
const press = (name: string) => userEvent.click(screen.getByRole("button", { name }));
const ROWS = { keyOf: idOf, nameOf: idOf, row: idOf };

type Page = ListPage<{ id: string }, number>;

function Log({ ask }: { ask: (words: string) => Promise<Page> }) {
  const [kind, setKind] = useState("roles");
  // The kind is a dependency, so changing it begins the list anew. The words come out as "roles
  // null" for the first page and "roles 2" for the one at cursor 2.
  const from = usePagedData((cursor: number | null) => ask(`${kind} ${cursor}`), [ask, kind]);
  return (
    <>
      <button type="button" onClick={() => setKind("bans")}>
        Bans
      </button>
      <LoadedList from={from} label="Log" empty="Nothing." {...ROWS} />
    </>
  );
}

test("a late page is dropped when the list has begun anew, and only the page that failed is asked for again", async () => {
  const { asked, ask } = heldAnswers<Page>();
  await renderSignedIn(<Log ask={ask} />);
  await act(async () => asked.get("roles null")?.resolve({ items: items("a", "b"), next: 2 }));
  expect(rows()).toEqual(["a", "b"]);
  await press("Show more");
  await press("Bans");
  // While the new first page loads there is nothing more to ask for, even if old rows still stand
  // there.
  expect(screen.queryByRole("button", { name: "Show more" })).toBeNull();
  await act(async () => asked.get("bans null")?.resolve({ items: items("x"), next: 7 }));
  // This page follows the first page of the roles, which is no longer the current one, so c never
  // shows.
  await act(async () => asked.get("roles 2")?.resolve({ items: items("c"), next: null }));
  expect(rows()).toEqual(["x"]);

  await press("Show more");
  await act(async () => asked.get("bans 7")?.reject(new ReadableError("The server had a problem.")));
  expect(screen.getByRole("alert").textContent).toContain("The server had a problem.");
  await press("Try again");
  // The failure left x and the cursor 7 in place, so the retry asked for "bans 7" again, not for
  // the first page.
  await act(async () => asked.get("bans 7")?.resolve({ items: items("y"), next: null }));
  expect(rows()).toEqual(["x", "y"]);
  expect(screen.queryByRole("button", { name: "Show more" })).toBeNull();
});

type Find = (words: string) => Promise<readonly { id: string }[]>;

function People({ find }: { find: Find }) {
  const search = useSearch(find, [find]);
  return (
    <>
      <input
        aria-label="Find"
        value={search.typed}
        onChange={({ target }) => search.setTyped(target.value)}
      />
      <output>{String(search.isCurrent)}</output>
      <LoadedList from={search} label="People" empty="Nobody." {...ROWS} />
    </>
  );
}

test("what was found for other words stays until the answer comes, but not when it fails", async () => {
  const { asked, ask } = heldAnswers<readonly { id: string }[]>();
  await renderSignedIn(<People find={ask} />);
  const isCurrent = () => screen.getByRole("status").textContent;
  await act(async () => asked.get("")?.resolve(items("ada", "ben")));
  expect([isCurrent(), rows()]).toEqual(["true", ["ada", "ben"]]);
  await userEvent.type(screen.getByLabelText("Find"), "be");
  // The search waits for a pause in the typing, so "b" alone is not asked for.
  await expect.poll(() => [...asked.keys()]).toEqual(["", "be"]);
  expect([isCurrent(), rows()]).toEqual(["false", ["ada", "ben"]]);
  // The rows on show answered other words, so this failure takes them away.
  await act(async () => asked.get("be")?.reject(new Error("down")));
  expect(rows()).toEqual([]);
  // Throws when there is no alert, which makes it a check.
  screen.getByRole("alert");
});
