/** The sockets of a test's pages. They can fall silent, and hear what the real service would never say. */
import { onTestFinished, vi } from "vitest";

export interface Line {
  /** Nothing gets through any more, and nobody notices. */
  fallSilent(): void;
  hear(data: unknown): void;
}

/** In the order in which they are opened from here on. */
export function watchLines(): Line[] {
  const lines: Line[] = [];
  const Real = globalThis.WebSocket;
  class WatchedSocket extends Real {
    private isSilent = false;
    private readonly heard = new Set<(event: Event) => void>();

    constructor(url: string | URL) {
      super(url);
      lines.push({
        fallSilent: () => {
          this.isSilent = true;
        },
        hear: (data) => {
          for (const listen of this.heard) listen(new MessageEvent("message", { data }));
        },
      });
    }

    override addEventListener(type: string, listener: unknown): void {
      const listen = listener as (event: Event) => void;
      if (type === "message") this.heard.add(listen);
      super.addEventListener(type, (event: Event) => {
        if (!this.isSilent) listen(event);
      });
    }

    override send(data: string): void {
      if (!this.isSilent) super.send(data);
    }
  }
  vi.stubGlobal("WebSocket", WatchedSocket);
  onTestFinished(() => void vi.stubGlobal("WebSocket", Real));
  return lines;
}
