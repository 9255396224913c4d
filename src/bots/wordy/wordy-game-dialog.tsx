/** The game with one word a day. Nobody else sees the guesses. */
import { Delete } from "lucide-react";
import { useEffect, useEffectEvent, useRef, useState } from "react";
import { ApiError } from "../../application/api/api";
import { useEngine } from "../../application/state/engine-context";
import { useAction } from "../../application/ui/data/action";
import { ModalDialog } from "../../application/ui/dialogs/dialog";
import { ErrorBanner } from "../../application/ui/forms/forms";
import { useKeyDown } from "../../application/ui/use-key-down";
import { describeOfficialBotError } from "../official/bot-words";
import { fetchWordyGame, guessWordy, type WordyGame } from "./wordy-api";
import {
  bestLetterMarks,
  parseWordyMarks,
  validateWordyGuess,
  WORDY_KEY_ROWS,
  WORDY_MARK_LABELS,
  WORDY_WORD_LENGTH,
  type WordyMark,
} from "./wordy-rules";
import { WordyStats } from "./wordy-stats";
import "./wordy-game-dialog.css";

/** Until the game has come. */
const USUAL_TRIES = 6;

interface GameDialogProps {
  orgId: string;
  /** Played at once. */
  firstGuess: string | null;
  onClose: () => void;
}

/**
 * Real keys and the keys on screen both end in the same press, so one set of rules holds for the
 * two.
 */
export default function WordyGameDialog({ orgId, firstGuess, onClose }: GameDialogProps) {
  const { game, typed, error, isLocked, press } = useWordyGame(orgId, firstGuess);
  usePhysicalKeys(press);
  return (
    <ModalDialog
      title="Wordy"
      subtitle={game ? `Wordy #${game.number} · ${game.day}` : "Today's word"}
      className="wordy-game-dialog"
      onClose={onClose}
    >
      <Board game={game} typed={typed} />
      <ErrorBanner text={error} />
      {game?.finished ? (
        <p className="wordy-game-dialog-end" role="status">
          {game.solved ? `Solved in ${game.rows.length}! ` : "Not this time. "}A new word comes at 00:00 UTC.
        </p>
      ) : (
        <Keyboard game={game} isLocked={isLocked} onPress={press} />
      )}
      {game && <WordyStats stats={game.stats} bars={game.finished} />}
    </ModalDialog>
  );
}

/** "Enter", "Backspace" or a letter. */
type Key = string;

/**
 * Keeps the game as the service last told it and the word being typed. Each answer to a guess
 * replaces the whole game, so rows, marks and stats never have to be worked out here.
 */
function useWordyGame(orgId: string, firstGuess: string | null) {
  const engine = useEngine();
  const [game, setGame] = useState<WordyGame | null>(null);
  const [typed, setTyped] = useState("");
  const { busy, error, run, submit } = useAction(describeGameFailure);
  // The word is checked before it is sent: "abc" shows the text from validateWordyGuess and no
  // request goes out.
  const send = (guess: string) =>
    submit(validateWordyGuess(guess), async () => {
      // If the service refuses the word, this throws before setTyped, and the letters stay on the
      // board to be corrected.
      setGame(await guessWordy(engine, orgId, guess.trim().toLowerCase()));
      setTyped("");
    });
  // As an effect event it stays out of the dependencies, so a new render doesn't fetch the game
  // again.
  const begin = useEffectEvent(async () => {
    const loaded = await fetchWordyGame(engine, orgId);
    setGame(loaded);
    return loaded;
  });
  // Holds the command's word until it has been played once; later values of the prop don't change
  // it.
  const first = useRef(firstGuess);
  const playFirst = useEffectEvent(() => {
    const guess = first.current;
    // Cleared before sending. Sending makes busy true and then false, which makes isReady true
    // again and runs playFirst once more; without this the word would go out a second time.
    first.current = null;
    // In a game that is already finished the word is dropped without a message.
    if (guess !== null && game && !game.finished) send(guess);
  });
  // The void keeps the promise from being returned, since React takes what an effect returns for
  // its cleanup.
  useEffect(() => void run(begin, "looksUp"), [run]);
  // Only when the game has come, and nothing else is being sent.
  const isReady = game !== null && !busy;
  // Depends on isReady alone; playFirst reads the current game by itself.
  useEffect(() => {
    if (isReady) playFirst();
  }, [isReady]);

  const isLocked = !game || game.finished || busy;
  // Backspace on an empty word changes nothing, and names such as "Shift" fail the test for a
  // single letter. Once five letters stand, more are ignored: typing "cranks" leaves "crank".
  const press = (key: Key) => {
    if (isLocked) return;
    if (key === "Enter") send(typed);
    else if (key === "Backspace") setTyped(typed.slice(0, -1));
    else if (/^[a-z]$/i.test(key) && typed.length < WORDY_WORD_LENGTH) setTyped(typed + key.toLowerCase());
  };
  return { game, typed, error, isLocked, press };
}

