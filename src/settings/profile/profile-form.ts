/** The rules of the form in which people write about themselves. */
import type { ProfileLink } from "../../application/records/people";
import type { OwnUser } from "../../people/own-user";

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

export type ProfileForm = Record<(typeof TEXTS)[number], string> & { links: readonly ProfileLink[] };

export const MOST_LINKS = 5;
export const SAMPLE_PHONE = "+12025550143";

export function formOf(user: OwnUser): ProfileForm {
  const texts = Object.fromEntries(TEXTS.map((field) => [field, user[field] ?? ""]));
  return { ...(texts as Omit<ProfileForm, "links">), links: user.links };
}

export function checkBirthday(text: string): string | null {
  if (!text.trim()) return null;
  const [, month, day] = /^(?:\d{4}-|--)(\d{2})-(\d{2})$/.exec(text.trim()) ?? [];
  if (!month || !day) return "Use YYYY-MM-DD, or --MM-DD without the year.";
  const isReal = Number(month) >= 1 && Number(month) <= 12 && Number(day) >= 1 && Number(day) <= 31;
  return isReal ? null : "That isn't a real date.";
}

export function checkPhone(text: string): string | null {
  const isNumber = /^\+[1-9]\d{6,14}$/.test(text.replace(/[\s()-]/g, ""));
  return !text.trim() || isNumber ? null : `Start with + and the country code, e.g. ${SAMPLE_PHONE}.`;
}

function checkLinks(links: readonly ProfileLink[]): string | null {
  const isWhole = ({ label, url }: ProfileLink) =>
    label.trim() !== "" && /^https:\/\/\S*\.\S*$/.test(url.trim());
  return links.every(isWhole) ? null : "Each link needs a name and an address starting with https://";
}

export function problemOf({ displayName, birthday, phone, links }: ProfileForm): string | null {
  if (!displayName.trim()) return "Your display name can't be empty.";
  return checkBirthday(birthday) ?? checkPhone(phone) ?? checkLinks(links);
}

export interface OfferedFields {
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
  const textOrNull = (text: string) => text.trim() || null;
  const displayName = form.displayName.trim();
  const username = form.username.trim();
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
