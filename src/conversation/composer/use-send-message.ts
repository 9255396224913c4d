/** Sends what has been written, with the files that wait; what can't be sent comes back. */
import { useRef } from "react";
import { LONGEST_TEXT } from "../../../contract/messages/message-payload";
import { hasHeadingLine, policyErrorText } from "../../../contract/messages/posting-refusals";
import { setTyping } from "../../application/engine/connection/typing";
import { sendText, type TextOptions } from "../../application/engine/messages/compose";
import { clearComposerNotice, setComposerNotice } from "../../application/engine/messages/composer-notice";
import { keepUnsentText } from "../../application/engine/unsent-texts";
import { useEngine } from "../../application/state/engine-context";
import type { OutgoingFile } from "../../media/transfers/outgoing-file";
import { getTransferManager } from "../../media/transfers/transfer-manager";
import type { Commands } from "./commands";
import type { PickedFiles } from "./files/picked-files";
import type { FilePreparation } from "./files/use-file-preparation";
import type { Outgoing } from "./use-outgoing";
import { namedIn, type Writing, writingIn } from "./writing";

const TOO_LONG = "This message is too long. Shorten it, or send it as a file.";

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
  /** Whether a command, or the transfers, are just taking over what is in the composer. */
  const isHandingOver = useRef(false);
  const handOver = <Result>(taken: Promise<Result>): Promise<Result> => {
    isHandingOver.current = true;
    return taken.finally(() => {
      isHandingOver.current = false;
    });
  };

  /** Whether the text was a command. */
  const runCommand = async (text: string): Promise<boolean> => {
    const outcome = await handOver(options.commands.run(text));
    if (outcome === "sent") {
      // Unless the user has gone on writing.
      if (writing.text.trim() === text) writing.letGo(writing.take());
      setTyping(engine, conversationId, false);
    }
    return outcome !== "message";
  };

  const post = async (): Promise<void> => {
    const { files, quality } = picked;
    const written = writing.take();
    const text = written.text.trim();
    picked.setAside();
    const comeBack = () => {
      picked.putBack(files);
      writingIn(engine, conversationId, threadRoot).giveBack(written);
    };
    const transfer = async (options: TextOptions) => {
      const letGo = keepUnsentText(engine, { conversationId, text, files: files.map(({ name }) => name) });
      writing.letGo(written);
      try {
        const ready = (await preparation.prepare(files, quality)).map(outgoingFile);
        return await getTransferManager(engine).start(conversationId, ready, text, options, (outcome) => {
          letGo();
          if (outcome === "cancelled") comeBack();
        });
      } catch (error) {
        letGo();
        throw error;
      }
    };
    const isSent = await outgoing.send((reply) => {
      const answer = { ...reply, ...namedIn(written) };
      return files.length > 0 ? handOver(transfer(answer)) : sendText(engine, conversationId, text, answer);
    });
    if (!isSent) return comeBack();
    picked.remove(files);
    writing.letGo(written);
    writing.flush();
  };

  return async () => {
    const text = writing.text.trim();
    const hasFiles = picked.files.length > 0;
    if ((!text && !hasFiles) || preparation.running || isHandingOver.current) return;
    const refusal =
      text.length > LONGEST_TEXT
        ? TOO_LONG
        : !mayUseHeadings && hasHeadingLine(text) && policyErrorText("headings_not_allowed");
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
