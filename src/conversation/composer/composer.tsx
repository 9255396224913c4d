/** The foot of a conversation and of a thread: the field in which messages are written, or why there is none. */
import { useAppState } from "../../application/state/engine-context";
import { ComposerHoldBar, LockedNote, RulesBar } from "./closed-notes";
import { MessageForm } from "./message-form";
import { usePostingAbilities } from "./posting-abilities";
import type { MessageFormProps } from "./use-message-form";
import "./composer.css";

export type ComposerProps = Omit<MessageFormProps, "posting">;

export function Composer(props: ComposerProps) {
  const { conversation, threadRoot } = props;
  const { id, type, orgId, archived, canPost } = conversation;
  const posting = usePostingAbilities(conversation);
  const mustAgree = useAppState(
    ({ orgs }) => orgs.find((org) => org.id === orgId)?.rulesChannel?.mustAgree === true,
  );
  if (type === "CHANNEL" && orgId !== null && !archived) {
    if (mustAgree) return <RulesBar />;
    if (posting.hold) return <ComposerHoldBar hold={posting.hold} />;
  }
  if (!canPost) return <LockedNote conversation={conversation} />;
  return <MessageForm {...props} key={threadRoot ?? id} posting={posting} />;
}
