/** The questions for new members while they are being written. What was never saved has no id. */
import type { OnboardingPrompt, OnboardingSettings } from "../../../contract/communities/onboarding-settings";
import { isVisibleText } from "../../../contract/text/visible-text";
import { keepUnfinished, type RowState } from "../../application/ui/settings/unfinished-rows";

export interface AnswerRow {
  id?: string;
  title: string;
  /**
   * A plain string so that an input can hold it. An empty one means no emoji and is written as
   * null.
   */
  emoji: string;
  roleIds: readonly string[];
  channelIds: readonly string[];
}

export interface QuestionRow {
  id?: string;
  title: string;
  single: boolean;
  required: boolean;
  options: readonly AnswerRow[];
}

export type WrittenPrompt = Omit<QuestionRow, "options"> & {
  options: readonly (Omit<AnswerRow, "emoji"> & { emoji: string | null })[];
};

export const newAnswer = (): AnswerRow => ({ title: "", emoji: "", roleIds: [], channelIds: [] });

/**
 * Starts with one empty answer, so there is a field to type in at once. Until something visible is
 * typed, the question counts as blank.
 */
export const newQuestion = (): QuestionRow => {
  return { title: "", single: true, required: false, options: [newAnswer()] };
};

interface QuestionsDraft {
  enabled: boolean;
  questions: readonly QuestionRow[];
}

/**
 * Turns stored settings into editable rows. Ids are kept, and a missing emoji becomes an empty
 * string.
 */
export function questionsDraft({ enabled, prompts }: OnboardingSettings): QuestionsDraft {
  const rowOf = ({ options, ...prompt }: OnboardingPrompt): QuestionRow => {
    return { ...prompt, options: options.map((option) => ({ ...option, emoji: option.emoji ?? "" })) };
  };
  return { enabled, questions: prompts.map(rowOf) };
}

/**
 * Judges by text alone: a title and a titled answer make it whole, one of the two unfinished. The
 * switches for single and required don't count, so changing only those leaves a question blank.
 */
function questionState({ title, options }: QuestionRow): RowState {
  const isNamed = isVisibleText(title);
  const isAnswered = options.some((answer) => isVisibleText(answer.title));
  if (isNamed && isAnswered) return "whole";
  return isNamed || isAnswered ? "unfinished" : "blank";
}

/**
 * The title alone makes an answer whole. Without it, an emoji, a role or a channel is enough to
 * count as begun and worth keeping.
 */
function answerState({ title, emoji, roleIds, channelIds }: AnswerRow): RowState {
  if (isVisibleText(title)) return "whole";
  return isVisibleText(emoji) || roleIds.length + channelIds.length > 0 ? "unfinished" : "blank";
}

export function unfinishedQuestions(typed: QuestionsDraft, saved: QuestionsDraft): Partial<QuestionsDraft> {
  // Uses the same test as writtenPrompts, so this lists what was sent, in the same order. Pairing
  // by place relies on the saved questions keeping that order: with an untitled question typed
  // before "Why?", the first saved one pairs with "Why?", not with the untitled one.
  const sent = typed.questions.filter((question) => questionState(question) === "whole");
  const known = saved.questions.map((question, place) => {
    // Answers are merged first, inside each saved question, and the questions around them after
    // that. A saved question without a sent partner is merged with an empty list.
    const options = keepUnfinished(sent[place]?.options ?? [], question.options, answerState);
    return { ...question, options };
  });
  return { questions: keepUnfinished(typed.questions, known, questionState) };
}

/** Leaves out what has no title, and questions without an answer. */
export function writtenPrompts(questions: readonly QuestionRow[]): WrittenPrompt[] {
  return questions
    .filter((question) => questionState(question) === "whole")
    .map(({ options, ...question }) => ({
      ...question,
      title: question.title.trim(),
      options: options
        .map((answer) => ({ ...answer, title: answer.title.trim(), emoji: answer.emoji.trim() || null }))
        .filter(({ title }) => isVisibleText(title)),
    }));
}
