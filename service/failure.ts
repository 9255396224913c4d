import { isDiskFull } from "./store/database";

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

/** What the caller is told of an error; null for one that says nothing to them. */
export function refusalOf(error: unknown): ApiFailure | null {
  if (error instanceof ApiFailure) return error;
  return isDiskFull(error) ? new ApiFailure(507, "storage_full", "The service's storage is full.") : null;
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
