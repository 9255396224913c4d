/** Writing a message: its text, whom it names, what it answers, and what goes with it. */
import { Reply, X } from "lucide-react";
import { useState } from "react";
import type { LocalMessage } from "../../application/messages/local-message";
import { useEngine } from "../../application/state/engine-context";
import { useText } from "../../i18n/text";
import { CharacterMeter } from "../../media/drafts/character-meter";
import { sendWithAttachments } from "../../media/transfers/attachments";
import { FilesToSend } from "./files-to-send";
import { MentionList } from "./mention-suggestions";
import { ComposerNote, hasSlowMode, SlowModeLine } from "./open-notes";
import { PIECES, type VoiceRecording } from "./pieces";
import { type MessageFormProps, useMessageForm } from "./use-message-form";
import { LONGEST_TEXT } from "./use-send-message";
import { VoiceRecorderBar } from "./voice-recorder-bar";
import { WritingRow } from "./writing-row";

export function MessageForm(props: MessageFormProps) {
  const { conversation, replyTo, replyName, onCancelReply, posting } = props;
  const engine = useEngine();
  const [isRecording, setRecording] = useState(false);
  const form = useMessageForm(props, isRecording);
  const { commands, mentions, outgoing, picked, preparation } = form;
  const { running } = preparation;
  const { TransferList, voice } = PIECES;

  const sendVoiceMessage = async ({ blob, mime, durationMs }: VoiceRecording): Promise<boolean> => {
    if (!voice) return false;
    const name = voice.voiceMessageFileName(mime, Date.now());
    const file = {
      name,
      type: mime,
      size: blob.size,
      lastModified: 0,
      source: blob,
      voiceDurationMs: durationMs,
    };
    return outgoing.send(
      (reply) => sendWithAttachments(engine, conversation.id, [file], "", reply),
      "Couldn't send the voice message.",
    );
  };
  return (
    <div className="composer">
      <TransferList conversationId={conversation.id} />
      <div className="composer-lists">
        {commands.list}
        <MentionList mentions={mentions} />
      </div>
      {posting.note && <ComposerNote conversationId={conversation.id} note={posting.note} />}
      {hasSlowMode(conversation) && (
        <SlowModeLine conversation={conversation} lastSentAt={outgoing.lastSentAt} />
      )}
      <div className="composer-box">
        {replyTo && <ReplyLine message={replyTo} name={replyName} onCancel={onCancelReply} />}
        <FilesToSend picked={picked} disabled={running !== null} onRemove={form.removeFile} />
        {isRecording && voice ? (
          <VoiceRecorderBar voice={voice} onSend={sendVoiceMessage} onClose={() => setRecording(false)} />
        ) : (
          <WritingRow {...props} form={form} onRecord={() => setRecording(true)} />
        )}
        <CharacterMeter text={form.text} limit={LONGEST_TEXT} />
        {running && (
          <p className="composer-status" role="status">
            {running.status}
            <button type="button" className="link-button" onClick={running.cancel}>
              Cancel
            </button>
          </p>
        )}
      </div>
    </div>
  );
}

interface ReplyLineProps {
  message: LocalMessage;
  name: string;
  onCancel: () => void;
}

function ReplyLine({ message, name, onCancel }: ReplyLineProps) {
  const text = useText();
  return (
    <div className="composer-reply">
      <Reply className="turns" size={16} aria-hidden />
      <p>
        {text("composer_replying")} <strong dir="auto">{name}</strong>:{" "}
        <bdi>{message.text || text("composer_attachment")}</bdi>
      </p>
      <button type="button" className="icon-button" aria-label="Cancel reply" onClick={onCancel}>
        <X size={16} aria-hidden />
      </button>
    </div>
  );
}
