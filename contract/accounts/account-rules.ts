/** What people may type into the account forms, checked before anything is sent. */
const LONGEST_EMAIL = 254;
export const SHORTEST_PASSWORD = 10;
const LONGEST_PASSWORD = 128;
const LONGEST_NAME = 80;

export function normalizeEmail(email: string): string {
  return email.trim().toLowerCase();
}

/** Whether a normalized text can be an address. Addresses are also shown where control characters give orders. */
export function isEmail(address: string): boolean {
  return address.length <= LONGEST_EMAIL && /^[^\s@\p{Cc}]+@[^\s@\p{Cc}]+\.[^\s@\p{Cc}]+$/u.test(address);
}

/** The problem with what was typed, or null; so do the rules below. */
export function validateEmail(email: string): string | null {
  const address = normalizeEmail(email);
  if (!address) return "Enter your email address.";
  return isEmail(address) ? null : "Enter an email address like you@example.com.";
}

export function validatePassword(password: string, email: string): string | null {
  const length = [...password].length;
  if (length < SHORTEST_PASSWORD) return `Use at least ${SHORTEST_PASSWORD} characters.`;
  if (length > LONGEST_PASSWORD) return `Use at most ${LONGEST_PASSWORD} characters.`;
  if (normalizeEmail(password) === normalizeEmail(email)) return "Your password can't be your email address.";
  return null;
}

export function validateDisplayName(name: string): string | null {
  const { length } = [...name.trim()];
  if (length === 0) return "Enter your name.";
  return length > LONGEST_NAME ? `Use at most ${LONGEST_NAME} characters.` : null;
}

/** Enough for its owner to know it again. */
export function maskEmail(email: string): string {
  const at = email.lastIndexOf("@");
  return at > 0 ? `${email.slice(0, 1)}***${email.slice(at)}` : "***";
}

/** A code as it was sent, also when it was typed with spaces or dashes. */
export function digitsOnly(text: string): string {
  return text.replace(/[^0-9]/g, "");
}
