/** All that a message is made of while it is written, for the parts of the form to show and to change. */
import { type RefObject, useEffect, useEffectEvent, useRef } from "react";
import type { Conversation } from "../../../contract/conversations/conversation-records";
import { setTyping } from "../../application/engine/connection/typing";
import type { LocalMessage } from "../../application/messages/local-message";
import { useEngine } from "../../application/state/engine-context";
import { isTypingBrokenOff } from "../../application/ui/broken-off-typing";
import { dialogFocusStack, openMenus } from "../../application/ui/focus";
import { isFieldInUse, offerMessageBox } from "../../application/ui/stray-typing";
import { type Commands, useCommands } from "./commands";
import { type PickedFiles, usePickedFiles } from "./files/picked-files";
import { type FilePreparation, useFilePreparation } from "./files/use-file-preparation";
import { type Mentions, useMentions } from "./mentions/mention-suggestions";
import type { MentionableRole } from "./mentions/mentions";
import type { PostingAbilities } from "./posting-abilities";
import type { Sharing } from "./share-dialog";
import { typeInto } from "./type-into";
import { type Outgoing, useOutgoing } from "./use-outgoing";
import { useSendMessage } from "./use-send-message";
import { useStrayWords } from "./use-stray-words";
import { useTypedEmoji } from "./use-typed-emoji";
import { useWriting, type Writing } from "./writing";

/** There the focus opens no keyboard over half of the screen. */
const MOUSE_QUERY = "(hover: hover) and (pointer: fine)";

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
  /** Nobody could write here for a while. */
  isReopened: boolean;
}

export interface MessageForm {
  field: RefObject<HTMLTextAreaElement | null>;
  text: string;
  writing: Writing;
  picked: PickedFiles;
  preparation: FilePreparation;
  outgoing: Outgoing;
  mentions: Mentions;
  commands: Commands;
  handleComposerInput(text: string): void;
  /** Whoever chooses files, or thinks better of it, goes on with the text. */
  addFiles(files: readonly File[]): void;
  removeFile(file: File): void;
  /** The focus goes elsewhere. */
  leave(): void;
  sendComposerMessage(): Promise<void>;
}

/** While a voice message is recorded, the text field isn't there. */
export function useMessageForm(props: MessageFormProps, isRecording: boolean): MessageForm {
  const { conversation, threadRoot, replyTo, onCancelReply, posting } = props;
  const { abilities, roles } = posting;
  const { id: conversationId } = conversation;
  const engine = useEngine();
  const field = useRef<HTMLTextAreaElement>(null);
  const { writing, text } = useWriting(conversationId, threadRoot);
  useTypedEmoji(writing, text, conversation.type === "CHANNEL" ? conversation.orgId : null);
  const picked = usePickedFiles(threadRoot ?? conversationId, abilities.attach);
  const preparation = useFilePreparation();
  const outgoing = useOutgoing({ conversation, threadRoot, replyTo, onCancelReply });
  const onPickRole = (role: MentionableRole) => writing.pickRole(role);
  const mentions = useMentions({ conversation, text, roles, field, onPickRole });
  const commands = useCommands({
    conversation,
    text: threadRoot ? "" : text,
    setText: (next) => field.current && typeInto(field.current, next, 0, text.length),
    members: mentions.members,
  });
  const parts = { writing, picked, preparation, outgoing, commands };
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
  const removeFile = (file: File) => {
    picked.remove([file]);
    focus();
  };
  const leave = () => {
    writing.flush();
    setTyping(engine, conversationId, false);
    mentions.closeIfLeft();
  };
  useFocus(field, props, isRecording);
  useStrayWords(field);
  useDroppedFiles(props, addFiles);
  useEffect(() => () => setTyping(engine, conversationId, false), [engine, conversationId]);
  return {
    field,
    text,
    mentions,
    ...parts,
    handleComposerInput,
    addFiles,
    removeFile,
    leave,
    sendComposerMessage,
  };
}

/** The field has the focus whenever the user has come to write: when it opens, for an answer, and after a send. */
function useFocus(
  field: MessageForm["field"],
  { replyTo, isReopened }: MessageFormProps,
  isAway: boolean,
): void {
  useEffect(() => {
    // Who comes back to a draft goes on at its end.
    const end = field.current?.value.length ?? 0;
    field.current?.setSelectionRange(end, end);
    // They have gone on meanwhile, and the next Enter isn't for the old draft.
    if (isReopened) return offerMessageBox();
    // It may open under a dialog, or a thread under somebody who is writing in the conversation beside it.
    const isCovered = dialogFocusStack.length > 0 || openMenus.size > 0;
    const isTaken = isCovered || isFieldInUse() || isTypingBrokenOff();
    if (!isTaken && window.matchMedia(MOUSE_QUERY).matches) field.current?.focus({ preventScroll: true });
  }, [field, isReopened]);
  const answered = replyTo?.id;
  const answeredBefore = useRef(answered);
  useEffect(() => {
    if (answered && answered !== answeredBefore.current) field.current?.focus();
    answeredBefore.current = answered;
  }, [field, answered]);
  useEffect(() => {
    if (!isAway) return;
    return () => {
      // Gone meanwhile, it has lost the focus; perhaps the user has gone on elsewhere.
      if (document.activeElement === document.body) field.current?.focus();
    };
  }, [field, isAway]);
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
