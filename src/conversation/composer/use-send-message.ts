/** Sends what has been written, with the files that wait; what can't be sent comes back. */
import { useRef } from "react";
import { sendText } from "../../application/engine/compose";
import { clearComposerNotice, setComposerNotice } from "../../application/engine/composer-notice";
import { setTyping } from "../../application/engine/typing";
import { hasHeadingLine, policyErrorText } from "../../application/messages/posting-rules";
import { useEngine } from "../../application/state/engine-context";
import type { OutgoingFile } from "../../media/outgoing-file";
import { getTransferManager } from "../../media/transfer-manager";
import type { Commands } from "./commands";
import type { PickedFiles } from "./picked-files";
import type { FilePreparation } from "./use-file-preparation";
import type { Outgoing } from "./use-outgoing";
import { namedIn, type Writing, writingIn } from "./writing";

interface SendMessageOptions {
  conversationId: string;
  threadRoot?: string;
  /** Whether a line may begin with "#" and a space. */
  mayUseHeadings: boolean;
  writing: Writing;
  picked: PickedFiles;
  preparation: FilePreparation;
  outgoing: Outgoing;
  commands: Commands;
}

export function useSendMessage(options: SendMessageOptions): () => Promise<void> {
  const { conversationId, threadRoot, mayUseHeadings, writing, picked, preparation, outgoing } = options;
  const engine = useEngine();
  const isAsking = useRef(false);

  /** Whether the text was a command. */
  const runCommand = async (text: string): Promise<boolean> => {
    isAsking.current = true;
    const outcome = await options.commands.run(text);
    isAsking.current = false;
    if (outcome === "sent") {
      // Unless the user has gone on writing.
      if (writing.text.trim() === text) writing.take();
      setTyping(engine, conversationId, false);
    }
    return outcome !== "message";
  };

  const post = async (): Promise<void> => {
    const { files, quality } = picked;
    const written = writing.take();
    const text = written.text.trim();
    const isSent = await outgoing.send(async (reply) => {
      const answer = { ...reply, ...namedIn(written) };
      if (files.length === 0) return sendText(engine, conversationId, text, answer);
      const ready = await preparation.prepare(files, quality);
      return getTransferManager(engine).start(conversationId, ready.map(outgoingFile), text, answer);
    });
    if (isSent) picked.remove(files);
    else writingIn(engine, conversationId, threadRoot).giveBack(written);
  };

  return async () => {
    const text = writing.text.trim();
    const hasFiles = picked.files.length > 0;
    if ((!text && !hasFiles) || preparation.running || isAsking.current) return;
    const refusal = !mayUseHeadings && hasHeadingLine(text) && policyErrorText("headings_not_allowed");
    if (refusal) {
      setComposerNotice(conversationId, refusal);
      return;
    }
    clearComposerNotice(conversationId);
    const isCommand = !hasFiles && !threadRoot && text.startsWith("/") && (await runCommand(text));
    if (!isCommand) await post();
  };
}

function outgoingFile(file: File): OutgoingFile {
  const { name, type, size, lastModified } = file;
  return { name, type, size, lastModified, source: file };
}
