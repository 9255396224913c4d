/*
 * Keeps the set of decorations that the user has marked as favourites, if the service offers this.
 * A toggle changes the set at once and sends the request afterwards; if that fails, the change is
 * turned back and `error` says so.
 */
import { useEffect, useState } from "react";
import { errorMessageOr, ReadableError } from "../../../application/readable-error";
import { useEngine, useServerFeature } from "../../../application/state/engine-context";
import { fetchDecorationFavorites, setDecorationFavorite } from "../../../people/look/collectibles-api";

export interface DecorationFavorites {
  /** Null until they are known, and where the service keeps none. */
  ids: ReadonlySet<string> | null;
  /**
   * Set when loading or a toggle fails, and cleared by the next toggle.
   */
  error: string | null;
  toggle: (id: string) => void;
}

export function useDecorationFavorites(): DecorationFavorites {
  const engine = useEngine();
  const isOffered = useServerFeature("decoration-favorites");
  const [ids, setIds] = useState<ReadonlySet<string> | null>(null);
  const [error, setError] = useState<string | null>(null);

  useEffect(() => {
    if (!isOffered) return;
    // Drops an answer that comes after the component has gone or the engine has changed.
    let isWanted = true;
    fetchDecorationFavorites(engine).then(
      (favorites) => isWanted && setIds(new Set(favorites)),
      (failure) => {
        const reason = failure instanceof ReadableError ? ` ${failure.message}` : "";
        if (isWanted) setError(`Favourites couldn't be loaded.${reason}`);
      },
    );
    return () => {
      isWanted = false;
    };
  }, [engine, isOffered]);

  const mark = (id: string, on: boolean) =>
    setIds((current) => {
      // React needs a new set to notice the change.
      const next = new Set(current);
      if (on) next.add(id);
      else next.delete(id);
      return next;
    });
  const toggle = async (id: string) => {
    const on = !ids?.has(id);
    setError(null);
    mark(id, on);
    try {
      await setDecorationFavorite(engine, id, on);
    } catch (failure) {
      // Turns back this one id instead of restoring an old set, so that other toggles made
      // meanwhile stay.
      mark(id, !on);
      setError(errorMessageOr(failure, "Couldn't change that favourite. Try again."));
    }
  };
  return { ids, error, toggle: (id) => void toggle(id) };
}
