/**
 * Some dialogs are translated, others are English. What they share with each other and with the pages, such as "Cancel" and
 * what is wrong, speaks like the dialog that it stands in, so that nobody reads two languages in one.
 */
import { createContext, useContext } from "react";
import { say, type Translate, textFor, useText } from "./text";

/** Outside of dialogs, whatever is there in the user's language helps. */
export const Translated = createContext(true);

const inEnglish: Translate = (key, ...values) => textFor("en", key, ...values);

export function useSharedText(): Translate {
  const text = useText();
  return useContext(Translated) ? text : inEnglish;
}

/** For sentences that come in English from rules, the service or the host. */
export function useSay(): (sentence: string) => string {
  // It draws again with the language.
  useText();
  return useContext(Translated) ? say : asItIs;
}

const asItIs = (sentence: string) => sentence;
