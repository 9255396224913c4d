/** All that a message is made of while it is written, for the parts of the form to show and to change. */
import { type RefObject, useEffect, useEffectEvent, useLayoutEffect, useRef } from "react";
import type { Conversation } from "../../../contract/conversations/conversation-records";
import { setTyping } from "../../application/engine/connection/typing";
import type { LocalMessage } from "../../application/messages/local-message";
import { useEngine } from "../../application/state/engine-context";
import { type Commands, useCommands } from "./commands";
import { type PickedFiles, usePickedFiles } from "./files/picked-files";
import { type Mentions, useMentions } from "./mentions/mention-suggestions";
import type { MentionableRole } from "./mentions/mentions";
import type { PostingAbilities } from "./posting-abilities";
import type { Sharing } from "./share-dialog";
import { typeInto } from "./type-into";
import { type Outgoing, useOutgoing } from "./use-outgoing";
import { useSendMessage } from "./use-send-message";
import { useTypedEmoji } from "./use-typed-emoji";
import { useWriting, type Writing } from "./writing";

export interface MessageFormProps {
  conversation: Conversation;
  title: string;
  /** The message that is answered. */
  replyTo: LocalMessage | null;
  /** Who wrote it. */
  replyName: string;
  onCancelReply: () => void;
  /** The first message of the thread that this composer belongs to. */
  threadRoot?: string;
  /** Files that were dropped on the screen, until they are taken. */
  dropped?: readonly File[];
  onDroppedTaken?: () => void;
  posting: PostingAbilities;
  sharing: Sharing;
}

export interface MessageForm {
  field: RefObject<HTMLTextAreaElement | null>;
  text: string;
  writing: Writing;
  picked: PickedFiles;
  outgoing: Outgoing;
  mentions: Mentions;
  commands: Required<Commands>;
  handleComposerInput(text: string): void;
  /** Whoever chooses files goes on with the text. */
  addFiles(files: readonly File[]): void;
  /** The focus goes elsewhere. */
  leave(): void;
  sendComposerMessage(): Promise<void>;
}

export function useMessageForm(props: MessageFormProps): MessageForm {
  const { conversation, threadRoot, replyTo, onCancelReply, posting } = props;
  const { abilities, roles } = posting;
  const { id: conversationId } = conversation;
  const engine = useEngine();
  const field = useRef<HTMLTextAreaElement>(null);
  const { writing, text } = useWriting(conversationId, threadRoot);
  useTypedEmoji(writing, text, conversation.type === "CHANNEL" ? conversation.orgId : null);
  const picked = usePickedFiles(threadRoot ?? conversationId, abilities.attach);
  const outgoing = useOutgoing({ conversation, threadRoot, replyTo, onCancelReply });
  const onPickRole = (role: MentionableRole) => writing.pickRole(role);
  const mentions = useMentions({ conversation, text, roles, field, onPickRole });
  const commands = useCommands({
    conversation,
    text: threadRoot ? "" : text,
    setText: (next) => field.current && typeInto(field.current, next, 0, text.length),
    members: mentions.members,
  });
  const parts = { writing, picked, outgoing, commands };
  const sendComposerMessage = useSendMessage({
    conversationId,
    threadRoot,
    mayUseHeadings: abilities.headings,
    ...parts,
  });
  const handleComposerInput = (next: string) => {
    writing.change(next);
    setTyping(engine, conversationId, next.trim() !== "");
    mentions.suggest();
  };
  const focus = () => field.current?.focus();
  const addFiles = (files: readonly File[]) => void picked.add(files).then(focus);
  const leave = () => {
    writing.flush();
    setTyping(engine, conversationId, false);
    mentions.closeIfLeft();
  };
  useEnd(field);
  useDroppedFiles(props, addFiles);
  useEffect(() => () => setTyping(engine, conversationId, false), [engine, conversationId]);
  return {
    field,
    text,
    mentions,
    ...parts,
    handleComposerInput,
    addFiles,
    leave,
    sendComposerMessage,
  };
}

/** Whoever comes back to a draft goes on there. */
function useEnd(field: MessageForm["field"]): void {
  useLayoutEffect(() => {
    const end = field.current?.value.length ?? 0;
    field.current?.setSelectionRange(end, end);
  }, [field]);
}

function useDroppedFiles(
  { dropped, onDroppedTaken }: MessageFormProps,
  addFiles: MessageForm["addFiles"],
): void {
  const take = useEffectEvent((files: readonly File[]) => {
    addFiles(files);
    onDroppedTaken?.();
  });
  useEffect(() => {
    if (dropped?.length) take(dropped);
  }, [dropped]);
}
