/*
 * Runs the sealing of texts against throwaway profiles and a shell script that plays the keyring's
 * tool. Each call of `prepareSafeStorage` acts as a new start of the app: it loads the module's
 * one key again, so an older sealed text opens just when the same key comes back. Marker files
 * beside the script, `locked` and `unreachable`, switch its troubles on, while its files `secret`
 * and `calls` show what reached it.
 */
import { chmodSync, existsSync, readdirSync, readFileSync, rmSync, statSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { expect, onTestFinished, test, vi } from "vitest";
import { temporaryFolder } from "../testing/files";
import { prepareSafeStorage, safeStorage } from "./safe-storage";

/** Like the real tool it prints what it finds, without the secret of a locked keyring. */
const SECRET_TOOL = `#!/bin/sh
cd "$(dirname "$0")"
echo "$@" >> calls
[ -e unreachable ] && { echo "no keyring" >&2; exit 1; }
case "$1" in
  store) cat > secret ;;
  search) [ -e secret ] && { echo "[/1]"; [ -e locked ] || echo "secret = $(cat secret)"; } ; exit 0 ;;
esac
`;

function desktopWithKeyring(): string {
  const folder = temporaryFolder({ "secret-tool": SECRET_TOOL });
  chmodSync(join(folder, "secret-tool"), 0o755);
  vi.stubEnv("PATH", `${folder}:${process.env.PATH}`);
  vi.stubEnv("DBUS_SESSION_BUS_ADDRESS", "unix:path=/dev/null");
  onTestFinished(() => void vi.unstubAllEnvs());
  return folder;
}

const contents = (folder: string) =>
  readdirSync(folder).map((name) => readFileSync(join(folder, name), "utf8"));

test("without a keyring the profile keeps its key in a file of its owner", async () => {
  vi.stubEnv("DBUS_SESSION_BUS_ADDRESS", "");
  vi.stubEnv("XDG_RUNTIME_DIR", "/nowhere");
  const profile = temporaryFolder();
  await prepareSafeStorage(profile);
  const sealed = safeStorage.encryptString("grüße 🦔");
  expect(statSync(join(profile, "storage-key.json")).mode & 0o777).toBe(0o600);

  // A keyring that turns up later changes nothing: the profile's file already holds a key, and
  // that one is read again.
  desktopWithKeyring();
  await prepareSafeStorage(profile);
  expect(safeStorage.decryptString(sealed)).toBe("grüße 🦔");
  const damaged = Buffer.from(sealed);
  // The nonce takes 12 bytes and the tag 16, so the last byte belongs to the encrypted text; with
  // one bit flipped the tag no longer fits.
  damaged[damaged.length - 1] = (damaged.at(-1) ?? 0) ^ 1;
  expect(() => safeStorage.decryptString(damaged)).toThrow();
  expect(() => safeStorage.decryptString(Buffer.alloc(5))).toThrow();

  await prepareSafeStorage(temporaryFolder());
  expect(() => safeStorage.decryptString(sealed)).toThrow();
});

// The third text decodes to 5 bytes instead of 32, and the fourth parses but is no record.
test.each(["", '{"key":"c2hvcn', '{"key":"c2hvcnQ="}', "null", null])(
  "a key file with %j in it is replaced, and the new key lasts",
  async (text) => {
    vi.stubEnv("DBUS_SESSION_BUS_ADDRESS", "");
    vi.stubEnv("XDG_RUNTIME_DIR", "/nowhere");
    const logged = vi.spyOn(console, "error").mockReturnValue();
    // Without a text it isn't even a file.
    const profile = temporaryFolder(
      text === null ? { "storage-key.json/file": "" } : { "storage-key.json": text },
    );
    await prepareSafeStorage(profile);
    const sealed = safeStorage.encryptString("token");
    expect(logged).toHaveBeenCalledOnce();
    await prepareSafeStorage(profile);
    expect(safeStorage.decryptString(sealed)).toBe("token");
    expect(logged).toHaveBeenCalledOnce();
    logged.mockRestore();
  },
);

test("the keyring alone holds the key, and what was sealed outlives a locked or missing keyring", async () => {
  const keyring = desktopWithKeyring();
  const profile = temporaryFolder();
  vi.spyOn(console, "error").mockImplementation(() => {});
  await prepareSafeStorage(profile);
  expect(safeStorage.getSelectedStorageBackend()).toBe("gnome_libsecret");
  const sealed = safeStorage.encryptString("token");
  const secret = readFileSync(join(keyring, "secret"), "utf8");
  expect(Buffer.from(secret, "base64")).toHaveLength(32);
  // The script logs its arguments, so this also shows that the key went in by standard input.
  expect([...contents(profile), readFileSync(join(keyring, "calls"), "utf8")].join()).not.toContain(secret);

  // When locked, the search prints an item without its secret; when unreachable, it exits with 1.
  // Neither may lead to a new key, or `sealed` could never be opened again.
  for (const trouble of ["locked", "unreachable"]) {
    const mark = join(keyring, trouble);
    writeFileSync(mark, "");
    await prepareSafeStorage(profile);
    expect(safeStorage.isEncryptionAvailable()).toBe(false);
    expect(() => safeStorage.encryptString("new")).toThrow("not available");
    rmSync(mark);
  }
  await prepareSafeStorage(profile);
  expect(safeStorage.decryptString(sealed)).toBe("token");
});

test("a key that the keyring has lost is replaced", async () => {
  const keyring = desktopWithKeyring();
  const profile = temporaryFolder();
  await prepareSafeStorage(profile);
  // Now the search prints nothing, which counts as a lost key, and a new one is stored under the
  // same name.
  rmSync(join(keyring, "secret"));
  await prepareSafeStorage(profile);
  expect(existsSync(join(keyring, "secret"))).toBe(true);
  expect(safeStorage.decryptString(safeStorage.encryptString("new"))).toBe("new");
});
