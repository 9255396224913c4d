/** The buttons that stand beside the message that is pointed at, or that has the focus. */
import { Ellipsis, type LucideProps, MessageSquareText, Pencil, SmilePlus } from "lucide-react";
import type { ComponentType, KeyboardEvent, MouseEvent } from "react";
import { react } from "../../application/engine/messages/own-changes";
import type { LocalMessage } from "../../application/messages/local-message";
import { useEngine } from "../../application/state/engine-context";
import { arrowTowards } from "../../application/ui/menus/menu-behaviour";
import { useText } from "../../i18n/text";
import type { ShowMessageDialog } from "../message-dialogs/message-dialog";
import { ForwardDialog } from "../message-menu/handing-on";
import { ForwardArrow, ReplyArrow } from "./arrows";
import { useMessagePlace } from "./message-place";
import { QUICK_REACTIONS } from "./reactions/quick-reactions";
import { hasOwnWords, isAnswerable } from "./text-message";
import "./message-tools.css";

const MOST_REACTIONS = 3;

interface MessageToolsProps {
  message: LocalMessage;
  show: ShowMessageDialog;
  onMore: (button: HTMLElement) => void;
}

export function MessageTools({ message, show, onMore }: MessageToolsProps) {
  const engine = useEngine();
  const text = useText();
  const { rights, reply, openThread, edit, pickReaction } = useMessagePlace();
  const canAnswer = isAnswerable(message);
  return (
    <div className="message-tools">
      <div role="toolbar" aria-label={text("msg_actions")} onKeyDown={moveAlong}>
        {canAnswer && rights.addReactions && (
          <>
            {QUICK_REACTIONS.slice(0, MOST_REACTIONS).map((emoji) => (
              <button
                key={emoji}
                type="button"
                className="icon-button"
                aria-label={`React ${emoji}`}
                title={`React ${emoji}`}
                onClick={() => void react(engine, message, emoji)}
              >
                {emoji}
              </button>
            ))}
            <Tool
              icon={SmilePlus}
              label={text("msg_add_reaction")}
              onClick={(event) => pickReaction(message, event.currentTarget)}
            />
          </>
        )}
        {canAnswer && rights.postNow && reply && (
          <Tool icon={ReplyArrow} label={text("msg_reply")} onClick={() => reply(message)} />
        )}
        {canAnswer && openThread && rights.startThreads && message.threadRootId === null && (
          <Tool
            icon={MessageSquareText}
            label={text("msg_reply_thread")}
            onClick={() => openThread(message)}
          />
        )}
        {hasOwnWords(message) && message.outgoing && rights.postNow && (
          <Tool icon={Pencil} label={text("msg_edit")} onClick={() => edit(message.id)} />
        )}
        <Tool icon={ForwardArrow} label={text("msg_forward")} onClick={() => show(ForwardDialog)} />
        <Tool icon={Ellipsis} label={text("msg_more")} onClick={(event) => onMore(event.currentTarget)} />
      </div>
    </div>
  );
}

function moveAlong(event: KeyboardEvent<HTMLElement>): void {
  const step = { [arrowTowards("start")]: -1, [arrowTowards("end")]: 1 }[event.key];
  if (!step) return;
  event.preventDefault();
  const tools = [...event.currentTarget.querySelectorAll("button")];
  const at = tools.indexOf(event.target as HTMLButtonElement);
  tools[(at + step + tools.length) % tools.length]?.focus();
}

interface ToolProps {
  icon: ComponentType<LucideProps>;
  label: string;
  onClick: (event: MouseEvent<HTMLButtonElement>) => void;
}

function Tool({ icon: Icon, label, onClick }: ToolProps) {
  return (
    <button type="button" className="icon-button" aria-label={label} title={label} onClick={onClick}>
      <Icon size={18} aria-hidden />
    </button>
  );
}
