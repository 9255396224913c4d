import { type DependencyList, useCallback, useEffect, useRef, useState } from "react";
import { errorMessageOr } from "../../readable-error";

export interface AsyncData<T> {
  data: T | null;
  error: string | null;
  loading: boolean;
  reload: () => void;
}

export interface ReplaceableData<T> extends AsyncData<T> {
  /** Puts what is known to be newer in the place of what was loaded, or still is. */
  replace: (data: T) => void;
}

/** Loads when the dependencies change; an answer that a newer load has overtaken is dropped. */
export function useAsyncData<T>(loader: () => Promise<T>, dependencies: DependencyList): ReplaceableData<T> {
  const [state, setState] = useState<Omit<AsyncData<T>, "reload">>({
    data: null,
    error: null,
    loading: true,
  });
  const latestRun = useRef(0);
  // biome-ignore lint/correctness/useExhaustiveDependencies: the caller says what the loader depends on
  const load = useCallback(loader, dependencies);
  const latestLoad = useRef(load);

  const run = useCallback(async () => {
    latestRun.current += 1;
    const number = latestRun.current;
    setState((previous) => (previous.loading ? previous : { ...previous, loading: true }));
    try {
      const data = await latestLoad.current();
      if (number === latestRun.current) setState({ data, error: null, loading: false });
    } catch (failure) {
      const error = errorMessageOr(failure, "Couldn't load this. Try again.");
      if (number === latestRun.current) setState((previous) => ({ ...previous, error, loading: false }));
    }
  }, []);

  useEffect(() => {
    latestLoad.current = load;
    void run();
    return () => {
      latestRun.current += 1;
    };
  }, [load, run]);

  const reload = useCallback(() => void run(), [run]);
  const replace = useCallback((data: T) => {
    latestRun.current += 1;
    setState({ data, error: null, loading: false });
  }, []);
  return { ...state, reload, replace };
}
