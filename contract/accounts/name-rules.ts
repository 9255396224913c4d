/**
 * What people may call themselves and their places, and when they were born. Page and service ask here alike. Each answers
 * with the sentence for whoever typed it; null when there is nothing to say.
 */
import { foldText } from "../text/searching";
import { isVisibleText, withoutInvisible } from "../text/visible-text";
import { HOUR_MS } from "../time/durations";

/** Marks that change the direction of all that stands behind them, such as the rest of a notice. */
const DIRECTION_MARKS = /[\u061C\u200E\u200F\u202A-\u202E\u2066-\u2069]/;

export function nameProblem(name: string): string | null {
  if (DIRECTION_MARKS.test(name)) {
    return "There is an invisible mark in that name that turns the text around. Type the name anew.";
  }
  return isVisibleText(name) ? null : "Choose a name that people can see.";
}

/** With an "@" before them, these call all at once. */
const CALLS_ALL: ReadonlySet<string> = new Set(["everyone", "here"]);

export function roleNameProblem(name: string): string | null {
  const word = foldText(withoutInvisible(name)).trim().replace(/^@/, "");
  if (CALLS_ALL.has(word)) return `“@${word}” means something else already. Choose another name.`;
  return nameProblem(name);
}

/** Names by which everybody or nobody is called, and those under which somebody could speak for Vantro. */
const RESERVED: ReadonlySet<string> = new Set([
  ...["all", "channel", "deleted", "everyone", "here", "me"],
  ...["admin", "administrator", "moderator", "official", "pipkin", "root", "security"],
  ...["staff", "support", "system", "vantro"],
]);

/** As the service keeps it, of what people type. */
export function bareUsername(typed: string): string {
  return typed.trim().replace(/^@/, "").toLowerCase();
}

/** Of a bare one. */
export function usernameProblem(username: string): string | null {
  if (!/^[a-z0-9._]{2,24}$/.test(username)) {
    return "Usernames have 2 to 24 letters, digits, dots and underscores.";
  }
  const word = username.replace(/[._]/g, "");
  if (word === "") return "A username needs a letter or a digit.";
  return RESERVED.has(word) ? "That username is reserved. Choose another one." : null;
}

const FIRST_YEAR = 1900;
/** Somewhere the next day has begun already. */
const AHEAD_MS = 14 * HOUR_MS;

/** YYYY-MM-DD, or --MM-DD without the year. */
export function birthdayProblem(text: string, now: number): string | null {
  const [isDate, year, month, day] = /^(\d{4}|-)-(\d{2})-(\d{2})$/.exec(text) ?? [];
  if (!isDate) return "Use YYYY-MM-DD, or --MM-DD without the year.";
  // Without a year it may be the 29th of February.
  const date = new Date(`${year === "-" ? "2000" : year}-${month}-${day}T00:00:00Z`);
  if (date.getUTCDate() !== Number(day)) return "That isn't a real date.";
  if (date.getUTCFullYear() >= FIRST_YEAR && date.getTime() <= now + AHEAD_MS) return null;
  return "That can't be the year of your birth. You can also leave the year out.";
}
