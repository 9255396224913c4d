/** The buttons that stand beside the message that is pointed at, or that has the focus. */
import { Ellipsis, type LucideProps, MessageSquareText, Pencil, SmilePlus } from "lucide-react";
import type { ComponentType, KeyboardEvent, MouseEvent } from "react";
import { react } from "../../application/engine/messages/own-changes";
import type { LocalMessage } from "../../application/messages/local-message";
import { useEngine } from "../../application/state/engine-context";
import { stopsIn } from "../../application/ui/keys/focus-stops";
import { arrowTowards } from "../../application/ui/menus/menu-behaviour";
import { useText } from "../../i18n/text";
import type { ShowMessageDialog } from "../message-dialogs/message-dialog";
import { ForwardDialog } from "../message-menu/handing-on";
import { ForwardArrow, ReplyArrow } from "./arrows";
import { useMessagePlace } from "./message-place";
import { QUICK_REACTIONS } from "./reactions/quick-reactions";
import { isAnswerable, takesWords } from "./text-message";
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
    // Under a pointer at rest they come with the message.
    <div ref={placeTools} className="message-tools" aria-live="off">
      <div role="toolbar" aria-label={text("msg_actions")} onKeyDown={moveAlong}>
        {canAnswer && rights.addReactions && (
          <>
            {QUICK_REACTIONS.slice(0, MOST_REACTIONS).map((emoji) => (
              <button
                key={emoji}
                type="button"
                className="icon-button message-tools-quick"
                aria-label={`React ${emoji}`}
                title={`React ${emoji}`}
                onClick={({ detail }) => detail > 1 || void react(engine, message, emoji)}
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
        {takesWords(message) && message.outgoing && rights.postNow && (
          <Tool
            icon={Pencil}
            label={text("msg_edit")}
            onClick={({ currentTarget, detail }) => {
              // The tools go as the field comes. Whoever works by keys is led back to the message.
              if (detail === 0) currentTarget.closest("article")?.focus();
              edit(message.id);
            }}
          />
        )}
        <Tool icon={ForwardArrow} label={text("msg_forward")} onClick={() => show(ForwardDialog)} />
        <Tool icon={Ellipsis} label={text("msg_more")} onClick={(event) => onMore(event.currentTarget)} />
      </div>
    </div>
  );
}

const GAP = 16;
/** A line is higher than its letters. */
const SLACK = 4;

/**
 * Above the message they cover the end of the one before, and would be pressed in place of that one's. Most leave room on
 * their first line: behind the words, or before them where one's own stand at the end.
 */
function placeTools(tools: HTMLElement | null): void {
  const body = tools?.parentElement?.querySelector(".message-row-body");
  const bar = tools?.firstElementChild;
  if (!body || !bar) return;
  tools.classList.add("beside");
  const { left, right, bottom, width } = bar.getBoundingClientRect();
  const firstLine = contentBoxes(body).filter(({ top }) => top < bottom - SLACK);
  const start = Math.min(...firstLine.map((box) => box.left)) - GAP;
  const end = Math.max(...firstLine.map((box) => box.right)) + GAP;
  if (end < left || start > right) return;
  const line = body.getBoundingClientRect();
  const isMirrored = getComputedStyle(body).direction === "rtl";
  const room = isMirrored ? line.right - end : start - line.left;
  if (room < width) tools.classList.remove("beside");
  else tools.style.translate = `${isMirrored ? end - left : start - right}px`;
}

/** Of the words and pictures themselves: what is around them takes the whole line. */
function contentBoxes(body: Element): DOMRect[] {
  const boxes: DOMRect[] = [];
  const walker = document.createTreeWalker(body, NodeFilter.SHOW_TEXT);
  const words = document.createRange();
  while (walker.nextNode()) {
    words.selectNode(walker.currentNode);
    boxes.push(...words.getClientRects());
  }
  const pictures = [...body.querySelectorAll("img, video, canvas")];
  return [...boxes, ...pictures.map((element) => element.getBoundingClientRect())];
}

function moveAlong(event: KeyboardEvent<HTMLElement>): void {
  const step = { [arrowTowards("start")]: -1, [arrowTowards("end")]: 1 }[event.key];
  if (!step) return;
  event.preventDefault();
  const tools = stopsIn(event.currentTarget);
  const at = tools.indexOf(event.target as HTMLElement);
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
