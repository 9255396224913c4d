/*
 * Puts a heading, the rules and the button for agreeing at the start of a conversation. The body
 * and the button each look up their own data by orgId, so the button doesn't wait for the rules to
 * load.
 */
import { BookText } from "lucide-react";
import { useText } from "../../i18n/text";
import { RulesAgreeButton } from "./rules-agree-button";
import { RulesBody } from "./rules-body";
import "../../conversation/timeline/conversation-start.css";
import "./rules-conversation-start.css";

/** The channel of the rules begins with them. */
export function RulesConversationStart({ orgId }: { orgId: string }) {
  const text = useText();
  return (
    <section className="conversation-start rules-conversation-start">
      <span className="conversation-start-disc">
        <BookText size={26} aria-hidden />
      </span>
      <h2>{text("rules_title")}</h2>
      <RulesBody orgId={orgId} />
      <RulesAgreeButton orgId={orgId} />
    </section>
  );
}
