/** What a screen knows of the work that its buttons start: whether it runs, and how it failed. */
import { useCallback, useRef, useState } from "react";
import { describeFailure } from "../../readable-error";
import { useWork } from "../keys/held-focus";

export interface Action {
  busy: boolean;
  error: string | null;
  setError(text: string | null): void;
  /** Never fails: a failure of the step becomes the error. While a step runs, another one isn't started. */
  run(step: () => Promise<unknown>): Promise<void>;
  /** Runs the step, unless something is wrong with what was typed: then only that is said, until it changes. */
  submit(problem: string | null, step: () => Promise<unknown>): void;
}

/** How many steps run anywhere just then. */
let steps = 0;

export function isAtWork(): boolean {
  return steps > 0;
}

/** `describe` says in words what went wrong. It must stay the same function. */
export function useAction(describe: (error: unknown) => string = describeFailure): Action {
  const [busy, setBusy] = useState(false);
  const [error, setError] = useState<string | null>(null);
  const running = useRef(false);
  useWork(busy);
  const run = useCallback(
    async (step: () => Promise<unknown>) => {
      if (running.current) return;
      running.current = true;
      steps += 1;
      setBusy(true);
      setError(null);
      try {
        await step();
      } catch (failure) {
        setError(describe(failure));
      } finally {
        running.current = false;
        steps -= 1;
        setBusy(false);
      }
    },
    [describe],
  );
  const submit = (problem: string | null, step: () => Promise<unknown>) => {
    if (!problem) return void run(step);
    setError(problem);
    const changed = () => setError((shown) => (shown === problem ? null : shown));
    document.addEventListener("input", changed, { once: true });
  };
  return { busy, error, setError, run, submit };
}
