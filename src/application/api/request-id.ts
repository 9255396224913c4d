/** Sent with what must not happen twice, so that a repeated request is told from a second one. */
export function newRequestId(): string {
  return crypto.randomUUID();
}
