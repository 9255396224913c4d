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
