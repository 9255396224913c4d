import type { Conversation } from "../../../../contract/conversations/conversation-records";
import { ModalDialog } from "../../../application/ui/dialogs/dialog";
import { SECURITY_NOTES, securityNoteKeys, useSecurityFacts } from "./security-notes";
import "./security-dialog.css";

interface SecurityDialogProps {
  conversation: Conversation;
  onClose: () => void;
}

export function SecurityDialog({ conversation, onClose }: SecurityDialogProps) {
  const facts = useSecurityFacts(conversation);
  return (
    <ModalDialog title="Security" onClose={onClose}>
      <ul className="security-dialog-notes">
        {securityNoteKeys(facts).map((key) => {
          const { tone, icon: Icon, title, body } = SECURITY_NOTES[key];
          return (
            <li key={key} className={tone}>
              <Icon size={20} aria-hidden />
              <div>
                <strong>{title}</strong>
                <p>{body}</p>
              </div>
            </li>
          );
        })}
      </ul>
    </ModalDialog>
  );
}
