/*
 * Shows a community's rules in a modal dialog, with the button for agreeing to them in its footer.
 * The body and the button each work from the org id alone, and agreeing ends in the same `onClose`
 * as dismissing, so the parent decides when the dialog goes.
 */
import { navigateTo } from "../../application/navigation/routes";
import { useAppState } from "../../application/state/engine-context";
import { ModalDialog } from "../../application/ui/dialogs/dialog";
import { useText } from "../../i18n/text";
import { RulesAgreeButton } from "./rules-agree-button";
import { useRulesChannel } from "./rules-api";
import { RulesBody } from "./rules-body";
import "./rules-dialog.css";

interface RulesDialogProps {
  orgId: string;
  onClose: () => void;
}

export default function RulesDialog({ orgId, onClose }: RulesDialogProps) {
  const text = useText();
  const name = useAppState(({ orgs }) => orgs.find(({ id }) => id === orgId)?.name);
  const channelId = useRulesChannel(orgId)?.channelId;
  // The button for this is rendered only when a channel id is known, so `conversationId` is set
  // whenever this runs.
  const openChannel = () => {
    onClose();
    navigateTo({ section: "home", conversationId: channelId });
  };
  const footer = (
    <>
      {channelId && (
        <button type="button" className="button plain rules-dialog-channel" onClick={openChannel}>
          {text("rules_open_channel")}
        </button>
      )}
      <RulesAgreeButton orgId={orgId} onAgreed={onClose} />
    </>
  );
  return (
    <ModalDialog
      title={text("rules_title")}
      isTranslated
      subtitle={<span dir="auto">{name}</span>}
      footer={footer}
      onClose={onClose}
    >
      <RulesBody orgId={orgId} />
    </ModalDialog>
  );
}
