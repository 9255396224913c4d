/** What is said of a bot's state, and of what went wrong with one. */
import { readVideoSource, VIDEO_SITE } from "../../../contract/bots/official/video-source";
import { entryOf } from "../../../contract/reading/entry-of";
import { ApiError } from "../../application/api/api";
import { errorMessageOr } from "../../application/readable-error";
import type { OfferedBot } from "./official-bots-api";

/**
 * Turns the state and the errors of official bots into sentences for people. Errors are looked up
 * by the code of the API's refusal in a table, with a general sentence when there is none. The
 * texts on state all rest on the same two questions, whether a bot is available and for what
 * reason not, where both the service's entry and the community's own bot have a say.
 */
const REFUSALS: Readonly<Record<string, string>> = {
  bot_role_not_givable:
    "One of the reward roles can't be given by a bot: pick a role without admin powers that you can give yourself.",
  official_bot_channel_invalid:
    "One of the channels can't be used: pick a text channel of this community that you can see.",
  official_bot_off: "Turn the bot on first.",
  alerts_unconfigured: "Alerts needs a YouTube API key on this server, so it can't follow channels yet.",
  alerts_source_unknown: `YouTube doesn't know that channel. Paste its link (${VIDEO_SITE}/@name) or its @handle.`,
  conflict: "That YouTube channel already posts in that channel.",
  wordy_not_a_word: "That isn't in the word list. It didn't use a try.",
  wordy_finished: "You've played today's word. A new one comes at 00:00 UTC.",
  limit_reached: "This community is full, so the bot can't join it.",
  banned: "This bot is banned here. Unban it from the member list first.",
  too_large: "That picture is too big: 512 KB at most.",
};

export function describeOfficialBotError(error: unknown): string {
  const code = error instanceof ApiError ? error.code : "";
  // An error that isn't from the API has no code to look up and so falls through to the general
  // words.
  const known = entryOf(REFUSALS, code);
  // The unavailable code isn't in the table: its sentence is merely the fallback handed to
  // errorMessageOr.
  const otherwise =
    code === "official_bot_unavailable" ? "This bot isn't ready yet." : "That didn't work. Try again.";
  return known ?? errorMessageOr(error, otherwise);
}

/** The community may lack what the service has. */
export function isAvailable({ entry, bot }: OfferedBot): boolean {
  // A community that hasn't set the bot up has no bot record, and that doesn't count against it:
  // just an explicit false does.
  return entry.available && bot?.available !== false;
}

/**
 * The community's own reason goes first; the service's is used when the community has none.
 */
function reasonOf({ entry, bot }: OfferedBot): string | null {
  return bot?.unavailableReason ?? entry.unavailableReason;
}

/** Null for a bot that can be had. */
export function officialBotAvailabilityNote(offered: OfferedBot): string | null {
  if (isAvailable(offered)) return null;
  const { name } = offered.entry;
  const reason = reasonOf(offered);
  // Without any reason the bot is taken to be still on its way, not broken. With a reason of "no
  // key" this reads "Alerts isn't available here: no key."
  return reason
    ? `${name} isn't available here: ${reason}.`
    : `${name} is coming soon: it can't be turned on yet.`;
}

export function officialBotStatusText(offered: OfferedBot): string {
  const state = offered.bot?.enabled ? "On" : "Off";
  const missing = reasonOf(offered) ? "Unavailable" : "Coming soon";
  // Being unavailable outweighs the switch: a bot that is enabled but unavailable is never shown
  // as On.
  return `${isAvailable(offered) ? state : missing} · tap for details`;
}

export function displayNameOf({ entry, bot }: OfferedBot): string {
  // The name the community gave goes before the service's own.
  return bot?.look.displayName ?? entry.name;
}

/** The problem with what was typed, or null. */
export function validateYouTubeSource(text: string): string | null {
  // Checked apart, since an empty field needs an instruction and not the remark that it isn't a
  // channel.
  if (!text.trim()) return "Paste the YouTube channel's link or its @handle.";
  // This judges the form of the text. Whether such a channel exists turns out when the server
  // answers, with alerts_source_unknown if not.
  if (readVideoSource(text)) return null;
  return `That isn't a YouTube channel: paste a link like ${VIDEO_SITE}/@name, or an @handle.`;
}
