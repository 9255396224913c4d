// @vitest-environment node
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import type { Curve } from "./device-keys";
import { loseCurves } from "./testing/missing-curves";

let restore = () => {};

// The module keeps its answer in a variable. Without a reset, and the import inside each test,
// later cases would get the answer of the first.
beforeEach(() => vi.resetModules());
afterEach(() => restore());

const CASES: Curve[][] = [[], ["X25519"], ["Ed25519", "X25519"]];

test.each(CASES.map((missing) => ({ missing })))(
  "adds just the curves that are missing: $missing",
  async ({ missing }) => {
    restore = loseCurves(...missing);
    const { ensureCurveSupport } = await import("./curve-fallback");
    // The order is that of the probes, Ed25519 before X25519, so the cases must list them that way
    // too.
    expect(await ensureCurveSupport()).toEqual(missing);

    const signing = await crypto.subtle.generateKey({ name: "Ed25519" }, false, ["sign", "verify"]);
    const encryption = await crypto.subtle.generateKey({ name: "X25519" }, false, ["deriveBits"]);
    // Keys made by the fallback are no `CryptoKey` instances, which shows who made each one.
    expect((signing as CryptoKeyPair).privateKey instanceof CryptoKey).toBe(!missing.includes("Ed25519"));
    expect((encryption as CryptoKeyPair).privateKey instanceof CryptoKey).toBe(!missing.includes("X25519"));
  },
);

test("the browser is asked once", async () => {
  restore = loseCurves("X25519");
  const { ensureCurveSupport } = await import("./curve-fallback");
  const first = ensureCurveSupport();
  // With the curves back, a second probe would find nothing missing; the same array therefore
  // proves that the first answer was kept.
  restore();
  expect(await ensureCurveSupport()).toBe(await first);
});

test("without a crypto interface there is nothing to add to", async () => {
  vi.stubGlobal("crypto", {});
  const { ensureCurveSupport } = await import("./curve-fallback");
  expect(await ensureCurveSupport()).toEqual([]);
  vi.unstubAllGlobals();
});
