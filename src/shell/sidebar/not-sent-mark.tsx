/** Stands on the row of a conversation in which the user's own message wasn't sent. */
import { useAppState } from "../../application/state/engine-context";
import { useText } from "../../i18n/text";
import "./not-sent-mark.css";

export function useIsNotSent(conversationId: string): boolean {
  return useAppState(({ notSent }) => notSent.includes(conversationId));
}

export function NotSentMark() {
  const text = useText();
  return <span className="not-sent-mark">{text("row_not_sent")}</span>;
}
