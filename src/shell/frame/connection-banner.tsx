/** Says that the service is out of reach, once that lasts longer than a blink. */
import { WifiOff } from "lucide-react";
import { useEffect, useState } from "react";
import { useAppState, useEngine } from "../../application/state/engine-context";
import { CONNECTION_TEXTS } from "../connection-texts";
import "./connection-banner.css";

const SHOWN_AFTER = 1500;

export function ConnectionBanner() {
  const engine = useEngine();
  const connection = useAppState((state) => state.connection);
  const [hasLasted, setHasLasted] = useState(false);
  useEffect(() => {
    if (connection === "online") {
      setHasLasted(false);
      return;
    }
    const timer = setTimeout(() => setHasLasted(true), SHOWN_AFTER);
    return () => clearTimeout(timer);
  }, [connection]);
  if (connection === "online" || !hasLasted) return null;
  return (
    <div className="connection-banner" role="status">
      <WifiOff size={16} aria-hidden />
      <span>
        {connection === "offline"
          ? "You're offline. Messages you send go out when you're back."
          : CONNECTION_TEXTS[connection]}
      </span>
      <button type="button" className="button secondary small" onClick={() => engine.socket.reconnectNow()}>
        Retry
      </button>
    </div>
  );
}
