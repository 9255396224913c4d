/** Has people asked before they leave what they have written or chosen within an element, and have neither put back nor sent. */
import { type ReactNode, type RefObject, useEffect, useEffectEvent, useRef } from "react";
import { askBeforeLeaving, type LeaveQuestion } from "../../navigation/leaving";
import { holdPage } from "../../navigation/page-hold";
import { isAtWork } from "../data/action";
import { useLeaveQuestion } from "./unsaved-changes";
import { type WatchedFields, watchFields } from "./written-fields";

interface WrittenGuardOptions {
  /** Choices count as well as words. */
  withChoices?: boolean;
  /** It holds more than its fields can tell. */
  isWritten?: boolean;
  /** It stays where it is when the address changes. */
  staysOnMoves?: boolean;
}

interface WrittenGuard {
  isHeld: () => boolean;
  ask: LeaveQuestion;
  ui: ReactNode;
}

export function useWrittenGuard(
  element: RefObject<HTMLElement | null>,
  options: WrittenGuardOptions = {},
): WrittenGuard {
  const { withChoices = false, isWritten = false, staysOnMoves = false } = options;
  const fields = useRef<WatchedFields>(null);
  useEffect(() => {
    if (!element.current) return;
    const watched = watchFields(element.current, withChoices);
    fields.current = watched;
    return watched.stop;
  }, [element, withChoices]);
  const { ask, ui } = useLeaveQuestion();
  const isHeld = () => isWritten || fields.current?.areWritten() === true;

  const isHeldNow = useEffectEvent(isHeld);
  // What is being sent may lead to another place once it is there.
  const isAskedOnMoves = useEffectEvent(() => !staysOnMoves && !isAtWork() && isHeld());
  useEffect(() => {
    const stopHolding = holdPage(() => isHeldNow());
    const stopAsking = askBeforeLeaving(ask, () => isAskedOnMoves());
    return () => {
      stopHolding();
      stopAsking();
    };
  }, [ask]);
  return { isHeld, ask, ui };
}
