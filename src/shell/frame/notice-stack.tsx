/** Short news about what the user has just done, which leave by themselves. */
import { CircleAlert, Info, X } from "lucide-react";
import { useEffect } from "react";
import { dismissNotice } from "../../application/engine/notices";
import { useAppState, useEngine } from "../../application/state/engine-context";
import "./notice-stack.css";

const ERROR_MS = 10_000;
const INFO_MS = 5000;

export function NoticeStack() {
  const engine = useEngine();
  const notices = useAppState((state) => state.notices);
  useEffect(() => {
    const timers = notices.map(({ id, kind }) =>
      setTimeout(() => dismissNotice(engine, id), kind === "error" ? ERROR_MS : INFO_MS),
    );
    return () => timers.forEach(clearTimeout);
  }, [engine, notices]);
  return (
    <div className="notice-stack">
      {notices.map(({ id, kind, text }) => (
        <div
          key={id}
          className="news-line-item notice-stack-item"
          role={kind === "error" ? "alert" : "status"}
        >
          {kind === "error" ? <CircleAlert size={16} aria-hidden /> : <Info size={16} aria-hidden />}
          <span>{text}</span>
          <button
            type="button"
            className="icon-button"
            aria-label="Dismiss"
            onClick={() => dismissNotice(engine, id)}
          >
            <X size={16} aria-hidden />
          </button>
        </div>
      ))}
    </div>
  );
}
