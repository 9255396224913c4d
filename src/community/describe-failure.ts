import { errorMessageOr } from "../application/readable-error";

/** What a screen says of a step that failed: why, where that is known, or else only that it did. */
export function describeWith(otherwise: string): (error: unknown) => string {
  return (error) => errorMessageOr(error, otherwise);
}
