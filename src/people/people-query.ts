/** What a text typed into a search for people is. */

/** Like name:server.example, with or without an "@" before it. */
const FEDERATED_ADDRESS_PATTERN = /^@?[a-z0-9._-]{2,40}:[a-z0-9-]+(?:\.[a-z0-9-]+)+$/i;
const PHONE_PATTERN = /^\+?[\d ().-]{7,20}$/;
const PHONE_MIN_DIGITS = 7;

export function classifyPeopleQuery(text: string): "address" | "phone" | "name" {
  const typed = text.trim();
  if (FEDERATED_ADDRESS_PATTERN.test(typed)) return "address";
  const isPhone = PHONE_PATTERN.test(typed) && typed.replace(/\D/g, "").length >= PHONE_MIN_DIGITS;
  return isPhone ? "phone" : "name";
}

export function normalizeFederatedAddress(text: string): string {
  const address = text.trim().toLowerCase();
  return address.startsWith("@") ? address : `@${address}`;
}
