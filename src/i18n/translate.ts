/** Translates a message with the browser's own models, so that its text never leaves the device. */
import type { UiLanguage } from "./language";

/**
 * These codes are compared with a detected language that has lost its region, so they carry none
 * either: "zh", not "zh-CN".
 */
export const TRANSLATION_TARGETS = [
  { code: "en", label: "English" },
  { code: "zh", label: "中文（简体）" },
  { code: "bn", label: "বাংলা" },
] as const;

export type TranslationTarget = (typeof TRANSLATION_TARGETS)[number]["code"];

/** Its message is a finished sentence for the user. */
export class TranslationError extends Error {}

/**
 * Exactly 0.4 is enough. A result without a confidence counts as 0 and is refused.
 */
const MIN_DETECTION_CONFIDENCE = 0.4;
/**
 * For the quick questions: availability and detection. Translating itself runs under the longer
 * limit for models.
 */
const TRANSLATION_ASK_TIMEOUT_MS = 15_000;
/** Making a model may first download it. */
const TRANSLATION_MODEL_TIMEOUT_MS = 120_000;
/**
 * Shown for a step that takes too long and for an error that the browser's services throw,
 * whichever step it was.
 */
const MODEL_UNAVAILABLE_TEXT =
  "Translation isn't available on this computer right now: its language model couldn't be loaded.";

interface LanguagePair {
  sourceLanguage: string;
  targetLanguage: string;
}

interface DownloadMonitor {
  addEventListener(type: "downloadprogress", listener: (event: { loaded: number }) => void): void;
}

/**
 * Only the first result of `detect` is looked at. Both of its fields may be missing, and either
 * gap leads to a refusal.
 */
interface Detector {
  detect(text: string): Promise<readonly { detectedLanguage?: string; confidence?: number }[]>;
  destroy(): void;
}

interface BuiltInTranslator {
  translate(text: string): Promise<string>;
  destroy(): void;
}

/** TypeScript's own library doesn't know these two services of the browser yet. */
interface TranslationServices {
  /**
   * Only the answer "unavailable" stops a translation. Others, such as "downloadable", go on to
   * `create`.
   */
  LanguageDetector: { availability(): Promise<string>; create(): Promise<Detector> };
  Translator: {
    availability(pair: LanguagePair): Promise<string>;
    create(options: LanguagePair & { monitor(monitor: DownloadMonitor): void }): Promise<BuiltInTranslator>;
  };
}

/**
 * Milliseconds for each single step, not for the whole. With the defaults, detection may take 15 +
 * 120 + 15 seconds and translation 15 + 120 + 120, so 405 seconds in all.
 */
interface Limits {
  ask: number;
  model: number;
}

function translationServices(): TranslationServices | null {
  // Both are needed, because the source language has to be detected first. They are looked up anew
  // on each call.
  const { LanguageDetector, Translator } = globalThis as Partial<TranslationServices>;
  return LanguageDetector && Translator ? { LanguageDetector, Translator } : null;
}

export function onDeviceTranslationAvailable(): boolean {
  // Tells only that the services exist. Whether they can handle a certain language shows during a
  // translation.
  return translationServices() !== null;
}

/** The target to offer first: the last one used, and before the first translation the user's own language. */
export function defaultTranslationTarget(
  consent: boolean,
  target: TranslationTarget,
  language: UiLanguage,
): TranslationTarget {
  if (consent) return target;
  // "zh-CN" and "zh-TW" share the one Chinese target. A language without a target, such as "fr",
  // gets English.
  if (language.startsWith("zh")) return "zh";
  return language === "bn" ? "bn" : "en";
}

/** Reports the download of a language model as a fraction, and fails only with a `TranslationError`. */
export async function translateOnDevice(
  text: string,
  target: TranslationTarget,
  onProgress?: (fraction: number) => void,
  limits: Limits = { ask: TRANSLATION_ASK_TIMEOUT_MS, model: TRANSLATION_MODEL_TIMEOUT_MS },
): Promise<string> {
  const services = translationServices();
  if (!services) throw new TranslationError("This computer can't translate by itself.");
  const source = await detectLanguage(services, text, limits);
  // Checked before the pair is used, so that no translator is made for a text already in the
  // target language.
  if (source === target) throw new TranslationError("This message is already in that language.");
  const pair = { sourceLanguage: source, targetLanguage: target };
  return translatePair(services, text, pair, limits, onProgress);
}

async function detectLanguage(
  { LanguageDetector }: TranslationServices,
  text: string,
  limits: Limits,
): Promise<string> {
  const availability = await withTranslationTimeout(limits.ask, () => LanguageDetector.availability());
  if (availability === "unavailable") {
    throw new TranslationError("This computer can't identify the message's language.");
  }
  // Made outside the `try`: if this fails, there is no detector to destroy.
  const detector = await withTranslationTimeout(limits.model, () => LanguageDetector.create());
  try {
    const [best] = await withTranslationTimeout(limits.ask, () => detector.detect(text));
    // "fr-CA" becomes "fr". An empty result list leaves `best` undefined, and the chain then gives
    // undefined.
    const language = best?.detectedLanguage?.split(/[-_]/)[0]?.toLowerCase();
    // "und" is the standard code for an undetermined language.
    if (!language || language === "und" || (best?.confidence ?? 0) < MIN_DETECTION_CONFIDENCE) {
      throw new TranslationError("Couldn't tell which language this message is in.");
    }
    return language;
  } finally {
    detector.destroy();
  }
}

async function translatePair(
  { Translator }: TranslationServices,
  text: string,
  pair: LanguagePair,
  limits: Limits,
  onProgress?: (fraction: number) => void,
): Promise<string> {
  const availability = await withTranslationTimeout(limits.ask, () => Translator.availability(pair));
  if (availability === "unavailable") {
    throw new TranslationError("Translating from this language isn't available on this computer.");
  }
  // Handed to `create`, because a download reports its progress before the translator exists.
  const monitor = (download: DownloadMonitor) =>
    download.addEventListener("downloadprogress", ({ loaded }) => onProgress?.(loaded));
  const translator = await withTranslationTimeout(limits.model, () =>
    Translator.create({ ...pair, monitor }),
  );
  try {
    const translated = await withTranslationTimeout(limits.model, () => translator.translate(text));
    // Thrown inside the `try`, so the translator is still released. A text of nothing but spaces
    // counts as empty.
    if (!translated.trim()) throw new TranslationError("The translation came back empty.");
    return translated.trim();
  } finally {
    translator.destroy();
  }
}

/** The browser can't be made to give up a step; its late answer is simply not waited for. */
async function withTranslationTimeout<Result>(limit: number, step: () => Promise<Result>): Promise<Result> {
  // Set at once, since a promise runs its executor synchronously; the limit therefore starts
  // before the step does.
  let timer: ReturnType<typeof setTimeout> | undefined;
  const timeout = new Promise<never>((_, reject) => {
    timer = setTimeout(() => reject(new TranslationError(MODEL_UNAVAILABLE_TEXT)), limit);
  });
  try {
    // The step is called inside the `try`, so an error thrown before it returns a promise is
    // handled like a rejection.
    return await Promise.race([step(), timeout]);
  } catch (error) {
    // The timeout's own error passes unchanged. Others are wrapped, with the original kept as the
    // cause, which gives callers a single type to handle.
    if (error instanceof TranslationError) throw error;
    throw new TranslationError(MODEL_UNAVAILABLE_TEXT, { cause: error });
  } finally {
    // Without this, the timer of a finished step would run on until its limit.
    clearTimeout(timer);
  }
}
