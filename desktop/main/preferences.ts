/** The desktop app's machine-wide preferences in their file, and the performance profile that follows from them. */
import { readFileSync } from "node:fs";
import type { DesktopPreferences, PerformanceProfile } from "../shared/bridge";
import { DEFAULT_PREFERENCES, validatePreferences } from "../shared/policy";
import { replacePrivateFile } from "./private-file";

const GIB = 1024 ** 3;

export class PreferenceStore {
  #value: DesktopPreferences;

  constructor(private readonly path: string) {
    this.#value = { ...DEFAULT_PREFERENCES, ...readPreferences(path) };
  }

  get value(): DesktopPreferences {
    return this.#value;
  }

  /** Takes over a checked change; when it is refused or can't be written, file and value stay as they were. */
  patch(change: unknown): DesktopPreferences {
    const merged = { ...this.#value, ...validatePreferences(change) };
    replacePrivateFile(this.path, JSON.stringify(merged));
    this.#value = merged;
    return merged;
  }
}

/** One bad entry spoils the whole file: nothing says which of the others still means what it did. */
function readPreferences(path: string): Partial<DesktopPreferences> {
  try {
    return validatePreferences(JSON.parse(readFileSync(path, "utf8")));
  } catch {
    return {};
  }
}

export function performanceProfile(
  memoryBytes: number,
  logicalCpus: number,
  preferences: DesktopPreferences,
): PerformanceProfile {
  const modest = memoryBytes < 9 * GIB || logicalCpus <= 2;
  const economy = preferences.performance === "economy" || (preferences.performance === "auto" && modest);
  return {
    mode: economy ? "economy" : "balanced",
    ramGB: Math.round(memoryBytes / GIB),
    logicalCpus,
    reducedEffects: economy,
    hardwareAcceleration: preferences.hardwareAcceleration,
  };
}
