/**
 * What somebody changes before they say that it be saved. Nothing they typed is lost: not by a failed save, nor by what
 * another device or another person saves meanwhile.
 */
import { useEffect, useState } from "react";
import { ApiError } from "../../api/api";
import { describeFailure } from "../../readable-error";
import { useAction } from "../data/action";
import {
  afterSave,
  type Edits,
  edit,
  isDirty,
  jsonEqual,
  keepMine,
  NO_EDITS,
  overtaken,
  takeTheirs,
} from "./draft";

const SAVED_SHOWN_MS = 2000;

interface DraftSource<Stored, Value> {
  /** The last that the page has loaded. The page loads it again after each save. */
  stored: Stored;
  /** What of it can be changed. */
  read: (stored: Stored) => Value;
  load: () => Promise<Stored>;
  /** Answers with what is stored from then on. `base` is what the changes were laid over, with its revision. */
  save: (value: Value, base: Stored) => Promise<Stored>;
  /** For what the service takes from whoever comes last: what is saved by now is looked at first. */
  looksFirst?: boolean;
  /** What the page goes on with where a save leaves out what isn't finished. */
  keepUnfinished?: (typed: Value, saved: Value) => Partial<Value>;
  /** Says in words what went wrong. It must stay the same function. */
  describe?: (failure: unknown) => string;
}

export interface Draft<Value> {
  /** What is saved, with the user's changes over it. */
  value: Value;
  isDirty: boolean;
  busy: boolean;
  error: string | null;
  /** For a moment after each save. */
  isSaved: boolean;
  /** What both the user and somebody else have changed, as it is saved now. The user decides before they save. */
  theirs: Partial<Value>;
  change: (patch: Partial<Value>) => void;
  /** One save runs at a time. What is typed meanwhile is kept for the next. */
  save: () => void;
  discard: () => void;
  /** Something beside the form has saved a part of it: that shows, and whatever else is typed stays. */
  follow: (sent?: Partial<Value>) => void;
  keepMine: () => void;
  takeTheirs: () => void;
}

export function useDraft<Stored, Value extends object>(source: DraftSource<Stored, Value>): Draft<Value> {
  const { stored, read, load, describe = describeFailure } = source;
  const [known, setKnown] = useState(stored);
  const [edits, setEdits] = useState<Edits<Value>>(NO_EDITS);
  const [isSaved, setSaved] = useShortly(SAVED_SHOWN_MS);
  const action = useAction(describe);
  useEffect(() => setKnown(stored), [stored]);
  const saved = read(known);

  const loadLatest = () => load().catch(() => known);
  const send = (changes: Partial<Value>, base: Stored) => {
    setEdits((current) => ({ ...current, sent: changes }));
    return source.save({ ...read(base), ...changes }, base);
  };

  /** Whoever is refused may only have been too slow, or have saved it before without hearing so. */
  const sendAgain = async (changes: Partial<Value>, failure: unknown): Promise<Stored | null> => {
    if (failure instanceof ApiError && failure.isUnreachable) throw failure;
    setEdits((current) => ({ ...current, sent: {} }));
    const latest = await loadLatest();
    if (jsonEqual(latest, known)) throw failure;
    setKnown(latest);
    const value = read(latest);
    if (overtaken(edits, value).length > 0) return null;
    return isDirty(edits, value) ? send(changes, latest) : latest;
  };

  const save = async () => {
    const { changes } = edits;
    const base = source.looksFirst ? await load() : known;
    if (base !== known) {
      setKnown(base);
      if (overtaken(edits, read(base)).length > 0) return;
    }
    const answer = await send(changes, base).catch((failure) => sendAgain(changes, failure));
    if (answer === null) return;
    setKnown(answer);
    const now = read(answer);
    const unfinished = source.keepUnfinished?.({ ...now, ...changes }, now);
    setEdits((current) => {
      const later = afterSave(current, changes, now);
      return edit(later, now, { ...unfinished, ...later.changes });
    });
    setSaved(true);
  };

  // The page may load what is being saved before the answer is there.
  const fields = action.busy ? [] : overtaken(edits, saved);
  return {
    value: { ...saved, ...edits.changes },
    isDirty: isDirty(edits, saved),
    busy: action.busy,
    error: action.error,
    isSaved,
    theirs: Object.fromEntries(fields.map((field) => [field, saved[field]])) as Partial<Value>,
    change: (patch) => {
      setSaved(false);
      action.setError(null);
      setEdits((current) => edit(current, saved, patch));
    },
    save: () => void action.run(save),
    discard: () => {
      setEdits(NO_EDITS);
      void action.run(async () => setKnown(await loadLatest()));
    },
    follow: (sent = {}) =>
      void action.run(async () => {
        const latest = await loadLatest();
        setKnown(latest);
        const now = read(latest);
        setEdits((current) => keepMine(afterSave(current, sent, now), now));
      }),
    keepMine: () => setEdits((current) => keepMine(current, saved)),
    takeTheirs: () => setEdits((current) => takeTheirs(current, saved)),
  };
}

/** True for a while after it was set, and then false again. */
function useShortly(milliseconds: number) {
  const [isSet, set] = useState(false);
  useEffect(() => {
    if (!isSet) return;
    const timer = setTimeout(() => set(false), milliseconds);
    return () => clearTimeout(timer);
  }, [isSet, milliseconds]);
  return [isSet, set] as const;
}
