/**
 * The fixed texts that keep one use of a key from being taken for another. Each has a single role and is part
 * of what has been signed, sealed or derived: whoever changes one locks people out of their data and devices.
 */

/** Begins the header of every message envelope; people read it in a message's details. */
export const ENVELOPE_LABEL = "Vantro envelope v1";
/** Binds a content key that is wrapped to a device. */
export const ENVELOPE_KEY_INFO = `${ENVELOPE_LABEL} content key`;

/** Begins what an account's identity key signs for each of its devices. */
export const DEVICE_CERT_LABEL = "vantro-device-cert-v1";
/** Begins what a device signs to sign in or to be enrolled. */
export const AUTH_PROOF_LABEL = "vantro-auth-proof-v1";
/** Signed and checked at once to see whether a seed belongs to an identity key; it never leaves the device. */
export const SEED_CHECK_TEXT = "vantro-seed-check-v1";

/** Binds the identity seed that a phone seals for a new device. */
export const PAIRING_INFO = "vantro-pairing-seed-v1";
/** Begins what binds a key backup to its account and identity. */
export const KEY_BACKUP_LABEL = "vantro-key-backup-v1";

/** Salt of the keys that seal and tag the message history. */
export const HISTORY_KEY_SALT = "vantro-history-keys-v1";
/** Begins what binds a sealed history item to its user and tag. */
export const HISTORY_ITEM_LABEL = "vantro-history-item-v1";

/** Salt of the key that seals reminders. */
export const REMINDERS_KEY_SALT = "vantro-reminders-key-v1";
/** Begins what binds a sealed reminder to its user and id. */
export const REMINDER_LABEL = "vantro-reminder-v1";

/** Begins what binds the stored state snapshot to its version and user. */
export const SNAPSHOT_LABEL = "vantro-snapshot";

/** Begins the additional data of each chunk of a large attachment: 15 bytes. */
export const CHUNK_AAD_LABEL = "vantro-chunk-v1";
/** Binds the sealed key of a file whose upload can be resumed: 19 bytes. */
export const TRANSFER_KEY_LABEL = "vantro-transfer-key";

/** Salt of the short code by which people in a call compare its key. */
export const CALL_VERIFICATION_LABEL = "vantro-call-check-v1";
