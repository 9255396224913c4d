/*
 * Registers a question with the navigation for as long as the component is mounted, and renders
 * its dialog. The question is limited to moves that leave the page while something holds it.
 */
import { type ReactNode, useEffect } from "react";
import { askBeforeLeaving } from "../navigation/leaving";
import { isPageHeld } from "../navigation/page-hold";
import { useLeaveQuestion } from "../ui/dialogs/unsaved-changes";

const WORDS = {
  title: "Leave without sending?",
  text: "Something here, such as a recording or chosen files, hasn't been sent or saved, and would be lost.",
  stay: "Stay here",
  leave: "Leave",
};

/** Comes before another account takes the page. */
export function UnsentQuestion(): ReactNode {
  const { ask, ui } = useLeaveQuestion(WORDS);
  useEffect(() => askBeforeLeaving(ask, (isPageLeft) => isPageLeft && isPageHeld()), [ask]);
  return ui;
}
