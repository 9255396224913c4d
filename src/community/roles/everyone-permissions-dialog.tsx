/** What every member may do, whatever their roles. */
import { useState } from "react";
import type { EveryonePermissions, RolesAnswer } from "../../../contract/communities/role-records";
import { useEngine } from "../../application/state/engine-context";
import { useServed } from "../../application/state/use-served";
import { ModalDialog } from "../../application/ui/dialogs/dialog";
import { CancelButton } from "../../application/ui/dialogs/leaving-dialogs";
import { type Question, useQuestion } from "../../application/ui/dialogs/question";
import { ErrorBanner } from "../../application/ui/forms/forms";
import { useDraft } from "../../application/ui/settings/use-draft";
import { knownRoles, reloadRoles } from "./known-roles";
import { PermissionChooser } from "./permission-chooser";
import { changedAlike, type Powers, powersFrom, powersIn } from "./role-draft";
import { RoleNews } from "./role-news";
import { saveEveryonePermissions } from "./roles-api";
import "./role-editor-dialog.css";

/**
 * Turning this permission on is what makes the dialog ask before it saves.
 */
const SEE = "channels.view";

const OPENING: Question = {
  title: "Open the channels to everyone?",
  text: "Every member can then read those without permissions of their own, also what was said before.",
  confirm: "Open them",
  danger: true,
};

interface EveryonePermissionsDialogProps {
  orgId: string;
  onClose: () => void;
}

/**
 * Draws nothing until the answer is there and has a part for everyone. Editor can therefore fill
 * its state from that part when it mounts.
 */
export function EveryonePermissionsDialog(props: EveryonePermissionsDialogProps) {
  const { value: answer } = useServed(knownRoles, props.orgId);
  return answer?.everyone && <Editor {...props} answer={answer} everyone={answer.everyone} />;
}

interface EditorProps extends EveryonePermissionsDialogProps {
  answer: RolesAnswer;
  everyone: EveryonePermissions;
}

function Editor({ orgId, onClose, answer, everyone }: EditorProps) {
  const engine = useEngine();
  const { catalog, me } = answer;
  const entries = catalog.filter(({ key }) => everyone.allowed.includes(key));
  // Gives the stored, the latest and the standard permissions the same shape, with a field for
  // each allowed key, so that they can be compared field by field. No denies are passed, so all
  // "denies" fields are false.
  const read = ({ permissions }: Pick<EveryonePermissions, "permissions">) =>
    powersFrom(everyone.allowed, permissions);
  const [opened, setOpened] = useState(() => read(everyone));
  // Falls back to the permissions already at hand if the fresh answer has none for everyone.
  const load = async () => (await knownRoles(engine).reload(orgId)).everyone ?? everyone;
  const draft = useDraft<EveryonePermissions, Powers>({
    stored: everyone,
    read,
    load,
    save: async (value, base) => {
      setOpened(value);
      // The service takes the whole list, and somebody else may have changed another part of it since.
      const latest = await load();
      // Only what this person changed is put onto the latest state. If the base had A, they added
      // B and somebody else added C meanwhile, A, B and C are sent. Permissions outside the
      // allowed list survive too, as powersFrom keeps them.
      const powers = changedAlike(read(latest), read(base), value);
      const saved = await saveEveryonePermissions(engine, orgId, powersIn(powers, "grants"), latest.rev);
      // The dialog closes only after the save and the reload; if saving fails, neither follows and
      // the dialog stays open.
      await reloadRoles(engine, orgId);
      onClose();
      return saved;
    },
  });
  const { ask, ui: question } = useQuestion();
  const save = () => {
    // Asks only when the permission goes from off to on. If everyone has it already, or it is
    // being taken away, the draft is saved at once.
    const opensChannels = draft.value[`grants ${SEE}`] && !everyone.permissions.includes(SEE);
    if (opensChannels) ask(OPENING, draft.save);
    else draft.save();
  };
  // Somebody who manages roles without being the owner can change only the ticks for these keys:
  // what they have themselves, and what the service lists as returnable.
  const held = new Set([...me.permissions, ...everyone.returnable]);
  // Holds false as well as true for the allowed keys, so resetting also unticks what isn't
  // standard. It changes just the draft; nothing is sent before Save.
  const standard = read({ permissions: everyone.standard });
  // Without the right to manage there is nothing but Close here, and mayGrant below disables every
  // tick.
  const footer = me.canManage ? (
    <>
      <ErrorBanner text={draft.error} />
      <RoleNews draft={draft} opened={opened} saved={read(everyone)} catalog={catalog} />
      <button type="button" className="link-button" onClick={() => draft.change(standard)}>
        Reset to Vantro's defaults
      </button>
      <CancelButton />
      <button type="button" className="button" disabled={draft.busy} onClick={save}>
        {draft.busy ? "Saving…" : "Save"}
      </button>
    </>
  ) : (
    <CancelButton label="Close" />
  );
  return (
    <ModalDialog
      title="Default permissions · @everyone"
      className="role-editor-dialog"
      isWritten={draft.isDirty}
      onClose={onClose}
      footer={footer}
    >
      <PermissionChooser
        entries={entries}
        powers={draft.value}
        mayGrant={({ key }) => me.canManage && (me.base === "OWNER" || held.has(key))}
        hint="Every member has these, whatever their roles. Roles add to them; a channel's own permissions can still change them there."
        onChange={draft.change}
      />
      {question}
    </ModalDialog>
  );
}