/** Whoever only plays can't turn the bot on. */
function describeGameFailure(failure: unknown): string {
  // Other failures get the texts shared by the official bots. This one has its own, because the
  // shared one may speak to whoever manages the bot.
  const isOff = failure instanceof ApiError && failure.code === "official_bot_off";
  return isOff ? "Wordy is off in this community." : describeOfficialBotError(failure);
}

function usePhysicalKeys(press: (key: Key) => void): void {
  useKeyDown((event) => {
    // Enter on a focused button already clicks it. Without this check, Enter on the close button,
    // for one, would send the word as well.
    const isForButton = event.key === "Enter" && event.target instanceof HTMLButtonElement;
    // Shortcuts pass by, so Ctrl+R doesn't type an "r".
    if (!event.metaKey && !event.ctrlKey && !event.altKey && !isForButton) press(event.key);
  });
}

function Board({ game, typed }: { game: WordyGame | null; typed: string }) {
  // Before the game has come, these defaults draw six empty rows.
  const { rows = [], maxTries = USUAL_TRIES, finished = false } = game ?? {};
  return (
    // biome-ignore lint/a11y/useSemanticElements: a table has no rows that are still to come
    <div
      className="wordy-game-dialog-board"
      role="group"
      aria-label="Your board"
      // biome-ignore lint/a11y/noNoninteractiveTabindex: with the focus on a button, Enter would press that
      tabIndex={0}
      data-autofocus
    >
      {Array.from({ length: maxTries }, (_, row) => {
        const played = rows[row];
        const marks = played ? parseWordyMarks(played.marks) : [];
        // A played row shows its guess, the first one after it the word being typed, and the rest
        // nothing. With two rows played, typed stands in row index 2; in a finished game it stands
        // nowhere.
        const letters = played?.guess ?? (row === rows.length && !finished ? typed : "");
        return Array.from({ length: WORDY_WORD_LENGTH }, (_, at) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: a tile is its place on the board
          <Tile key={`${row} ${at}`} letter={letters[at]?.toUpperCase() ?? ""} mark={marks[at]} />
        ));
      })}
    </div>
  );
}

function Tile({ letter, mark }: { letter: string; mark: WordyMark | undefined }) {
  // Read aloud as "C, right place" once marked, "C" while typed, and "empty" without a letter.
  const label = mark ? `${letter}, ${WORDY_MARK_LABELS[mark]}` : letter || "empty";
  return (
    <span role="img" aria-label={label} data-mark={mark} data-filled={letter !== "" || undefined}>
      {letter}
    </span>
  );
}

interface KeyboardProps {
  game: WordyGame | null;
  isLocked: boolean;
  onPress: (key: Key) => void;
}

function Keyboard({ game, isLocked, onPress }: KeyboardProps) {
  // Takes in all rows played, so a key keeps the best mark its letter ever got. Without a game no
  // key is marked.
  const best = bestLetterMarks(game?.rows ?? []);
  return (
    // biome-ignore lint/a11y/useSemanticElements: keys are no fields
    <div
      className="wordy-game-dialog-keys"
      role="group"
      aria-label="Keyboard"
      // The focus stays on the board, where Enter means the word.
      onMouseDown={(event) => event.preventDefault()}
    >
      {WORDY_KEY_ROWS.map((row, index) => (
        <div key={row}>
          {index === 2 && (
            <button type="button" className="wide" disabled={isLocked} onClick={() => onPress("Enter")}>
              Enter
            </button>
          )}
          {Array.from(row, (letter) => (
            <LetterKey
              key={letter}
              letter={letter}
              mark={best.get(letter)}
              isLocked={isLocked}
              onPress={onPress}
            />
          ))}
          {index === 2 && (
            <button
              type="button"
              className="wide"
              aria-label="Delete a letter"
              disabled={isLocked}
              onClick={() => onPress("Backspace")}
            >
              <Delete size={18} aria-hidden />
            </button>
          )}
        </div>
      ))}
    </div>
  );
}

interface LetterKeyProps extends Omit<KeyboardProps, "game"> {
  letter: string;
  mark: WordyMark | undefined;
}

/**
 * Without a mark aria-label is undefined, and the button is named by its visible letter.
 */
function LetterKey({ letter, mark, isLocked, onPress }: LetterKeyProps) {
  const name = letter.toUpperCase();
  return (
    <button
      type="button"
      aria-label={mark && `${name}, ${WORDY_MARK_LABELS[mark]}`}
      data-mark={mark}
      disabled={isLocked}
      onClick={() => onPress(letter)}
    >
      {name}
    </button>
  );
}
