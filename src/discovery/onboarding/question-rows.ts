/** The questions for new members while they are being written. What was never saved has no id. */
import type { OnboardingPrompt, OnboardingSettings } from "./onboarding-settings";

export interface AnswerRow {
  id?: string;
  title: string;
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

export const newQuestion = (): QuestionRow => {
  return { title: "", single: true, required: false, options: [newAnswer()] };
};

export interface QuestionsDraft {
  enabled: boolean;
  questions: readonly QuestionRow[];
}

export function questionsDraft({ enabled, prompts }: OnboardingSettings): QuestionsDraft {
  const rowOf = ({ options, ...prompt }: OnboardingPrompt): QuestionRow => {
    return { ...prompt, options: options.map((option) => ({ ...option, emoji: option.emoji ?? "" })) };
  };
  return { enabled, questions: prompts.map(rowOf) };
}

/** Leaves out what has no title, and questions without an answer. */
export function writtenPrompts(questions: readonly QuestionRow[]): WrittenPrompt[] {
  return questions.flatMap(({ title, options, ...question }) => {
    const answers = options.flatMap((answer) => {
      const { title: answerTitle, emoji } = answer;
      return answerTitle.trim()
        ? [{ ...answer, title: answerTitle.trim(), emoji: emoji.trim() || null }]
        : [];
    });
    return title.trim() && answers.length > 0 ? [{ ...question, title: title.trim(), options: answers }] : [];
  });
}
