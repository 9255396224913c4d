/** What stands in place of content that isn't there: nothing yet, no connection, or a failure that can be tried again. */
import { CircleAlert, WifiOff } from "lucide-react";
import { type ReactNode, useEffect, useEffectEvent, useRef, useSyncExternalStore } from "react";
import { useSharedText } from "../../i18n/one-language";
import "./empty-state.css";

interface EmptyStateProps {
  /** An icon or the mascot; decoration. */
  picture?: ReactNode;
  title: string;
  text?: string;
  /** What can be done about it. */
  children?: ReactNode;
}

export function EmptyState({ picture, title, text, children }: EmptyStateProps) {
  return (
    <div className="empty-state">
      {picture}
      <strong>{title}</strong>
      {text && <p>{text}</p>}
      {children && <div className="empty-state-actions">{children}</div>}
    </div>
  );
}

interface FailedStateProps {
  /** What couldn't be done, as a sentence. */
  title?: string;
  onRetry: () => void;
}

/** Tries again by itself when the network comes back. */
export function FailedState({ title, onRetry }: FailedStateProps) {
  const text = useSharedText();
  const isOnline = useSyncExternalStore(subscribeConnection, () => navigator.onLine);
  const retry = useEffectEvent(onRetry);
  const wasOnline = useRef(isOnline);
  useEffect(() => {
    if (isOnline && !wasOnline.current) retry();
    wasOnline.current = isOnline;
  }, [isOnline]);
  if (!isOnline) {
    return (
      <div role="status">
        <EmptyState
          picture={<WifiOff size={24} aria-hidden />}
          title={text("state_offline")}
          text={text("state_offline_hint")}
        />
      </div>
    );
  }
  return (
    <div role="alert">
      <EmptyState picture={<CircleAlert size={24} aria-hidden />} title={title ?? text("state_failed")}>
        <button type="button" className="button secondary" onClick={onRetry}>
          {text("desktop_try_again")}
        </button>
      </EmptyState>
    </div>
  );
}

function subscribeConnection(listener: () => void): () => void {
  window.addEventListener("online", listener);
  window.addEventListener("offline", listener);
  return () => {
    window.removeEventListener("online", listener);
    window.removeEventListener("offline", listener);
  };
}
