/**
 * What is being written in an open thread. It has no draft: with the thread it goes, so whoever leaves is asked first. It
 * outlives the text field, which may go for a while, as when a moderator locks the channel.
 */
import { useEffect } from "react";
import { takeUnsentReplies } from "../../application/engine/unsent-texts";
import { useEngine } from "../../application/state/engine-context";
import { UnsavedChanges } from "../../application/ui/dialogs/unsaved-changes";
import { forgetPickedFiles, usePickedFiles } from "./files/picked-files";
import { forgetWritingIn, useWriting, writingIn, writtenBefore } from "./writing";

const WORDS = {
  title: "Discard your reply?",
  text: "What you wrote in this thread hasn't been sent.",
  stay: "Keep writing",
};

interface ThreadWordsProps {
  conversationId: string;
  threadRoot: string;
}

export function ThreadWords({ conversationId, threadRoot }: ThreadWordsProps) {
  const engine = useEngine();
  const { text } = useWriting(conversationId, threadRoot);
  const { files } = usePickedFiles(threadRoot, false);
  useEffect(() => {
    for (const reply of takeUnsentReplies(engine, threadRoot)) {
      writingIn(engine, conversationId, threadRoot).giveBack(writtenBefore(reply.text, reply.details));
    }
    return () => {
      // Whoever lost the conversation hasn't left it.
      if (!(conversationId in engine.state.get().conversations)) return;
      forgetWritingIn(engine, threadRoot);
      forgetPickedFiles(engine, threadRoot);
    };
  }, [engine, conversationId, threadRoot]);
  return <UnsavedChanges active={text.trim() !== "" || files.length > 0} words={WORDS} />;
}
