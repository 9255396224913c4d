// @vitest-environment node
import "fake-indexeddb/auto";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import type { SessionTokens } from "../../../desktop/shared/bridge";
import { LocalStore } from "../storage/local-store";
import { TokenVault } from "./token-vault";

/**
 * Both tokens contain "secret", so one search finds either of them in stored bytes. The expiry
 * times are long past, and load returns the tokens all the same.
 */
const TOKENS: SessionTokens = {
  accessToken: "access-secret",
  accessTokenExpiresAt: 1,
  refreshToken: "refresh-secret",
  refreshTokenExpiresAt: 2,
  sessionId: "ses_1",
};

let store: LocalStore;
let vault: TokenVault;

beforeEach(async () => {
  // Without vantroDesktop on the window the vault keeps the tokens in the browser. A random
  // database name gives each test an empty store.
  vi.stubGlobal("window", {});
  store = await LocalStore.open(crypto.randomUUID());
  vault = new TokenVault(store);
});
afterEach(() => store.close());

/** A host that seals by turning the text around. */
function inDesktopApp() {
  // Turning twice restores the text, while a text that was never sealed comes out as broken JSON
  // and makes openSession reject.
  const turn = (text: string) => [...text].reverse().join("");
  const sealSession = vi.fn(async (tokens: SessionTokens) => turn(JSON.stringify(tokens)));
  const openSession = async (sealed: string) => JSON.parse(turn(sealed));
  vi.stubGlobal("window", { vantroDesktop: { sealSession, openSession } });
  return sealSession;
}

test("in a browser the tokens are stored encrypted, under a key that can't leave it", async () => {
  await vault.save(TOKENS);
  const { data } = (await store.getValue("accountTokens")) as { data: Uint8Array };
  // The decoder replaces invalid bytes instead of throwing, so encrypted data can be searched as
  // text.
  expect(new TextDecoder().decode(data)).not.toContain("secret");
  const key = (await store.getValue("accountTokenKey")) as CryptoKey;
  expect(key.extractable).toBe(false);
  // A second vault on the same store has to read what was stored, not what the first one
  // remembers.
  expect(await new TokenVault(store).load()).toEqual(TOKENS);

  await vault.clear();
  expect(await vault.load()).toBeNull();
  await vault.save(TOKENS);
  expect(await vault.load()).toEqual(TOKENS);
});

test("tokens that were tampered with, or whose key is gone, count as missing", async () => {
  await vault.save(TOKENS);
  const stored = (await store.getValue("accountTokens")) as { iv: Uint8Array; data: Uint8Array };
  // Another IV makes decryption fail, which load reports as null instead of throwing.
  await store.setValue("accountTokens", { ...stored, iv: new Uint8Array(12) });
  expect(await vault.load()).toBeNull();
  await store.setValue("accountTokens", stored);
  // With the old record back the tokens load again, so the failed attempt didn't cost the key.
  expect(await vault.load()).toEqual(TOKENS);
  await store.deleteValue("accountTokenKey");
  expect(await vault.load()).toBeNull();
});

test("in the desktop app the host seals them, and the browser's copy goes", async () => {
  await vault.save(TOKENS);
  const sealSession = inDesktopApp();
  // The vault from beforeEach notices the host now, and tokens saved in the browser aren't carried
  // over.
  expect(await vault.load()).toBeNull();
  await vault.save(TOKENS);
  expect(await vault.load()).toEqual(TOKENS);
  expect(await store.getValue("accountTokens")).toBeUndefined();
  expect(await store.getValue("accountTokenKey")).toBeUndefined();

  await store.setValue("desktopSealedTokens", "something else");
  expect(await vault.load()).toBeNull();
  // Load turns a failure into null, but save passes it on, so the caller learns that nothing was
  // sealed.
  sealSession.mockRejectedValueOnce(new Error("OS secure storage is unavailable."));
  await expect(vault.save(TOKENS)).rejects.toThrow("OS secure storage is unavailable.");
});
