/** The foot of a conversation and of a thread: the field in which messages are written, or why there is none. */
import { type ReactNode, useRef, useState } from "react";
import type { Conversation } from "../../../contract/conversations/conversation-records";
import type { PostingHold } from "../../application/messages/posting-rules";
import { RulesAgreeBar } from "../../discovery/rules/rules-agree-bar";
import { useRulesChannel } from "../../discovery/rules/rules-api";
import { ClosedComposer } from "./closed-composer";
import { ComposerHoldBar, LockedNote } from "./closed-notes";
import { MessageForm } from "./message-form";
import { usePostingAbilities } from "./posting-abilities";
import { type SendShared, ShareDialog, type ShareKind } from "./share-dialog";
import type { MessageFormProps } from "./use-message-form";
import "./composer.css";

export type ComposerProps = Omit<MessageFormProps, "posting" | "sharing">;

export function Composer(props: ComposerProps) {
  const { conversation, threadRoot } = props;
  const posting = usePostingAbilities(conversation);
  const note = useClosedNote(conversation, posting.hold);
  const [shared, setShared] = useState<ShareKind | null>(null);
  const send = useRef<SendShared>(null);
  return (
    <>
      {note ? (
        <ClosedComposer conversationId={conversation.id} threadRoot={threadRoot}>
          {note}
        </ClosedComposer>
      ) : (
        <MessageForm
          {...props}
          key={threadRoot ?? conversation.id}
          posting={posting}
          sharing={{ open: setShared, send }}
        />
      )}
      {shared && <ShareDialog kind={shared} send={send} onClose={() => setShared(null)} />}
    </>
  );
}

/** Null where the user may write. */
function useClosedNote(conversation: Conversation, hold: PostingHold | null): ReactNode {
  const { type, orgId, archived, canPost } = conversation;
  const mustAgree = useRulesChannel(orgId)?.mustAgree;
  if (type === "CHANNEL" && orgId !== null && !archived) {
    if (mustAgree) return <RulesAgreeBar orgId={orgId} />;
    if (hold) return <ComposerHoldBar hold={hold} orgId={orgId} />;
  }
  return canPost ? null : <LockedNote conversation={conversation} />;
}
