import { afterEach, expect, test, vi } from "vitest";
import { defaultTranslationTarget, TranslationError, translateOnDevice } from "./translate";

const MODEL_UNAVAILABLE =
  "Translation isn't available on this computer right now: its language model couldn't be loaded.";

/** Stands in for the browser's services: a French text, a translator that has to fetch its model first. */
function browserWith({
  language = "fr",
  confidence = 0.9,
  detector = "available",
  pair = "downloadable",
} = {}) {
  // Filled in the order of the `destroy` calls, so tests can check both that and when something
  // was released.
  const released: string[] = [];
  // The spaces around the text show that the result gets trimmed.
  const translate = vi.fn(async (text: string) => ` ${text} in English `);
  const createTranslator = vi.fn(
    async ({ monitor }: { monitor(target: EventTarget): void }): Promise<object> => {
      // The events are sent before `create` resolves, so the listener has to be attached during
      // the call of `monitor`.
      const download = new EventTarget();
      monitor(download);
      for (const loaded of [0.5, 1]) {
        download.dispatchEvent(Object.assign(new Event("downloadprogress"), { loaded }));
      }
      return { translate, destroy: () => released.push("translator") };
    },
  );
  vi.stubGlobal("LanguageDetector", {
    availability: async () => detector,
    create: async () => ({
      detect: async () => [{ detectedLanguage: language, confidence }],
      destroy: () => released.push("detector"),
    }),
  });
  vi.stubGlobal("Translator", { availability: async () => pair, create: createTranslator });
  return { released, translate, createTranslator };
}

afterEach(() => {
  vi.unstubAllGlobals();
});

test("translates, reports the model's download and releases what it made", async () => {
  const { released, createTranslator } = browserWith({ language: "fr-CA" });
  const progress: number[] = [];
  const translated = await translateOnDevice("Bonjour", "en", (fraction) => progress.push(fraction));
  expect(translated).toBe("Bonjour in English");
  // The detected "fr-CA" has lost its region before the pair is made.
  expect(createTranslator.mock.lastCall?.[0]).toMatchObject({ sourceLanguage: "fr", targetLanguage: "en" });
  expect(progress).toEqual([0.5, 1]);
  // The detector goes first: it is released before a translator is asked for.
  expect(released).toEqual(["detector", "translator"]);
});

// 0.39 lies just under the minimum of 0.4, and "en-US" is shortened to "en", which equals the
// target.
test.each([
  [{ detector: "unavailable" }, "This computer can't identify the message's language."],
  [{ confidence: 0.39 }, "Couldn't tell which language this message is in."],
  [{ language: "und" }, "Couldn't tell which language this message is in."],
  [{ language: "en-US" }, "This message is already in that language."],
  [{ pair: "unavailable" }, "Translating from this language isn't available on this computer."],
])("with %j it fails with a sentence for the user", async (browser, message) => {
  browserWith(browser);
  await expect(translateOnDevice("Bonjour", "en")).rejects.toThrow(new TranslationError(message));
});

test("a browser without the services can't translate", async () => {
  await expect(translateOnDevice("Bonjour", "en")).rejects.toThrow(
    "This computer can't translate by itself.",
  );
});

test("an empty translation, a failing service and one that never answers are reported", async () => {
  const { released, translate, createTranslator } = browserWith();
  // Holds for one call only; after it the usual translation is back.
  translate.mockResolvedValueOnce("  ");
  await expect(translateOnDevice("Bonjour", "en")).rejects.toThrow("The translation came back empty.");
  translate.mockRejectedValueOnce(new Error("out of memory"));
  await expect(translateOnDevice("Bonjour", "en")).rejects.toThrow(MODEL_UNAVAILABLE);
  // Both runs failed after the translator was made, and each still released its two objects.
  expect(released).toEqual(["detector", "translator", "detector", "translator"]);
  // This promise never settles, so only the limit of 10 ms for models can end the wait.
  createTranslator.mockReturnValueOnce(new Promise(() => {}));
  const limits = { ask: 1000, model: 10 };
  await expect(translateOnDevice("Bonjour", "en", undefined, limits)).rejects.toThrow(MODEL_UNAVAILABLE);
});

test("before the first translation the user's own language is offered", () => {
  // Without consent the stored target "en" is passed over in favour of the page's language.
  expect(defaultTranslationTarget(false, "en", "zh-TW")).toBe("zh");
  expect(defaultTranslationTarget(false, "en", "bn")).toBe("bn");
  expect(defaultTranslationTarget(false, "bn", "fr")).toBe("en");
  expect(defaultTranslationTarget(true, "bn", "zh-CN")).toBe("bn");
});
