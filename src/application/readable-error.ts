/**
 * A failure whose message is written for people. Every other error's text is for developers, and screens say
 * something of their own in its place.
 */
export class ReadableError extends Error {
  override readonly name: string = "ReadableError";
}

export function errorMessageOr(error: unknown, otherwise: string): string {
  return error instanceof ReadableError && error.message !== "" ? error.message : otherwise;
}
