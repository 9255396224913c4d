/** Short news about what the user has just done, which leave by themselves. */
import { CircleAlert, Info, X } from "lucide-react";
import { useEffect } from "react";
import type { Engine } from "../../application/engine/engine";
import { dismissNotice } from "../../application/engine/notices";
import { sectionOf } from "../../application/lists/conversation-lists";
import { goToMessage } from "../../application/navigation/jump-to-message";
import { navigateTo } from "../../application/navigation/routes";
import type { Notice, UnsentPlace } from "../../application/state/app-state";
import { useAppState, useEngine } from "../../application/state/engine-context";
import { useText } from "../../i18n/text";
import { useShownRoute } from "../shown-route";
import { FailedCallNotice } from "./failed-call-notice";
import { FreshStartNotice } from "./fresh-start-notice";
import "./notice-stack.css";

const ERROR_MS = 10_000;
const INFO_MS = 5000;

export function NoticeStack() {
  const notices = useAppState((state) => state.notices);
  return (
    <div className="notice-stack">
      <FailedCallNotice />
      <FreshStartNotice />
      {notices.map((notice) => (
        <NoticeItem key={notice.id} {...notice} />
      ))}
    </div>
  );
}

function NoticeItem({ id, kind, text, unsent }: Notice) {
  const engine = useEngine();
  const texts = useText();
  const isError = kind === "error";
  const isSeen = useIsSeen(unsent);
  const shownMs = isError ? ERROR_MS : INFO_MS;
  useEffect(() => {
    // Whoever wrote it may have gone for a coffee.
    if (unsent && !isSeen) return;
    const saysItself = isSeen && !unsent?.isChange;
    const timer = setTimeout(() => dismissNotice(engine, id), saysItself ? 0 : shownMs);
    return () => clearTimeout(timer);
  }, [engine, id, unsent, isSeen, shownMs]);
  return (
    <div className="news-line-item notice-stack-item" role={isError ? "alert" : "status"}>
      {isError ? <CircleAlert size={16} aria-hidden /> : <Info size={16} aria-hidden />}
      <span>{text}</span>
      {unsent && (
        <button type="button" className="button secondary small" onClick={() => show(engine, unsent)}>
          {texts("row_not_sent_show")}
        </button>
      )}
      <button
        type="button"
        className="icon-button"
        aria-label="Dismiss"
        onClick={() => dismissNotice(engine, id)}
      >
        <X size={16} aria-hidden />
      </button>
    </div>
  );
}

function show(engine: Engine, { conversationId, messageId }: UnsentPlace): void {
  if (messageId) void goToMessage(engine, conversationId, messageId);
  else navigateTo({ section: sectionOf(engine.state.get().conversations[conversationId]), conversationId });
}

/** The message says by itself that it wasn't sent. */
function useIsSeen(unsent: Notice["unsent"]): boolean {
  const { conversationId, threadRoot } = useShownRoute();
  if (!unsent || unsent.conversationId !== conversationId) return false;
  return unsent.threadRootId === null || unsent.threadRootId === threadRoot;
}
