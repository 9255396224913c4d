/** The foot of a conversation and of a thread: the field in which messages are written, or why there is none. */
import { RulesAgreeBar } from "../../discovery/rules/rules-agree-bar";
import { useRulesChannel } from "../../discovery/rules/rules-api";
import { ComposerHoldBar, LockedNote } from "./closed-notes";
import { MessageForm } from "./message-form";
import { usePostingAbilities } from "./posting-abilities";
import type { MessageFormProps } from "./use-message-form";
import "./composer.css";

export type ComposerProps = Omit<MessageFormProps, "posting">;

export function Composer(props: ComposerProps) {
  const { conversation, threadRoot } = props;
  const { id, type, orgId, archived, canPost } = conversation;
  const posting = usePostingAbilities(conversation);
  const mustAgree = useRulesChannel(orgId)?.mustAgree;
  if (type === "CHANNEL" && orgId !== null && !archived) {
    if (mustAgree) return <RulesAgreeBar orgId={orgId} />;
    if (posting.hold) return <ComposerHoldBar hold={posting.hold} orgId={orgId} />;
  }
  if (!canPost) return <LockedNote conversation={conversation} />;
  return <MessageForm {...props} key={threadRoot ?? id} posting={posting} />;
}
