/** What the host process and the bridge of a page say to each other. */

/** The bridge's global function to the host; only its own world has it. */
export const TO_HOST = "tellHost";
/** The bridge's global function for the host's words. */
export const TO_BRIDGE = "hearHost";

export type BridgeMessage =
  | { kind: "invoke"; id: number; channel: string; values: unknown[] }
  /** The page asks for a window of its own. */
  | { kind: "open"; url: string }
  /** Something may have happened to the window. */
  | { kind: "window"; focused: boolean }
  | { kind: "title"; title: string };

export type HostMessage =
  | { kind: "answer"; id: number; value?: unknown; error?: string }
  | { kind: "send"; channel: string; values: unknown[] }
  /** A box is open over the window, or no longer. */
  | { kind: "block"; blocked: boolean };
