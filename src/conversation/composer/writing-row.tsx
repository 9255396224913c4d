/** The text field between what can be added to it and the button that sends it. */
import { ArrowUp, AtSign, Mic } from "lucide-react";
import { type KeyboardEvent, useEffect, useImperativeHandle, useRef, useState } from "react";
import { usePreferences } from "../../application/preferences/prefs";
import { useText } from "../../i18n/text";
import { pickVoiceRecordingMime } from "../../media/voice/voice-rules";
import { AttachMenu } from "./attach-menu";
import { ExpressionButtons } from "./expression-buttons";
import { MessageField } from "./message-field";
import { typeInto } from "./type-into";
import type { MessageForm, MessageFormProps } from "./use-message-form";
import { useStrayWords } from "./use-stray-words";

/** So long after it was drawn, nobody can have seen what stands in the field. */
const UNSEEN_MS = 300;

interface WritingRowProps extends MessageFormProps {
  form: MessageForm;
  onRecord: () => void;
}

export function WritingRow(props: WritingRowProps) {
  const { conversation, title, replyTo, onCancelReply, threadRoot, posting, sharing, form } = props;
  const { type } = conversation;
  const { abilities } = posting;
  const { field, text, writing, outgoing, mentions, commands } = form;
  const texts = useText();
  const { enterToSend } = usePreferences();
  const isTall = useOwnRow(field, text);
  useStrayWords(field, { conversationId: conversation.id, threadRoot: threadRoot ?? null });

  useImperativeHandle(sharing.send, () => (rich) => {
    field.current?.focus();
    void outgoing.sendRich(rich);
  });
  /** What stood there when the field got the focus, and when that was drawn. */
  const came = useRef({ text, drawnAt: 0 });
  const pressKey = (event: KeyboardEvent) => {
    if (commands.takeKey(event) || mentions.takeKey(event)) return;
    if (event.key === "Escape" && replyTo) {
      event.preventDefault();
      onCancelReply();
    } else if (event.key === "Enter" && !event.shiftKey && (enterToSend || event.ctrlKey || event.metaKey)) {
      event.preventDefault();
      // Held down or pressed twice, the key that has led here sends no draft.
      const isDraft = text !== "" && text === came.current.text;
      const isStray = isDraft && event.timeStamp - came.current.drawnAt < UNSEEN_MS;
      if (!event.repeat && !isStray) void form.sendComposerMessage();
    }
  };
  const mentionSomeone = () => {
    const { length } = text;
    if (field.current) typeInto(field.current, /\S$/.test(text) ? " @" : "@", length, length);
  };
  const name = type === "CHANNEL" ? `#${title}` : title;
  return (
    <div className={isTall ? "composer-row tall" : "composer-row"}>
      <AttachMenu abilities={abilities} onFiles={form.addFiles} onShare={sharing.open} />
      <MessageField
        field={field}
        label={threadRoot ? "Reply in thread" : `Message ${title}`}
        placeholder={threadRoot ? texts("composer_thread") : texts("composer_message", { name })}
        value={text}
        enterToSend={enterToSend}
        mentions={mentions}
        commands={commands}
        onValue={form.handleComposerInput}
        onFocus={() => {
          const now = { text, drawnAt: Number.POSITIVE_INFINITY };
          came.current = now;
          requestAnimationFrame(() => setTimeout(() => (now.drawnAt = performance.now())));
        }}
        onKeyDown={pressKey}
        onLeave={form.leave}
        onFiles={form.addFiles}
      />
      {type !== "DM" && (
        <button type="button" className="icon-button" aria-label="Mention someone" onClick={mentionSomeone}>
          <AtSign size={20} aria-hidden />
        </button>
      )}
      <ExpressionButtons
        conversation={conversation}
        abilities={abilities}
        field={field}
        writing={writing}
        outgoing={outgoing}
      />
      <GoButton {...props} />
    </div>
  );
}

/** Whether the text field has a row of its own: from the text's second line on, until the text is gone. */
function useOwnRow(field: MessageForm["field"], text: string): boolean {
  const [isTall, setTall] = useState(false);
  if (isTall && !text) setTall(false);
  useEffect(() => {
    const { current } = field;
    if (!current) return;
    const observer = new ResizeObserver(() => {
      if (current.clientHeight > 2 * Number.parseFloat(getComputedStyle(current).lineHeight)) setTall(true);
    });
    observer.observe(current);
    return () => observer.disconnect();
  }, [field]);
  return isTall;
}

/** Sends; with nothing to send, it records where voice messages may be sent. */
function GoButton({ posting, threadRoot, form, onRecord }: WritingRowProps) {
  const { field, text, picked } = form;
  const texts = useText();
  const { enterToSend } = usePreferences();
  const isEmpty = !text.trim() && picked.files.length === 0;
  const mayRecord = posting.abilities.voice && !threadRoot && pickVoiceRecordingMime() !== null;
  // Two buttons: one that turned into the other would fade from colour to colour with each message that is sent.
  if (isEmpty && mayRecord) {
    return (
      <button
        key="record"
        type="button"
        className="icon-button"
        aria-label={texts("composer_voice")}
        onClick={onRecord}
      >
        <Mic size={20} aria-hidden />
      </button>
    );
  }
  const send = () => {
    field.current?.focus();
    void form.sendComposerMessage();
  };
  return (
    <button
      key="send"
      type="button"
      className="icon-button go"
      aria-label={texts("composer_send")}
      title={enterToSend ? "Send (Enter) · Shift+Enter for a new line" : "Send (Ctrl+Enter)"}
      disabled={isEmpty}
      // The focus stays in the text field, and the keyboard of a phone open.
      onMouseDown={(event) => event.preventDefault()}
      onClick={send}
    >
      <ArrowUp size={20} aria-hidden />
    </button>
  );
}
