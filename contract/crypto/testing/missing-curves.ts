/** Makes this process's Web Crypto one that lacks curves, until the returned function is called. */
import type { Curve } from "../device-keys";

export function loseCurves(...missing: Curve[]): () => void {
  const { subtle } = crypto;
  const native = subtle.generateKey;
  const value = async (algorithm: AlgorithmIdentifier, ...rest: unknown[]) => {
    const name = typeof algorithm === "string" ? algorithm : algorithm.name;
    if (missing.some((curve) => curve === name)) {
      throw new DOMException("Unrecognized algorithm name", "NotSupportedError");
    }
    return Reflect.apply(native, subtle, [algorithm, ...rest]);
  };
  Object.defineProperty(subtle, "generateKey", { value, writable: true, configurable: true });
  // The platform's operations stand on the prototype; whatever the object itself has was put there since.
  return () => {
    for (const name of Reflect.ownKeys(subtle)) Reflect.deleteProperty(subtle, name);
  };
}
