/*
 * Plays the game through its dialog and checks the rules for marks and commands on their own. The
 * play helper sets up a small service that keeps its rows between requests, renders the dialog and
 * hands back the list of guesses received. Tests act by keyboard or button and then compare that
 * list or the tiles with what they expect.
 */
import { screen, waitFor, within } from "@testing-library/react";
import { userEvent } from "@testing-library/user-event";
import { expect, test } from "vitest";
import { ApiError } from "../../application/api/api";
import { renderSignedIn } from "../../testing/signed-in";
import WordyGameDialog from "./wordy-game-dialog";
import { bestLetterMarks, parseWordyCommand, parseWordyMarks } from "./wordy-rules";

const stats = { played: 0, won: 0, streak: 0, bestStreak: 0, distribution: [0, 0, 0, 0, 0, 0] };
/**
 * For "crane" this marks C as right and A as close; R, N and E are absent.
 */
const MARKS = "🟩⬜🟨⬜⬜";
const GAME = "o1/official-bots/wordy/game";

/** A service with this game, in which nothing but "crane" is a word. */
async function play(firstGuess: string | null, change: object = {}) {
  const game = { day: "2026-01-01", number: 1, maxTries: 6, finished: false, solved: false, channelId: null };
  // Grows with each accepted guess. The answer copies it, so a game already handed out doesn't
  // change later.
  const rows: object[] = [];
  const guesses: unknown[] = [];
  const answer = () => ({ ...game, stats, rows: [...rows], ...change });
  await renderSignedIn(<WordyGameDialog orgId="o1" firstGuess={firstGuess} onClose={() => {}} />, {
    answers: {
      [`GET /v1/orgs/${GAME}`]: answer,
      [`POST /v1/orgs/${GAME}`]: ({ body }: { body: { guess: string } }) => {
        guesses.push(body.guess);
        // Thrown before the row is added, so a refused word uses no try. It is noted in guesses
        // all the same.
        if (body.guess !== "crane") throw new ApiError(400, "wordy_not_a_word", "No.");
        rows.push({ guess: body.guess, marks: MARKS });
        return answer();
      },
    },
  });
  // Keys are ignored until the game is there, so typing must wait for the subtitle that shows its
  // number.
  await screen.findByText("Wordy #1 · 2026-01-01");
  // The same array that the service fills, so guesses sent later appear in it.
  return guesses;
}

/**
 * Tiles come row by row, so the first five are the first guess.
 */
const tiles = () => within(screen.getByRole("group", { name: "Your board" })).getAllByRole("img");

test("letters come from the keyboard and the screen, and a refused word stays to be changed", async () => {
  const guesses = await play(null);
  // Starts with Backspace on an empty word, and ends with a sixth letter that must be dropped.
  await userEvent.keyboard("{Backspace}Cranks");
  expect(
    tiles()
      .slice(0, 5)
      .map(({ textContent }) => textContent)
      .join(""),
  ).toBe("CRANK");
  await userEvent.keyboard("{Enter}");
  await screen.findByText("That isn't in the word list. It didn't use a try.");
  await userEvent.click(screen.getByRole("button", { name: "Delete a letter" }));
  await userEvent.click(screen.getByRole("button", { name: "E" }));
  await userEvent.click(screen.getByRole("button", { name: "Enter" }));
  await waitFor(() => expect(tiles()[0]?.getAttribute("aria-label")).toBe("C, right place"));
  // Both guesses reached the service, though only the second took a row.
  expect(guesses).toEqual(["crank", "crane"]);
});

test("whoever comes too late for the game is told so, not to turn it on", async () => {
  await renderSignedIn(<WordyGameDialog orgId="o1" firstGuess={null} onClose={() => {}} />, {
    answers: { [`GET /v1/orgs/${GAME}`]: new ApiError(409, "official_bot_off", "Turn the bot on first.") },
  });
  await screen.findByText("Wordy is off in this community.");
});

// A word of the wrong length and a word for a finished game are both held back before any request.
test.each([
  ["crane", {}, ["crane"]],
  ["abc", {}, []],
  ["crane", { finished: true, solved: true }, []],
])("the command's word %s in a game with %o sends %o", async (guess, change, sent) => {
  const guesses = await play(guess, change);
  if (guess === "abc") await screen.findByText("A guess is a five-letter word.");
  await waitFor(() => expect(guesses).toEqual(sent));
});

test("the best mark of a letter stays, and marks are read whatever signs stand between them", () => {
  // E is close and then absent in the first guess, right and then close in the second; only a
  // better mark replaces the known one, so it ends as right. Z was never guessed and has no entry.
  const best = bestLetterMarks([
    { guess: "Eager", marks: "🟨⬜⬜⬜⬜" },
    { guess: "enter", marks: "🟩⬜⬜🟨⬜" },
  ]);
  expect([best.get("e"), best.get("g"), best.get("z")]).toEqual(["right", "absent", undefined]);
  // The variation selectors yield no marks of their own, and a square that isn't green or yellow
  // counts as absent.
  expect(parseWordyMarks("🟩\uFE0F🟨\uFE0F⬛")).toEqual(["right", "close", "absent"]);
});

// An empty string is the command alone, while null leaves the text an ordinary message, as with
// two words after the command.
test.each([
  ["/wordy", ""],
  [" /WORDY  Crane ", "crane"],
  ["/wordy two words", null],
  ["/wordyish", null],
])("%s is read as %s", (text, guess) => {
  expect(parseWordyCommand(text)).toBe(guess);
});
