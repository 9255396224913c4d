/*
 * Shows a note that asks the user to agree to the community's rules, with a button that opens them
 * in a dialog. Nothing is agreed to here, and the button is only styled more quietly in the rules'
 * own channel.
 */
import { BookText } from "lucide-react";
import { useRoute } from "../../application/navigation/routes";
import { lazyDialog } from "../../application/ui/dialogs/lazy-dialog";
import { useOwnDialog } from "../../application/ui/dialogs/own-dialog";
import { ClosedNote } from "../../conversation/composer/closed-note";
import { useText } from "../../i18n/text";
import { useRulesChannel } from "./rules-api";

/**
 * Made once at module level, since a new component type on each render would remount the dialog.
 */
const RulesDialog = lazyDialog(() => import("./rules-dialog"));

export function RulesAgreeBar({ orgId }: { orgId: string }) {
  const text = useText();
  const dialog = useOwnDialog();
  const { conversationId } = useRoute();
  // There the rules stand above it, with the button that matters.
  const isAtRules = useRulesChannel(orgId)?.channelId === conversationId;
  const read = () => dialog.show((onClose) => <RulesDialog orgId={orgId} onClose={onClose} />);
  return (
    <ClosedNote Icon={BookText} text={text("rules_agree_prompt")}>
      <button type="button" className={isAtRules ? "button secondary small" : "button small"} onClick={read}>
        {text("rules_read")}
      </button>
      {dialog.ui}
    </ClosedNote>
  );
}
