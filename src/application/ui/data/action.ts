/** What a screen knows of the work that its buttons start: whether it runs, and how it failed. */
import { useCallback, useEffect, useRef, useState } from "react";
import { describeFailure } from "../../readable-error";
import { useEngineIfAny } from "../../state/engine-context";
import { dialogFocusStack } from "../keys/focus";

/**
 * What becomes of a step whose place is left: what the service has been asked for goes on; what heeds the signal stops; and
 * what only looks something up matters to nobody any more.
 */
type OnLeaving = "goesOn" | "stops" | "looksUp";

/** The signal says that its place has been left: nothing may lead away from where the person is by then. */
type Step = (left: AbortSignal) => Promise<unknown>;

export interface Action {
  busy: boolean;
  error: string | null;
  setError(text: string | null): void;
  /** Never fails: a failure of the step becomes the error. While a step runs, another one isn't started. */
  run(step: Step, onLeaving?: OnLeaving): Promise<void>;
  /** Runs the step, unless something is wrong with what was typed: then only that is said, until it changes. */
  submit(problem: string | null, step: Step): void;
}

export interface Work {
  onLeaving: Exclude<OnLeaving, "looksUp">;
  /** Aborts when the step has ended, however it did. */
  over: AbortSignal;
}

interface RunningWork extends Work {
  /** Aborts when its place is left. */
  place: AbortController;
  /** Those that it was started in, one above another. */
  dialogs: readonly HTMLElement[];
}

const works = new Set<RunningWork>();

/** Whether something runs anywhere that may lead to another place once it is done. */
export function isAtWork(): boolean {
  return [...works].some(({ onLeaving }) => onLeaving === "goesOn");
}

export function workIn(dialog: HTMLElement | null): Work | undefined {
  return [...works].findLast(
    ({ place, dialogs }) => !place.signal.aborted && dialogs.some((one) => one === dialog),
  );
}

/** `describe` says in words what went wrong. It must stay the same function. */
export function useAction(describe: (error: unknown) => string = describeFailure): Action {
  const engine = useEngineIfAny();
  const [busy, setBusy] = useState(false);
  const [error, setError] = useState<string | null>(null);
  const running = useRef<AbortController>(null);
  useEffect(() => () => running.current?.abort(), []);
  const run = useCallback(
    async (step: Step, onLeaving: OnLeaving = "goesOn") => {
      if (running.current) return;
      const place = new AbortController();
      running.current = place;
      const end = new AbortController();
      const work = onLeaving !== "looksUp" && {
        onLeaving,
        over: end.signal,
        place,
        dialogs: [...dialogFocusStack],
      };
      if (work) works.add(work);
      setBusy(true);
      setError(null);
      try {
        await step(place.signal);
      } catch (failure) {
        const text = describe(failure);
        setError(text);
        // Whoever has gone believes that it is done.
        if (place.signal.aborted && onLeaving === "goesOn" && !engine?.live.aborted) {
          engine?.notice("error", text);
        }
      } finally {
        running.current = null;
        if (work) works.delete(work);
        end.abort();
        setBusy(false);
      }
    },
    [describe, engine],
  );
  const submit = (problem: string | null, step: Step) => {
    if (!problem) return void run(step);
    setError(problem);
    const changed = () => setError((shown) => (shown === problem ? null : shown));
    document.addEventListener("input", changed, { once: true });
  };
  return { busy, error, setError, run, submit };
}
