/** Makes sure that the page's Web Crypto knows the two curves that all keys here are made on. */
import type { Curve } from "./device-keys";

const PROBED_USAGES: [Curve, KeyUsage[]][] = [
  ["Ed25519", ["sign", "verify"]],
  ["X25519", ["deriveBits"]],
];

let support: Promise<Curve[]> | undefined;

/**
 * Adds what the browser lacks and answers which curves those were. It must be done before the first key is made:
 * how keys are stored is decided by what the browser could do then.
 */
export function ensureCurveSupport(): Promise<Curve[]> {
  support ??= addMissingCurves();
  return support;
}

async function addMissingCurves(): Promise<Curve[]> {
  // A page without a secure context has no `subtle`, whatever the types say.
  const subtle: SubtleCrypto | undefined = globalThis.crypto?.subtle;
  if (!subtle) return [];
  const missing: Curve[] = [];
  for (const [curve, usages] of PROBED_USAGES) {
    if (!(await canGenerate(subtle, curve, usages))) missing.push(curve);
  }
  if (missing.length > 0) {
    // Hardly any browser needs the curve library, so the others don't load it.
    const { installCurveFallback } = await import("./curve-layer");
    installCurveFallback(subtle, missing);
  }
  return missing;
}

async function canGenerate(subtle: SubtleCrypto, curve: Curve, usages: KeyUsage[]): Promise<boolean> {
  try {
    await subtle.generateKey({ name: curve }, false, usages);
    return true;
  } catch {
    return false;
  }
}
