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
  keepMine,
  NO_EDITS,
  overtaken,
  takeIn,
  takeTheirs,
} from "./draft";
import { jsonEqual } from "./json-equal";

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

  // While a save is under way, what comes is most likely the user's own.
  const current = action.busy ? edits : takeIn(edits, saved);
  if (current !== edits) setEdits(current);

  const loadLatest = () => load().catch(() => known);

  /** The changes as they go out over what is saved by now. Null where the user has to look at that first. */
  const changesOver = (base: Stored): Partial<Value> | null => {
    const value = read(base);
    const { changes, ...rest } = takeIn(current, value);
    setKnown(base);
    if (overtaken({ changes, ...rest }, value).length > 0) return null;
    setEdits((latest) => ({ ...takeIn(latest, value), sent: changes }));
    return changes;
  };

  const save = async () => {
    let base = source.looksFirst ? await load() : known;
    let changes = changesOver(base);
    const send = () => source.save({ ...read(base), ...changes }, base);
    /** Whoever is refused may only have been too slow, or have saved it before without hearing so. */
    const sendAgain = async (failure: unknown) => {
      if (failure instanceof ApiError && failure.isUnreachable) throw failure;
      setEdits((latest) => ({ ...latest, sent: {} }));
      const latest = await load().catch(() => base);
      if (jsonEqual(latest, base)) throw failure;
      base = latest;
      changes = changesOver(latest);
      if (!changes) return null;
      return isDirty({ ...NO_EDITS, changes }, read(latest)) ? send() : latest;
    };
    const answer = changes && (await send().catch(sendAgain));
    if (!answer || !changes) return;
    const sent = changes;
    setKnown(answer);
    const now = read(answer);
    const unfinished = source.keepUnfinished?.({ ...now, ...sent }, now);
    setEdits((latest) => {
      const later = afterSave(latest, sent, now);
      return edit(later, now, { ...unfinished, ...later.changes });
    });
    setSaved(true);
  };

  // The page may load what is being saved before the answer is there.
  const fields = action.busy ? [] : overtaken(current, saved);
  return {
    value: { ...saved, ...current.changes },
    isDirty: isDirty(current, saved),
    busy: action.busy,
    error: action.error,
    isSaved,
    theirs: Object.fromEntries(fields.map((field) => [field, saved[field]])) as Partial<Value>,
    change: (patch) => {
      setSaved(false);
      action.setError(null);
      setEdits((latest) => edit(latest, saved, patch));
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
        setEdits((edited) => keepMine(afterSave(edited, sent, now), now));
      }),
    keepMine: () => setEdits((latest) => keepMine(latest, saved)),
    takeTheirs: () => setEdits((latest) => takeTheirs(latest, saved)),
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
