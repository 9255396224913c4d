/**
 * A failure whose message is written for people. Every other error's text is for developers, and screens say
 * something of their own in its place.
 */
export class ReadableError extends Error {
  override readonly name: string = "ReadableError";
}

/** For `catch`: what people can't read becomes a failure that says `otherwise`. */
export function failWith(otherwise: string): (error: unknown) => never {
  return (error) => {
    throw new ReadableError(errorMessageOr(error, otherwise));
  };
}

export function errorMessageOr(error: unknown, otherwise: string): string {
  return error instanceof ReadableError && error.message !== "" ? error.message : otherwise;
}

/** What a screen says of a step that failed: why, where that is known, or else only that it did. */
export function describeWith(otherwise: string): (error: unknown) => string {
  return (error) => errorMessageOr(error, otherwise);
}

/** For steps that have no sentence of their own. */
export const describeFailure = describeWith("That didn't work. Try again.");
