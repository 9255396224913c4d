import { ApiFailure } from "../../failure";

/** The same for one that was deleted, that never was, and that isn't for this person's eyes. */
export function messageGone(): ApiFailure {
  return new ApiFailure(404, "message_not_found", "That message is no longer available.");
}
