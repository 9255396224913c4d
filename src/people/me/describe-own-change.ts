/*
 * Turns a failed save into the sentence the user reads.
 */
import { errorMessageOr } from "../../application/readable-error";

export function describeOwnChange(error: unknown): string {
  return errorMessageOr(error, "Couldn't save. Check the connection and try again.");
}
