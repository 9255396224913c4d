/** What signing out would cost beyond what the service keeps, as a sentence to go with what else is said. */
import { useEffect, useState } from "react";
import { pluralize } from "../../i18n/pluralize";
import type { Engine } from "../engine/engine";
import { unsentMessages } from "../engine/messages/keep-waiting";

/** Empty when nothing waits. It is looked up whenever the question is put. */
export function useUnsentNote(engine: Engine, isAsking: boolean): string {
  const [count, setCount] = useState(0);
  useEffect(() => {
    if (isAsking) void unsentMessages(engine).then(({ length }) => setCount(length));
  }, [engine, isAsking]);
  if (count === 0) return "";
  const messages = pluralize(count, "message that hasn't", "messages that haven't");
  return ` ${messages} been sent yet would be lost.`;
}
