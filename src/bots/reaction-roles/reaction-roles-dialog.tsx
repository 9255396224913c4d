/** Which role each emoji of a message gives. */
import { SmilePlus } from "lucide-react";
import { useState } from "react";
import {
  MAX_REACTION_ROLES,
  type ReactionRoleRow,
  validateReactionRoles,
} from "../../../contract/bots/reaction-role-rules";
import type { RoleRecord } from "../../../contract/communities/role-records";
import { describeWith, failWith } from "../../application/readable-error";
import { useAppState, useEngine } from "../../application/state/engine-context";
import { useAction } from "../../application/ui/data/action";
import { useOnlineData } from "../../application/ui/data/online-data";
import { FormDialog } from "../../application/ui/dialogs/form-dialog";
import { ErrorBanner } from "../../application/ui/forms/forms";
import { intoNewFields } from "../../application/ui/forms/new-fields";
import { RemoveButton } from "../../application/ui/forms/remove-button";
import { useMenuAnchor } from "../../application/ui/menus/menu";
import { jsonEqual } from "../../application/ui/settings/draft";
import { SkeletonRows } from "../../application/ui/skeleton";
import { givableRolesOf, knownRoles } from "../../community/roles/known-roles";
import type { MessageDialogProps } from "../../conversation/message-dialogs/message-dialog";
import { EmojiMenu } from "../../expressions/emoji/emoji-menu";
import { ReactionEmoji } from "../../expressions/emoji/reaction-emoji";
import { addReactionRoleRow, REACTION_ROLE_QUICK_EMOJI } from "./reaction-role-rows";
import { clearReactionRoles, fetchReactionRoles, saveReactionRoles } from "./reaction-roles-api";
import "./reaction-roles-dialog.css";

const describeFailure = describeWith("Couldn't save the reaction roles.");

export default function ReactionRolesDialog({ message, onClose }: MessageDialogProps) {
  const { id: messageId, conversationId: channelId } = message;
  const engine = useEngine();
  const orgId = useAppState(({ conversations }) => conversations[channelId]?.orgId) ?? "";
  const action = useAction(describeFailure);
  const place = { orgId, channelId, messageId };
  const loaded = useOnlineData(async () => {
    const answers = Promise.all([fetchReactionRoles(engine, place), knownRoles(engine).fetch(orgId)]);
    const [known, roles] = await answers.catch(failWith("Couldn't load the reaction roles."));
    const rows = known.reactionRoles.map(({ emoji, roleId }): ReactionRoleRow => ({ emoji, roleId }));
    const offered = givableRolesOf(roles).map(({ id, name }) => ({ id, name }));
    // What others have chosen keeps its name, also where this member couldn't choose it.
    const chosen = known.reactionRoles.map(({ roleId, roleName }) => ({ id: roleId, name: roleName }));
    const shown = new Map([...offered, ...chosen].map((role) => [role.id, role]));
    return { rows, roles: [...shown.values()], canOffer: offered.length > 0 };
  }, [engine, orgId, channelId, messageId]);
  const [changed, setChanged] = useState<readonly ReactionRoleRow[] | null>(null);
  const rows = changed ?? loaded.data?.rows ?? [];
  const problem = validateReactionRoles(rows);
  const save = () =>
    void action.run(async () => {
      if (rows.length > 0) await saveReactionRoles(engine, place, rows);
      else if (loaded.data?.rows.length) await clearReactionRoles(engine, place);
      onClose();
    });
  return (
    <FormDialog
      title="Reaction roles"
      subtitle="React with the emoji, get the role. Take the reaction off, lose it."
      submit={{ label: "Save", busyLabel: "Saving…", disabled: !loaded.data || problem !== null }}
      action={action}
      isWritten={changed !== null && !jsonEqual(changed, loaded.data?.rows)}
      onSubmit={save}
      onClose={onClose}
    >
      <ErrorBanner text={loaded.error} />
      {loaded.loading && <SkeletonRows />}
      {loaded.data && (
        <div className="reaction-roles-dialog">
          {!loaded.data.canOffer && (
            <p>There's no role you can give this way. Roles with admin powers never can.</p>
          )}
          <Rows rows={rows} roles={loaded.data.roles} orgId={orgId} onChange={setChanged} />
          <AddRow rows={rows} orgId={orgId} onAdd={(emoji) => setChanged(addReactionRoleRow(rows, emoji))} />
          {rows.length > 0 && problem && <small className="faint">{problem}</small>}
        </div>
      )}
    </FormDialog>
  );
}

interface RowsProps {
  rows: readonly ReactionRoleRow[];
  roles: readonly Pick<RoleRecord, "id" | "name">[];
  orgId: string;
  onChange: (rows: readonly ReactionRoleRow[]) => void;
}

function Rows({ rows, roles, orgId, onChange }: RowsProps) {
  return rows.map((row) => {
    const { emoji, roleId } = row;
    const choose = (chosen: string) =>
      onChange(rows.map((other) => (other === row ? { emoji, roleId: chosen } : other)));
    return (
      <div key={emoji} className="reaction-roles-dialog-row">
        <span role="img" aria-label={`Emoji ${emoji}`}>
          <ReactionEmoji emoji={emoji} orgId={orgId} />
        </span>
        <select
          className="select"
          aria-label={`Role for ${emoji}`}
          value={roleId}
          onChange={(event) => choose(event.target.value)}
        >
          <option value="">Pick a role</option>
          {roles.map(({ id, name }) => (
            <option key={id} value={id}>
              {name}
            </option>
          ))}
        </select>
        <RemoveButton
          label={`Remove ${emoji}`}
          onClick={() => onChange(rows.filter((other) => other !== row))}
        />
      </div>
    );
  });
}

interface AddRowProps {
  rows: readonly ReactionRoleRow[];
  orgId: string;
  onAdd: (emoji: string) => void;
}

function AddRow({ rows, orgId, onAdd }: AddRowProps) {
  const menu = useMenuAnchor();
  const isFull = rows.length >= MAX_REACTION_ROLES;
  return (
    <div className="reaction-roles-dialog-add">
      <span className="faint">Add another one:</span>
      <fieldset aria-label="Quick emoji">
        {REACTION_ROLE_QUICK_EMOJI.map((emoji) => (
          <button
            key={emoji}
            type="button"
            className="icon-button"
            aria-label={`Add ${emoji}`}
            disabled={isFull || rows.some((row) => row.emoji === emoji)}
            onClick={intoNewFields(() => onAdd(emoji))}
          >
            {emoji}
          </button>
        ))}
      </fieldset>
      <button
        type="button"
        className="button secondary small"
        disabled={isFull}
        aria-haspopup="menu"
        onClick={({ currentTarget }) => menu.open(currentTarget)}
      >
        <SmilePlus size={16} aria-hidden /> Pick an emoji
      </button>
      {menu.anchor && (
        <EmojiMenu
          label="Pick an emoji"
          orgId={orgId}
          anchor={menu.anchor}
          onPick={onAdd}
          onClose={menu.close}
        />
      )}
    </div>
  );
}
