/** The rules of the form in which people write about themselves. */
import {
  bareUsername,
  birthdayProblem,
  nameProblem,
  usernameProblem,
} from "../../../contract/accounts/name-rules";
import type { ProfileLink } from "../../../contract/people/people-records";
import { isVisibleText } from "../../../contract/text/visible-text";
import type { OwnUser } from "../../people/own-user";

/**
 * Both the `ProfileForm` type and `formOf` are built from this list, so a text field added here
 * appears in both.
 */
const TEXTS = [
  "displayName",
  "username",
  "firstName",
  "lastName",
  "pronouns",
  "statusText",
  "aboutMe",
  "birthday",
  "phone",
] as const;

/**
 * Checked with `nameProblem`; the username has rules of its own.
 */
const NAMES = ["displayName", "firstName", "lastName"] as const;

export type ProfileForm = Record<(typeof TEXTS)[number], string> & { links: readonly ProfileLink[] };

export const MOST_LINKS = 5;
export const SAMPLE_PHONE = "+12025550143";

/**
 * Inputs need a string, so null and missing values become empty texts. `changesOf` turns blank
 * optional texts back into null.
 */
export function formOf(user: OwnUser): ProfileForm {
  const texts = Object.fromEntries(TEXTS.map((field) => [field, user[field] ?? ""]));
  return { ...(texts as Omit<ProfileForm, "links">), links: user.links };
}

/**
 * Spaces, brackets and hyphens are ignored; what remains must be + and 7 to 15 digits, the first
 * not 0. "+49 (30) 123-4567" becomes "+49301234567", which has 11 digits and passes. Blank text
 * passes too.
 */
export function checkPhone(text: string): string | null {
  const isNumber = /^\+[1-9]\d{6,14}$/.test(text.replace(/[\s()-]/g, ""));
  return !text.trim() || isNumber ? null : `Start with + and the country code, e.g. ${SAMPLE_PHONE}.`;
}

function checkLinks(links: readonly ProfileLink[]): string | null {
  const isWhole = ({ label, url }: ProfileLink) =>
    isVisibleText(label) && /^https:\/\/\S*\.\S*$/.test(url.trim());
  return links.every(isWhole) ? null : "Each link needs a name and an address starting with https://";
}

/** Names that the user has had for long may be older than the rules. */
export function problemOf(form: ProfileForm, saved: OwnUser, now = Date.now()): string | null {
  // Checked even when unchanged, unlike the other name rules.
  if (!form.displayName.trim()) return "Your display name can't be empty.";
  const birthday = form.birthday.trim();
  // The first problem found wins, so the user reads one message at a time.
  return (
    checkNames(form, saved) ??
    (birthday ? birthdayProblem(birthday, now) : null) ??
    checkPhone(form.phone) ??
    checkLinks(form.links)
  );
}

function checkNames(form: ProfileForm, saved: OwnUser): string | null {
  // A saved null counts as empty, so an untouched empty field isn't new.
  const isNew = (field: (typeof NAMES)[number] | "username") => form[field].trim() !== (saved[field] ?? "");
  const names = NAMES.filter(isNew).map((field) => form[field].trim());
  // Names that were emptied are left out, so a last name can be removed.
  const problem = names.filter(Boolean).map(nameProblem).find(Boolean) ?? null;
  return problem ?? (isNew("username") ? usernameProblem(bareUsername(form.username)) : null);
}

interface OfferedFields {
  hasPronouns: boolean;
  /** Also the text about oneself. */
  hasLinks: boolean;
}

/** Fields that this service doesn't offer aren't sent, so that they stay as they are. */
export function changesOf(
  form: ProfileForm,
  saved: OwnUser,
  { hasPronouns, hasLinks }: OfferedFields,
): object {
  // Blank text is sent as null.
  const textOrNull = (text: string) => text.trim() || null;
  const displayName = form.displayName.trim();
  const username = form.username.trim();
  // Spreading `false` adds no key, so a field whose condition fails is absent from the request
  // instead of null. The two names at the end are compared with the saved ones, and an unchanged
  // one is left out.
  return {
    ...(saved.profileRevision !== undefined && { baseProfileRevision: saved.profileRevision }),
    statusText: textOrNull(form.statusText),
    firstName: textOrNull(form.firstName),
    lastName: textOrNull(form.lastName),
    birthday: textOrNull(form.birthday),
    phone: textOrNull(form.phone),
    ...(hasPronouns && { pronouns: textOrNull(form.pronouns) }),
    ...(hasLinks && {
      aboutMe: textOrNull(form.aboutMe),
      links: form.links.map(({ label, url }) => ({ label: label.trim(), url: url.trim() })),
    }),
    ...(username !== saved.username && { username }),
    ...(displayName !== saved.displayName && { displayName }),
  };
}
