/** What the account's own pages ask of the service, beside the requests that signing in shares with them. */
import * as v from "valibot";
import { orNull, record } from "../../../contract/reading/record";
import type { SocialProvider } from "../../application/account/social/social-sign-in";
import type { ApiOwner } from "../../application/api/api";
import { path } from "../../application/api/path";

/**
 * Describes the answer at run time; the type of the same name is derived from it, so a field is
 * added in one place. TypeScript keeps values and types apart, which lets both share the name.
 */
const TotpStatus = record({
  /** The server can turn two-step sign-in on. */
  available: v.boolean(),
  enabled: v.boolean(),
  enabledAt: orNull(v.number()),
  backupCodesLeft: v.number(),
});
export type TotpStatus = v.InferOutput<typeof TotpStatus>;

/**
 * Both fields carry the secret: the uri has it as a parameter.
 */
const TotpSetup = record({ secret: v.string(), uri: v.string() });
export type TotpSetup = v.InferOutput<typeof TotpSetup>;

const BackupCodes = record({ backupCodes: v.array(v.string()) });

/**
 * Like the other readers here, needs only something that owns an api and hands over the schema by
 * which the answer is read.
 */
export function totpStatus({ api }: ApiOwner) {
  return api.json("GET", "/v2/account/totp", TotpStatus);
}

/**
 * Only prepares: two-step sign-in is on after totpEnable has sent a code made from this secret.
 */
export function totpSetup({ api }: ApiOwner, password: string) {
  return api.json("POST", "/v2/account/totp/setup", TotpSetup, { body: { password } });
}

/**
 * Takes the list out of its wrapper, so the caller gets the backup codes themselves.
 */
export async function totpEnable({ api }: ApiOwner, code: string): Promise<readonly string[]> {
  return (await api.json("POST", "/v2/account/totp/enable", BackupCodes, { body: { code } })).backupCodes;
}

/**
 * Needs both proofs, unlike the setup, which takes the password alone. No answer is read, so there
 * is no schema.
 */
export function totpDisable({ api }: ApiOwner, password: string, code: string): Promise<void> {
  return api.call("POST", "/v2/account/totp/disable", { body: { password, code } });
}

/** The address comes back masked: it isn't the account's yet. */
const EmailChange = record({ email: v.string(), expiresAt: v.number() });
const ChangedEmail = record({ email: v.string() });

/**
 * First of two steps. The password is given here and not again: the confirmation sends only the
 * code.
 */
export function emailChangeStart({ api }: ApiOwner, password: string, newEmail: string) {
  return api.json("POST", "/v2/account/email", EmailChange, { body: { password, newEmail } });
}

/** Answers the account's new address. */
export async function emailChangeConfirm({ api }: ApiOwner, code: string): Promise<string> {
  return (await api.json("POST", "/v2/account/email/confirm", ChangedEmail, { body: { code } })).email;
}

const SignInIdentities = record({
  /** The account has an e-mail password as well. */
  password: v.boolean(),
  identities: v.array(record({ provider: v.string(), email: orNull(v.string()), connectedAt: v.number() })),
  /** Those that the server offers for signing in. */
  providers: v.array(v.string()),
});
export type SignInIdentities = v.InferOutput<typeof SignInIdentities>;

/**
 * Tells apart what the account is connected to, in identities, from what could be connected, in
 * providers.
 */
export function signInIdentities({ api }: ApiOwner) {
  return api.json("GET", "/v2/account/identities", SignInIdentities);
}

export function disconnectProvider(
  { api }: ApiOwner,
  provider: SocialProvider,
  password: string,
  totpCode: string,
): Promise<void> {
  // An empty string becomes undefined, and JSON leaves such a field out. With no password and the
  // code "123456", the body holds totpCode alone.
  const body = { password: password || undefined, totpCode: totpCode || undefined };
  return api.call("DELETE", path`/v2/account/identities/${provider}`, { body });
}

/** In order of what they take away. */
export const STANDING_LEVELS = ["good", "limited", "very_limited", "suspended"] as const;

/**
 * A level that isn't in the list is read as "good", so an unknown word doesn't make the whole
 * answer unreadable. A request that fails is another matter: it yields no standing at all.
 */
const AccountStanding = record({
  level: v.fallback(v.picklist(STANDING_LEVELS), "good"),
  warnings: v.array(
    record({ id: v.string(), reason: v.string(), createdAt: v.number(), expiresAt: v.number() }),
  ),
});
export type AccountStanding = v.InferOutput<typeof AccountStanding>;

export function accountStanding({ api }: ApiOwner) {
  return api.json("GET", "/v2/account/standing", AccountStanding);
}

/**
 * The status is any string and not a fixed choice, so a status that this client doesn't know can
 * still be read.
 */
const BugReport = record({
  id: v.string(),
  summary: v.string(),
  details: v.string(),
  page: orNull(v.string()),
  status: v.string(),
  staffNote: orNull(v.string()),
  createdAt: v.number(),
  updatedAt: v.number(),
});
export type BugReport = v.InferOutput<typeof BugReport>;

const BugReports = record({ reports: v.array(BugReport), bugHunter: v.boolean() });
/**
 * A new report comes back in the same shape as those in the list, only wrapped in a field of its
 * own.
 */
const SentBugReport = record({ report: BugReport });

export function bugReports({ api }: ApiOwner) {
  return api.json("GET", "/v1/bug-reports", BugReports);
}

/**
 * Answers the report as the server has stored it, with the id, status and times that the caller
 * couldn't fill in.
 */
export async function reportBug(
  { api }: ApiOwner,
  report: { summary: string; details: string; page: string; client: string },
): Promise<BugReport> {
  return (await api.json("POST", "/v1/bug-reports", SentBugReport, { body: report })).report;
}
