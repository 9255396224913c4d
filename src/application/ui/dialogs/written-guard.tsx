/** Has people asked before they leave what they have written or chosen within an element, and have neither put back nor sent. */
import {
  type ReactNode,
  type RefObject,
  useCallback,
  useEffect,
  useEffectEvent,
  useRef,
  useState,
} from "react";
import { useText } from "../../../i18n/text";
import { askBeforeLeaving, type LeaveQuestion } from "../../navigation/leaving";
import { holdPage } from "../../navigation/page-hold";
import { isAtWork, type Work, workIn } from "../data/action";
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
  const { ask, ui } = useQuestionAt(element);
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

/** What is being sent isn't unsaved any more: then it asks about that, until it is known how it went. */
function useQuestionAt(element: RefObject<HTMLElement | null>): Pick<WrittenGuard, "ask" | "ui"> {
  const text = useText();
  const [work, setWork] = useState<Work["onLeaving"] | null>(null);
  const words = {
    stops: {
      title: text("leave_stops_title"),
      text: text("leave_stops_text"),
      stay: text("leave_stops_stay"),
      leave: text("leave_stops"),
    },
    goesOn: {
      title: text("leave_goes_on_title"),
      text: text("leave_goes_on_text"),
      stay: text("leave_goes_on_stay"),
      leave: text("leave_goes_on"),
    },
  };
  const {
    ask: askFor,
    dismiss,
    ui,
  } = useLeaveQuestion(work ? { ...words[work], isTranslated: true } : undefined);
  const ask = useCallback<LeaveQuestion>(
    (leave, stay) => {
      const running = workIn(element.current);
      setWork(running?.onLeaving ?? null);
      askFor(leave, stay);
      running?.over.addEventListener("abort", dismiss);
    },
    [element, askFor, dismiss],
  );
  return { ask, ui };
}
