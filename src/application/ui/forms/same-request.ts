/** For what must be made only once, also when the answer to the first attempt was lost. */
import { useRef } from "react";
import { newRequestId } from "../../api/request-id";

/** The request's id stays the same until it has succeeded, or something else is wanted. */
export function useSameRequest() {
  const last = useRef({ wanted: "", id: "" });
  return async <Answer>(wanted: object, ask: (requestId: string) => Promise<Answer>): Promise<Answer> => {
    const text = JSON.stringify(wanted);
    if (last.current.wanted !== text) last.current = { wanted: text, id: newRequestId() };
    const answer = await ask(last.current.id);
    last.current = { wanted: "", id: "" };
    return answer;
  };
}
