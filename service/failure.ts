/** A refusal that the caller is meant to read: it becomes the service's error body. */
export class ApiFailure extends Error {
  override readonly name = "ApiFailure";

  constructor(
    readonly status: number,
    readonly code: string,
    message: string,
    readonly details?: unknown,
    /** Seconds until the same request may succeed. */
    readonly retryAfter?: number,
  ) {
    super(message);
  }
}

/** Null in place of a refusal: for whoever only has to know whether somebody may. */
export function unlessRefused<T>(ask: () => T): T | null {
  try {
    return ask();
  } catch (error) {
    if (error instanceof ApiFailure) return null;
    throw error;
  }
}
