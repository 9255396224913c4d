/** Sends what stands in the composer at that moment, with the files that wait; what can't be sent comes back. */
import { LONGEST_TEXT } from "../../../contract/messages/message-payload";
import { hasHeadingLine, policyErrorText } from "../../../contract/messages/posting-refusals";
import { setTyping } from "../../application/engine/connection/typing";
import { engineMemory } from "../../application/engine/engine";
import { sendText, type TextOptions } from "../../application/engine/messages/compose";
import { clearComposerNotice, setComposerNotice } from "../../application/engine/messages/composer-notice";
import { SerialChains } from "../../application/engine/serial-chains";
import { keepUnsentText } from "../../application/engine/unsent-texts";
import type { LocalMessage } from "../../application/messages/local-message";
import { getPreferences } from "../../application/preferences/prefs";
import { useEngine } from "../../application/state/engine-context";
import type { OutgoingFile } from "../../media/transfers/outgoing-file";
import { getTransferManager } from "../../media/transfers/transfer-manager";
import type { Commands } from "./commands";
import type { FileQuality, PickedFiles } from "./files/picked-files";
import type { Outgoing } from "./use-outgoing";
import { detailsOf, namedIn, type Writing, type Written, writingIn } from "./writing";

const TOO_LONG = "This message is too long. Shorten it, or send it as a file.";

/** Whether a text is a command may take a moment to learn. What is written after it mustn't overtake it. */
const chains = engineMemory(() => new SerialChains());

interface SendMessageOptions {
  conversationId: string;
  threadRoot?: string;
  /** Whether a line may begin with "#" and a space. */
  mayUseHeadings: boolean;
  writing: Writing;
  picked: PickedFiles;
  outgoing: Outgoing;
  commands: Required<Commands>;
}

/** All of a message, as it was when its user sent it. */
interface Taken {
  written: Written;
  files: readonly File[];
  answered: LocalMessage | null;
}

export function useSendMessage(options: SendMessageOptions): () => Promise<void> {
  const { conversationId, threadRoot, mayUseHeadings, writing, picked, outgoing } = options;
  const engine = useEngine();

  const comeBack = ({ written, files }: Taken) => {
    picked.putBack(files);
    // The place may have been left and opened anew meanwhile.
    writingIn(engine, conversationId, threadRoot).giveBack(written);
  };

  const transfer = async (taken: Taken, place: TextOptions) => {
    const { written, files } = taken;
    const text = written.text.trim();
    const letGo = keepUnsentText(engine, {
      conversationId,
      threadRoot,
      text,
      details: detailsOf(written),
      files: files.map(({ name }) => name),
    });
    writing.letGo(written);
    try {
      const outgoingFiles = files.map((file) => outgoingFile(file, picked.quality));
      return await getTransferManager(engine).start(conversationId, outgoingFiles, text, place, (outcome) => {
        letGo();
        if (outcome === "cancelled") comeBack(taken);
        // The words are still the user's to send.
        if (outcome === "discarded") comeBack({ ...taken, files: [] });
      });
    } catch (error) {
      letGo();
      throw error;
    }
  };

  const post = async (taken: Taken): Promise<void> => {
    const { written, files, answered } = taken;
    const isSent = await outgoing.send(
      (reply) => {
        const place = { ...reply, ...namedIn(written) };
        return files.length > 0
          ? transfer(taken, place)
          : sendText(engine, conversationId, written.text.trim(), place);
      },
      undefined,
      answered,
    );
    if (!isSent) return comeBack(taken);
    picked.remove(files);
    writing.letGo(written);
    writing.flush();
  };

  /** A command doesn't answer anything. */
  const runCommand = async (taken: Taken): Promise<void> => {
    const outcome = await options.commands.run(taken.written.text.trim());
    if (outcome === "message") return post(taken);
    if (outcome === "kept") return comeBack(taken);
    writing.letGo(taken.written);
    outgoing.answerAgain(taken.answered);
    setTyping(engine, conversationId, false);
  };

  return async () => {
    const text = writing.text.trim();
    const refusal =
      text.length > LONGEST_TEXT
        ? TOO_LONG
        : !mayUseHeadings && hasHeadingLine(text) && policyErrorText("headings_not_allowed");
    if (refusal) {
      setComposerNotice(conversationId, refusal);
      return;
    }
    const files = picked.take();
    if (!text && files.length === 0) return;
    clearComposerNotice(conversationId);
    const taken = { written: writing.take(), files, answered: outgoing.takeAnswered() };
    const mayBeCommand = text.startsWith("/") && files.length === 0 && !threadRoot;
    await chains(engine).run(threadRoot ?? conversationId, () =>
      mayBeCommand ? runCommand(taken) : post(taken),
    );
  };
}

function outgoingFile(file: File, quality: FileQuality): OutgoingFile {
  const { name, type, size, lastModified } = file;
  const facts = { name, type, size, lastModified, source: file };
  if (quality === "original") return facts;
  return { ...facts, quality: getPreferences().uploadQuality === "hd" ? "hd" : "auto" };
}
