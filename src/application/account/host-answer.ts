import { ReadableError } from "../readable-error";

/** The desktop host words its refusals for people, but they reach the page as plain errors. */
export function hostAnswer<Answer>(answer: Promise<Answer>): Promise<Answer> {
  return answer.catch((refusal: unknown) => {
    throw refusal instanceof Error ? new ReadableError(refusal.message, { cause: refusal }) : refusal;
  });
}
