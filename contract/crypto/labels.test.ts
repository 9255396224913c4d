// @vitest-environment node
import { expect, test } from "vitest";
import { utf8 } from "./bytes";
import * as labels from "./labels";

// Pins the value of each exported label, since a changed one no longer matches what was sealed or
// signed with it. Spreading the module turns its exports into a plain object, so a label that is
// added or removed fails here too until the list follows.
test("the labels are what was signed, sealed and derived with", () => {
  // Never mend this list to fit the code: stored keys, backups and other devices hold to it.
  expect({ ...labels }).toEqual({
    ENVELOPE_LABEL: "Vantro envelope v1",
    ENVELOPE_KEY_INFO: "Vantro envelope v1 content key",
    DEVICE_CERT_LABEL: "vantro-device-cert-v1",
    AUTH_PROOF_LABEL: "vantro-auth-proof-v1",
    SEED_CHECK_TEXT: "vantro-seed-check-v1",
    PAIRING_INFO: "vantro-pairing-seed-v1",
    KEY_BACKUP_LABEL: "vantro-key-backup-v1",
    HISTORY_KEY_SALT: "vantro-history-keys-v1",
    HISTORY_ITEM_LABEL: "vantro-history-item-v1",
    REMINDERS_KEY_SALT: "vantro-reminders-key-v1",
    REMINDER_LABEL: "vantro-reminder-v1",
    SNAPSHOT_LABEL: "vantro-snapshot",
    CHUNK_AAD_LABEL: "vantro-chunk-v1",
    TRANSFER_KEY_LABEL: "vantro-transfer-key",
    CALL_VERIFICATION_LABEL: "vantro-call-check-v1",
  });
});

// Lengths are counted in UTF-8 bytes, not characters, because the layouts are made of bytes; a
// label with an accented letter would come out longer than it looks.
test("labels that stand in fixed layouts have their lengths", () => {
  expect(utf8(labels.CHUNK_AAD_LABEL)).toHaveLength(15);
  expect(utf8(labels.TRANSFER_KEY_LABEL)).toHaveLength(19);
  expect(utf8(labels.CALL_VERIFICATION_LABEL)).toHaveLength(20);
});
