/**
 * The look that the user is putting together: it previews at once, can be taken back step by step, and is saved as a
 * whole. What another device has changed meanwhile is never overwritten unseen.
 */
import { useMemo, useState } from "react";
import type { ProfileStyle } from "../../../../contract/people/people-records";
import { mergeStylePatch } from "../../../../contract/people/profile-style";
import type { Engine } from "../../../application/engine/engine";
import { describeWith, ReadableError } from "../../../application/readable-error";
import { useAction } from "../../../application/ui/data/action";
import { overtaken } from "../../../application/ui/settings/draft";
import { saveProfileStyle } from "../../../people/look/collectibles-api";
import { fetchOwnUser } from "../../../people/own-user";

type Changes = Partial<ProfileStyle>;

const describeFailure = describeWith("Couldn't save your look. Your draft is kept.");

/**
 * One value holds all three parts, so that a save or an undo can't leave the changes and their
 * history out of step.
 */
interface Draft {
  /**
   * Only the touched fields. A field set to null is still a change, for it takes something off.
   */
  changes: Changes;
  /** The saved look at the time of the first change. */
  base: ProfileStyle | null;
  /**
   * Whole earlier sets of changes, the newest last, rather than single differences.
   */
  earlier: readonly Changes[];
}

const CLEAN: Draft = { changes: {}, base: null, earlier: [] };

export interface LookDraft {
  /** The saved look with the changes over it. */
  style: ProfileStyle;
  dirty: boolean;
  busy: boolean;
  error: string | null;
  save: (patch: Changes) => void;
  undo: () => void;
  reset: () => void;
  apply: () => void;
}

export function useLookDraft(engine: Engine, saved: ProfileStyle, onApplied: () => void): LookDraft {
  const [draft, setDraft] = useState(CLEAN);
  const action = useAction(describeFailure);
  const { changes, base } = draft;
  // The memo keeps the same object while nothing changes, which matters to callers that use the
  // style as an effect dependency.
  const style = useMemo(() => mergeStylePatch(saved, changes), [saved, changes]);

  const reset = () => {
    setDraft(CLEAN);
    action.setError(null);
  };
  // Any error thrown along the way skips the reset, and so the draft survives a failed attempt.
  const apply = async () => {
    if (!engine.state.get().me) throw new ReadableError("Sign in again before saving.");
    // The look is fetched right before saving, as the local copy may not know what another device
    // did.
    const latest = await fetchOwnUser(engine);
    // Compares the touched fields with the look as it was at the first change. A font changed
    // elsewhere doesn't block a draft that touches only the effect, but another effect does.
    if (overtaken({ changes, from: base ?? saved, sent: {} }, latest.profileStyle ?? saved).length > 0) {
      throw new ReadableError(
        "Your look changed on another device. Reset your draft to load it, then apply your changes again.",
      );
    }
    // The revision is that of the look just checked, not of the one the draft began with.
    await saveProfileStyle(engine, { ...changes, baseStyleRevision: latest.styleRevision });
    reset();
    onApplied();
  };
  return {
    style,
    dirty: Object.keys(changes).length > 0,
    busy: action.busy,
    error: action.error,
    // Ignored during a save, because the reset after it would wipe out a change that was never
    // sent.
    save: (patch) => {
      if (action.busy) return;
      action.setError(null);
      // Builds on the current draft, so that several saves before the next render add up. The base
      // is set by the first change and kept by later ones; otherwise a conflict could go
      // unnoticed.
      setDraft((current) => ({
        changes: { ...current.changes, ...patch },
        base: current.base ?? saved,
        earlier: [...current.earlier, current.changes],
      }));
    },
    // Steps back by one save, however many fields it changed. With an empty history the changes
    // stay as they are.
    undo: () =>
      setDraft((current) => ({
        ...current,
        changes: current.earlier.at(-1) ?? current.changes,
        earlier: current.earlier.slice(0, -1),
      })),
    reset,
    apply: () => void action.run(apply),
  };
}
