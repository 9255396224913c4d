/** Asks whoever has this device whether somebody else may take its keys from the account. */
import { useEffect, useState } from "react";
import { MINUTE_MS } from "../../../../contract/time/durations";
import { formatEnd } from "../../../i18n/dates";
import { useSay } from "../../../i18n/one-language";
import { useText } from "../../../i18n/text";
import type { ApiOwner } from "../../api/api";
import { freshStartQuestion } from "../../api/fresh-start-api";
import { useAction } from "../../ui/data/action";
import { authErrorText } from "../auth-error-text";
import type { DeviceRecord } from "./device-record";
import "./fresh-start-question.css";

interface FreshStartQuestionProps {
  engine: ApiOwner & { readonly device: DeviceRecord };
  /** Changes when the account's devices do. Without it, nobody tells this device, which asks each minute. */
  revision?: number;
}

/**
 * Two states choose what is shown: a set `until` shows the question, otherwise `refused` shows the
 * notice, otherwise nothing. The question wins when both are set, so a new one replaces a notice
 * that is still open.
 */
export function FreshStartQuestion({ engine, revision }: FreshStartQuestionProps) {
  const text = useText();
  const say = useSay();
  const { base } = engine.api;
  const { device } = engine;
  const [until, setUntil] = useState<number | null>(null);
  const [refused, setRefused] = useState(false);
  const action = useAction(authErrorText);

  useEffect(() => {
    let isLeft = false;
    const ask = async () => {
      // What it can't learn now, it learns the next time; what became of the device, its engine finds out.
      const asked = await freshStartQuestion(base, device).catch(() => undefined);
      // A failed request gives undefined and leaves the banner as it is, while an answer without a
      // question gives null and removes it. An answer that arrives after the clean-up is dropped,
      // so it can't overwrite what a later run has set.
      if (!isLeft && asked !== undefined) setUntil(asked?.until ?? null);
    };
    void ask();
    // A given revision, even 0, needs no timer, because its change runs the effect again.
    const timer = revision === undefined ? setInterval(ask, MINUTE_MS) : undefined;
    return () => {
      isLeft = true;
      clearInterval(timer);
    };
  }, [base, device, revision]);

  const answer = (given: "refuse" | "allow") =>
    action.run(async () => {
      // The states change only after the service has taken the answer. If the request fails, the
      // question stays, with its buttons, and can be answered again.
      await freshStartQuestion(base, device, given);
      setUntil(null);
      setRefused(given === "refuse");
    });

  if (until === null && !refused) return null;
  return (
    <section className="fresh-start-question banner warning" role="alert">
      {until === null ? (
        <>
          <span>{text("afresh_was_refused")}</span>
          <button type="button" className="button secondary small" onClick={() => setRefused(false)}>
            {text("common_close")}
          </button>
        </>
      ) : (
        <>
          <span>{text("afresh_question", { time: formatEnd(until) })}</span>
          <button
            type="button"
            className="button small"
            disabled={action.busy}
            onClick={() => answer("refuse")}
          >
            {text("afresh_refuse")}
          </button>
          <button
            type="button"
            className="button secondary small"
            disabled={action.busy}
            onClick={() => answer("allow")}
          >
            {text("afresh_is_me")}
          </button>
          {action.error && <strong>{say(action.error)}</strong>}
        </>
      )}
    </section>
  );
}
