/** Says that the service is out of reach. */
import { WifiOff } from "lucide-react";
import { useEngine } from "../../application/state/engine-context";
import { LOST_CONNECTION_TEXTS, useLostConnection } from "../lost-connection";
import "./connection-banner.css";

export function ConnectionBanner() {
  const engine = useEngine();
  const lost = useLostConnection();
  if (!lost) return null;
  return (
    <div className="news-line-item connection-banner" role="status">
      <WifiOff size={16} aria-hidden />
      <span>
        {lost === "offline"
          ? "You're offline. Messages you send go out when you're back."
          : LOST_CONNECTION_TEXTS[lost]}
      </span>
      <button type="button" className="link-button" onClick={() => engine.socket.reconnectNow()}>
        Retry
      </button>
    </div>
  );
}
