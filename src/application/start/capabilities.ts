/** What the app needs of the browser, in the words that a user is told when it is missing. */

export async function checkBrowserCapabilities(): Promise<string[]> {
  // Each entry pairs whether the thing is there with the words for it, and only the absent ones
  // are told.
  const interfaces: [boolean, string][] = [
    [window.isSecureContext, "a secure connection (HTTPS)"],
    [Boolean(globalThis.crypto?.subtle), "the Web Crypto API"],
    ["indexedDB" in window, "IndexedDB storage"],
    ["WebSocket" in window, "WebSockets"],
  ];
  const missing = interfaces.filter(([present]) => !present).map(([, name]) => name);
  // Without Web Crypto both curve checks would fail too, and name one cause three times.
  if (missing.length > 0) return missing;
  const curves = await Promise.all([
    canGenerate("Ed25519", ["sign", "verify"]).then((can) =>
      can ? [] : ["Ed25519 signatures in Web Crypto"],
    ),
    canGenerate("X25519", ["deriveBits"]).then((can) => (can ? [] : ["X25519 key agreement in Web Crypto"])),
  ]);
  return curves.flat();
}

/**
 * Whether a curve is supported shows only by trying it. Any failure counts as missing, and the key
 * is thrown away.
 */
async function canGenerate(algorithm: string, usages: KeyUsage[]): Promise<boolean> {
  try {
    await crypto.subtle.generateKey({ name: algorithm }, false, usages);
    return true;
  } catch {
    return false;
  }
}
