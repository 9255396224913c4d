/*
 * Turns whatever was thrown by a request about tickets into a sentence for the user: a limit with
 * its number first, then a fixed sentence by the error's code, and describeFailure for everything
 * else, including errors that aren't an ApiError.
 */
import { entryOf } from "../../../contract/reading/entry-of";
import { isJsonObject } from "../../../contract/reading/record";
import { ApiError } from "../../application/api/api";
import { describeFailure } from "../../application/readable-error";
import { pluralize } from "../../i18n/pluralize";

const REFUSALS: Readonly<Record<string, string>> = {
  ticket_limit: "You have as many tickets open as this community allows.",
  tickets_off: "This community has turned tickets off.",
  ticket_confirm_required: "Tick the box to say it isn't a bug report, feedback or a suggestion.",
  ticket_closed: "This ticket is already closed.",
  ticket_channel_invalid: "One of the channels can't be used for tickets. Pick another.",
};

/** Why something about a ticket couldn't be done, in words for whoever tried. */
export function ticketErrorText(error: unknown): string {
  const code = error instanceof ApiError ? error.code : "";
  const details = error instanceof ApiError ? error.details : null;
  // The details come from the server in no promised form, so max is used only if it proves to be a
  // number; otherwise the sentence without a number from REFUSALS is shown.
  const most = code === "ticket_limit" && isJsonObject(details) ? details.max : null;
  if (typeof most === "number") {
    return `You can have ${pluralize(most, "ticket")} open here at once. Close one first.`;
  }
  return entryOf(REFUSALS, code) ?? describeFailure(error);
}
