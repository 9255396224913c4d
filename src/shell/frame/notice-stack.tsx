/** Short news about what the user has just done, which leave by themselves. */
import { CircleAlert, Info, X } from "lucide-react";
import { useEffect } from "react";
import { dismissNotice } from "../../application/engine/notices";
import type { Notice } from "../../application/state/app-state";
import { useAppState, useEngine } from "../../application/state/engine-context";
import "./notice-stack.css";

const ERROR_MS = 10_000;
const INFO_MS = 5000;

export function NoticeStack() {
  const notices = useAppState((state) => state.notices);
  return (
    <div className="notice-stack">
      {notices.map((notice) => (
        <NoticeItem key={notice.id} {...notice} />
      ))}
    </div>
  );
}

function NoticeItem({ id, kind, text }: Notice) {
  const engine = useEngine();
  const isError = kind === "error";
  useEffect(() => {
    const timer = setTimeout(() => dismissNotice(engine, id), isError ? ERROR_MS : INFO_MS);
    return () => clearTimeout(timer);
  }, [engine, id, isError]);
  return (
    <div className="news-line-item notice-stack-item" role={isError ? "alert" : "status"}>
      {isError ? <CircleAlert size={16} aria-hidden /> : <Info size={16} aria-hidden />}
      <span>{text}</span>
      <button
        type="button"
        className="icon-button"
        data-repeated
        aria-label="Dismiss"
        onClick={() => dismissNotice(engine, id)}
      >
        <X size={16} aria-hidden />
      </button>
    </div>
  );
}
