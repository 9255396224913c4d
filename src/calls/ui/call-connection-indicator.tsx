/** How good the line to the call's media server is: a sign, and the numbers for whoever points at it or presses it. */
import { Signal, SignalLow, SignalZero } from "lucide-react";
import { useId, useState } from "react";
import { useAppState } from "../../application/state/engine-context";
import type { CallState } from "../call-state";
import "./call-connection-indicator.css";

/** Talking becomes tiresome from here on. */
const LONG_WAY_MS = 300;

type CallConnection = Pick<CallState, "phase" | "media" | "latencyMs" | "participants">;

function isWeak({ media, latencyMs, participants }: CallConnection): boolean {
  const isTooSlow = participants.some(({ isLocal, connectionWeak }) => isLocal && connectionWeak);
  return media === "stalled" || (latencyMs ?? 0) >= LONG_WAY_MS || isTooSlow;
}

function heading(connection: CallConnection): string {
  if (isWeak(connection)) return "Connection needs attention";
  return connection.phase === "connected" ? "Call connected" : "Connecting to call";
}

function latencyText({ phase, latencyMs }: CallConnection): string {
  if (latencyMs !== null) return `${latencyMs} ms`;
  return phase === "connected" ? "Measuring latency…" : "Waiting for connection…";
}

export function CallConnectionIndicator() {
  const [isPinned, setPinned] = useState(false);
  const tip = useId();
  const weak = useAppState(({ call }) => isWeak(call));
  const isConnected = useAppState(({ call }) => call.phase === "connected");
  const title = useAppState(({ call }) => heading(call));
  const latency = useAppState(({ call }) => latencyText(call));
  const path = useAppState(({ call }) => call.path);
  const Sign = weak ? SignalLow : isConnected ? Signal : SignalZero;
  return (
    <span className="call-connection-indicator">
      <button
        type="button"
        className={weak ? "weak" : isConnected ? "good" : undefined}
        aria-label={`${title}, ${latency}`}
        aria-describedby={tip}
        aria-expanded={isPinned}
        onClick={() => setPinned(!isPinned)}
        onBlur={() => setPinned(false)}
        onKeyDown={({ key }) => key === "Escape" && setPinned(false)}
      >
        <Sign size={18} aria-hidden />
      </button>
      <span id={tip} role="tooltip">
        <strong>{title}</strong>
        <b dir="ltr">{latency}</b>
        <small>Round-trip latency to the call server</small>
        {path && <small dir="ltr">{path}</small>}
      </span>
    </span>
  );
}
