/** What the call's screens show, and how. */
import type { Engine } from "../application/engine/engine";
import { callManager } from "./call-manager";

/** Shows a participant's camera. Answers how to take the picture off the element again. */
export function attachVideo(engine: Engine, identity: string, element: HTMLVideoElement): () => void {
  return callManager(engine).session?.attachVideo(identity, element) ?? (() => {});
}

/** The same for a shared screen. */
export function attachShare(engine: Engine, key: string, element: HTMLVideoElement): () => void {
  return callManager(engine).session?.attachShare(key, element) ?? (() => {});
}

export function setMinimized(engine: Engine, minimized: boolean): void {
  callManager(engine).patch({ minimized });
}

export function dismissFailure(engine: Engine): void {
  callManager(engine).patch({ failure: null });
}

/** Of a call that goes on, an error tells as little as a notice once it has been read. */
export function dismissCallNotice(engine: Engine): void {
  callManager(engine).patch({ notice: null, error: null });
}
