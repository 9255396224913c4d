/** Settings that the service keeps: each change goes out alone, and what comes back shows from then on. */
import { useEffect } from "react";
import type { Engine } from "../../engine/engine";
import { useEngine } from "../../state/engine-context";
import { useAction } from "../data/action";
import { useOnlineData } from "../data/online-data";

interface SavedSettings<Settings> {
  /** Null until they have come. */
  settings: Settings | null;
  error: string | null;
  busy: boolean;
  change: (changes: Partial<Settings>) => void;
}

/** Both functions must stay the same. */
export function useSavedSettings<Settings>(
  load: (engine: Engine) => Promise<Settings>,
  save: (engine: Engine, changes: Partial<Settings>) => Promise<Settings>,
): SavedSettings<Settings> {
  const engine = useEngine();
  const { data, error, reload, replace } = useOnlineData(() => load(engine), [engine, load]);
  const action = useAction();
  // Whoever comes back to this window may have changed them on another device.
  useEffect(() => {
    window.addEventListener("focus", reload);
    return () => window.removeEventListener("focus", reload);
  }, [reload]);
  return {
    settings: data,
    error: action.error ?? error,
    busy: action.busy,
    change: (changes) => void action.run(async () => replace(await save(engine, changes))),
  };
}
