/**
 * Says who is writing at this moment, or else that older messages are still coming in. It always takes its place, so that
 * nothing moves when that begins.
 */
import { LoaderCircle } from "lucide-react";
import { useEffect, useState } from "react";
import type { AppState } from "../../application/state/app-state";
import { shallowEqual, useAppState, useEngine } from "../../application/state/engine-context";
import { useMemberDisplayIn } from "../../community/members/member-display";
import { type Translate, useText } from "../../i18n/text";
import "./typing-line.css";

const LOOK_AGAIN_AFTER = 2000;

export function ConversationTyping({ conversationId }: { conversationId: string }) {
  const { userId } = useEngine().device;
  const typing = useAppState((state) => state.typing[conversationId]);
  const [now, setNow] = useState(Date.now);
  useEffect(() => {
    if (!typing) return;
    const timer = setInterval(() => setNow(Date.now()), LOOK_AGAIN_AFTER);
    return () => clearInterval(timer);
  }, [typing]);
  const someone = useText()("react_someone");
  const { nicknames } = useMemberDisplayIn(conversationId);
  const nameOf = ({ users }: AppState, id: string) => nicknames.get(id) || users[id]?.displayName || someone;
  const names = useAppState(
    (state) => typingNow(typing, userId, now).map((id) => nameOf(state, id)),
    shallowEqual,
  );
  const isRestoring = useAppState(({ history }) => history.status === "running");
  return names.length === 0 && isRestoring ? <RestoringLine /> : <TypingLine names={names} />;
}

function RestoringLine() {
  const text = useText();
  return (
    <div className="typing-line" role="status">
      <LoaderCircle className="forms-spinner" size={14} aria-hidden />
      <span className="typing-line-names">{text("conv_restoring")}</span>
    </div>
  );
}

function typingNow(typing: AppState["typing"][string] = new Map(), ownId: string, now: number): string[] {
  return [...typing].filter(([id, until]) => id !== ownId && until > now).map(([id]) => id);
}

function TypingLine({ names }: { names: readonly string[] }) {
  const text = useText();
  const sentence = typingSentence(text, names);
  const [first, second] = names;
  return (
    <div className="typing-line" aria-live="polite" title={sentence || undefined}>
      {first !== undefined && (
        <>
          <span className="visually-hidden">{sentence}</span>
          <span className="typing-line-dots" aria-hidden>
            <i />
            <i />
            <i />
          </span>
          <span className="typing-line-names" aria-hidden>
            <strong dir="auto">{first}</strong>
            {names.length > 2 && ","} {names.length === 2 && `${text("pipkin_and")} `}
            {second !== undefined && <strong dir="auto">{second}</strong>}
            {names.length > 2 && ` ${text("pipkin_others", { n: names.length - 2 })}`}
          </span>
          <span className="typing-line-verb" aria-hidden>
            {text(names.length === 1 ? "pipkin_one" : "pipkin_many")}…
          </span>
        </>
      )}
    </div>
  );
}

function typingSentence(text: Translate, names: readonly string[]): string {
  const [a, b] = names;
  if (a === undefined) return "";
  if (b === undefined) return text("typing_one", { a });
  return names.length === 2
    ? text("typing_two", { a, b })
    : text("typing_many", { a, b, n: names.length - 2 });
}
