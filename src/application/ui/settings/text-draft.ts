/** A single text that several people may be changing at once, such as the name of something. */
import { type Draft, useDraft } from "./use-draft";

interface TextSource {
  /** The last that the page knows of it; empty where there is none. */
  stored: string;
  load: () => Promise<string>;
  save: (text: string) => Promise<unknown>;
  /** Says in words what went wrong. It must stay the same function. */
  describe?: (failure: unknown) => string;
}

const read = (text: string) => ({ text });

export function useTextDraft({ save, ...source }: TextSource): Draft<{ text: string }> {
  return useDraft({
    ...source,
    read,
    looksFirst: true,
    save: async ({ text }) => {
      await save(text);
      return text;
    },
  });
}
