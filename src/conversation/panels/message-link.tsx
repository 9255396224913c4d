/** One message in a list: who said it, when, and its first words. It leads to the place where it was said. */
import type { ReactNode } from "react";
import type { LocalMessage } from "../../application/messages/local-message";
import { senderNameOf } from "../../application/messages/sender-name";
import { useAppState } from "../../application/state/engine-context";
import { useMemberDisplayIn } from "../../community/members/member-display";
import { formatListTime, machineTime } from "../../i18n/dates";
import { useText } from "../../i18n/text";
import "./message-link.css";

interface MessageLinkProps {
  message: LocalMessage;
  onOpen: () => void;
  /** The words. */
  children: ReactNode;
  /** A button beside it. */
  tool?: ReactNode;
}

export function MessageLink({ message, onOpen, children, tool }: MessageLinkProps) {
  const text = useText();
  const { conversationId, outgoing } = message;
  const time = message.sortTs;
  const { nicknames } = useMemberDisplayIn(conversationId);
  const name = useAppState(({ users }) => senderNameOf(message, users, nicknames)) || text("react_someone");
  return (
    <li className={tool ? "message-link with-tool" : "message-link"}>
      <button type="button" onClick={onOpen}>
        <small>
          <span dir="auto">{outgoing ? text("react_you") : name}</span> ·{" "}
          <time dateTime={machineTime(time)}>{formatListTime(time)}</time>
        </small>
        <span className="message-link-words" dir="auto">
          {children}
        </span>
      </button>
      {tool}
    </li>
  );
}
