/** The host's end of the requests that pages send through their bridge. */
import type { IpcMain, IpcMainInvokeEvent } from "electron";

type Handler = (event: IpcMainInvokeEvent, ...values: unknown[]) => unknown;

const handlers = new Map<string, Handler>();

export const ipcMain: Pick<IpcMain, "handle"> = {
  handle(channel, handler) {
    // Without this check `Map.set` would silently replace the first handler.
    if (handlers.has(channel)) {
      throw new Error(`Attempted to register a second handler for '${channel}'`);
    }
    handlers.set(channel, handler);
  },
};

/**
 * A handler that is missing, throws or rejects becomes an `error` in the answer. The `await`
 * inside the `try` is what catches rejections; returning the bare promise would let them escape.
 */
export async function answerRequest(
  event: IpcMainInvokeEvent,
  channel: string,
  values: unknown[],
): Promise<{ value: unknown } | { error: string }> {
  try {
    const handler = handlers.get(channel);
    if (!handler) throw new Error(`No handler registered for '${channel}'`);
    return { value: await handler(event, ...values) };
  } catch (error) {
    return { error: `Error invoking remote method '${channel}': ${error}` };
  }
}
