/** Writing a message: its text, whom it names, what it answers, and what goes with it. */
import { Reply, X } from "lucide-react";
import { useState } from "react";
import { LONGEST_TEXT } from "../../../contract/messages/message-payload";
import type { LocalMessage } from "../../application/messages/local-message";
import { quotedWords } from "../../application/messages/message-preview";
import { useEngine } from "../../application/state/engine-context";
import { useText } from "../../i18n/text";
import { getTransferManager } from "../../media/transfers/transfer-manager";
import type { VoiceRecording } from "../../media/voice/voice-recorder";
import { voiceMessageFileName } from "../../media/voice/voice-rules";
import { CharacterMeter } from "./character-meter";
import { FilesToSend } from "./files/files-to-send";
import { TransferList } from "./files/transfer-list";
import { MentionList } from "./mentions/mention-suggestions";
import { ComposerNote, hasSlowMode, SlowModeLine } from "./open-notes";
import { type MessageFormProps, useMessageForm } from "./use-message-form";
import { useVoiceDraft } from "./voice-drafts";
import { VoiceRecorderBar } from "./voice-recorder-bar";
import { WritingRow } from "./writing-row";

export function MessageForm(props: MessageFormProps) {
  const { conversation, replyTo, replyName, onCancelReply, posting } = props;
  const engine = useEngine();
  const voice = useVoiceDraft(conversation.id);
  const [isRecorderOpen, setRecorderOpen] = useState(false);
  const isRecording = !props.threadRoot && (isRecorderOpen || voice.draft !== null);
  const form = useMessageForm(props);
  const { commands, mentions, outgoing, picked } = form;

  const sendVoiceMessage = async (recording: VoiceRecording): Promise<boolean> => {
    const { blob, mime, durationMs } = recording;
    const file = {
      name: voiceMessageFileName(mime, Date.now()),
      type: mime,
      size: blob.size,
      lastModified: 0,
      source: blob,
      voiceDurationMs: durationMs,
    };
    return outgoing.send(
      (reply) =>
        getTransferManager(engine).start(conversation.id, [file], "", reply, (outcome) => {
          if (outcome === "cancelled") voice.giveBack(recording);
        }),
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
        <FilesToSend picked={picked} />
        {isRecording ? (
          <VoiceRecorderBar {...voice} onSend={sendVoiceMessage} onClose={() => setRecorderOpen(false)} />
        ) : (
          <WritingRow {...props} form={form} onRecord={() => setRecorderOpen(true)} />
        )}
        <CharacterMeter text={form.text} limit={LONGEST_TEXT} />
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
        <bdi>{quotedWords(message) || text("composer_attachment")}</bdi>
      </p>
      <button type="button" className="icon-button" aria-label="Cancel reply" onClick={onCancel}>
        <X size={16} aria-hidden />
      </button>
    </div>
  );
}
