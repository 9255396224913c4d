// @vitest-environment node
import { expect, test } from "vitest";
import { decodeRecoveryKey, encodeRecoveryKey } from "./recovery-key";

/**
 * Writes and reads one seed against a fixed text. Its 32 bytes and 2 check bytes make 272 bits,
 * hence 55 symbols: 13 groups of four and one of three.
 */
const SEED = Uint8Array.from({ length: 32 }, (_, index) => index);
// Worked out by other means than this code.
const TEXT = "AAAS-EA2E-AWDA-QCAK-BJFS-2DJQ-B6JB-CESV-CSLT-NF22-DEPB-YHA7-D2RY-GDJ";

test("a seed is written as people can copy it", async () => {
  expect(await encodeRecoveryKey(SEED)).toBe(TEXT);
  await expect(encodeRecoveryKey(SEED.slice(1))).rejects.toThrow("an identity seed is 32 bytes");
});

// The last symbol carries only two bits of data. J is 01000 and K is 01001, so both give the same
// bytes.
test.each([
  ["as written", TEXT],
  ["in lower case", TEXT.toLowerCase()],
  ["without separators", TEXT.replaceAll("-", "")],
  ["over several lines", TEXT.replaceAll("-", " \r\n ")],
  ["with something after it", `${TEXT}-ABCD`],
  ["with other unused bits at its end", TEXT.replace(/J$/, "K")],
])("reads a key %s", async (_case, text) => {
  expect(await decodeRecoveryKey(text)).toEqual(SEED);
});

// O is skipped as no symbol, which leaves 54 symbols, or 33 whole bytes of the 34 needed. Swapped
// groups keep the length, so the check bytes must catch them.
test.each([
  ["empty", ""],
  ["with a wrong symbol", TEXT.replace("S", "T")],
  ["without its last group", TEXT.replace(/-GDJ$/, "")],
  ["with a look-alike in place of a symbol", TEXT.replace("Q", "O")],
  ["with two groups swapped", TEXT.replace("EA2E-AWDA", "AWDA-EA2E")],
])("refuses a key that is %s", async (_case, text) => {
  expect(await decodeRecoveryKey(text)).toBeNull();
});
