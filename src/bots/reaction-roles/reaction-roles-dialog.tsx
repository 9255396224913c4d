/** Which role each emoji of a message gives. */
import { SmilePlus } from "lucide-react";
import {
  MAX_REACTION_ROLES,
  type ReactionRoleRow,
  validateReactionRoles,
} from "../../../contract/bots/reaction-role-rules";
import type { RoleRecord } from "../../../contract/communities/role-records";
import { describeWith, failWith, ReadableError } from "../../application/readable-error";
import { useAppState, useEngine } from "../../application/state/engine-context";
import { useOnlineData } from "../../application/ui/data/online-data";
import { FormDialog } from "../../application/ui/dialogs/form-dialog";
import { ErrorBanner } from "../../application/ui/forms/forms";
import { intoNewFields } from "../../application/ui/forms/new-fields";
import { RemoveButton } from "../../application/ui/forms/remove-button";
import { useMenuAnchor } from "../../application/ui/menus/menu";
import { DraftQuestion } from "../../application/ui/settings/draft-question";
import { useDraft } from "../../application/ui/settings/use-draft";
import { SkeletonRows } from "../../application/ui/skeleton";
import { givableRolesOf, knownRoles } from "../../community/roles/known-roles";
import type { MessageDialogProps } from "../../conversation/message-dialogs/message-dialog";
import { EmojiMenu } from "../../expressions/emoji/emoji-menu";
import { ReactionEmoji } from "../../expressions/emoji/reaction-emoji";
import { addReactionRoleRow, REACTION_ROLE_QUICK_EMOJI } from "./reaction-role-rows";
import { clearReactionRoles, fetchReactionRoles, saveReactionRoles } from "./reaction-roles-api";
import "./reaction-roles-dialog.css";

const describeFailure = describeWith("Couldn't save the reaction roles.");

const NAMES = { rows: "Emoji and their roles" };

/**
 * Everything the dialog needs from the service, in one value, so that the rows, their rev and the
 * names of their roles are replaced together.
 */
interface Known {
  rev?: string;
  rows: readonly ReactionRoleRow[];
  roles: readonly Pick<RoleRecord, "id" | "name">[];
  /**
   * Counts the roles this member could give, not those that are listed because others chose them.
   */
  canOffer: boolean;
}

/**
 * Loads the record and the roles, lets a draft hold the edited rows, and saves them as a whole.
 * Rows and AddRow keep no rows themselves: they hand a new list to setRows, and the draft passes
 * it down again.
 */
export default function ReactionRolesDialog({ message, onClose }: MessageDialogProps) {
  const { id: messageId, conversationId: channelId } = message;
  const engine = useEngine();
  const orgId = useAppState(({ conversations }) => conversations[channelId]?.orgId) ?? "";
  const place = { orgId, channelId, messageId };
  const load = async (): Promise<Known> => {
    // Both requests run at once, and if either fails, the whole load fails with the one message.
    const answers = Promise.all([fetchReactionRoles(engine, place), knownRoles(engine).fetch(orgId)]);
    const [known, roles] = await answers.catch(failWith("Couldn't load the reaction roles."));
    // Drops the name and colour of the role, so a row holds just what is edited and sent. A role
    // renamed elsewhere then doesn't make the rows differ.
    const rows = known.reactionRoles.map(({ emoji, roleId }): ReactionRoleRow => ({ emoji, roleId }));
    const offered = givableRolesOf(roles).map(({ id, name }) => ({ id, name }));
    // What others have chosen keeps its name, also where this member couldn't choose it.
    const chosen = known.reactionRoles.map(({ roleId, roleName }) => ({ id: roleId, name: roleName }));
    // A Map keeps one entry for each id, so a role that is both offered and chosen is listed once,
    // in its offered place and with the name from the record. With Painters (r1) offered and Above
    // (r3) chosen, the list is Painters, Above.
    const shown = new Map([...offered, ...chosen].map((role) => [role.id, role]));
    return { rev: known.rev, rows, roles: [...shown.values()], canOffer: offered.length > 0 };
  };
  const loaded = useOnlineData(load, [engine, orgId, channelId, messageId]);
  // The draft stores all of Known but edits its rows alone; rev and roles come along as the base
  // of a save.
  const draft = useDraft<Known | null, Pick<Known, "rows">>({
    stored: loaded.data,
    // Before the first load there is no record, and the draft begins with an empty list.
    read: (known) => ({ rows: known?.rows ?? [] }),
    load: async () => {
      const latest = await load();
      // Puts the fresh answer into the dialog as well. Rows that others have added may use roles
      // that weren't listed before, and their selects need those names.
      loaded.replace(latest);
      return latest;
    },
    looksFirst: true,
    // Three ways to end: rows are saved, an emptied list clears what the base had, and a list that
    // was empty before and after sends nothing. The rows are checked once more here, since this is
    // the last step before the request.
    save: async ({ rows }, base) => {
      const problem = validateReactionRoles(rows);
      if (problem) throw new ReadableError(problem);
      if (rows.length > 0) await saveReactionRoles(engine, place, rows, base?.rev);
      else if (base?.rows.length) await clearReactionRoles(engine, place, base.rev);
      // Comes after the awaits, so a refused or failed request leaves the dialog open with the
      // rows still in it.
      onClose();
      return base && { ...base, rows };
    },
    describe: describeFailure,
  });
  const { rows } = draft.value;
  const setRows = (changed: readonly ReactionRoleRow[]) => draft.change({ rows: changed });
  // Worked out at each render, for the button and for the line under the rows. An empty list has
  // no problem, which is what lets a member save after removing everything.
  const problem = validateReactionRoles(rows);
  // Save waits for the data, for rows without a problem, and for an answer to the question about
  // somebody else's rows. While theirs.rows is set, that question is still open.
  const isHeld = !loaded.data || problem !== null || draft.theirs.rows !== undefined;
  return (
    <FormDialog
      title="Reaction roles"
      subtitle="React with the emoji, get the role. Take the reaction off, lose it."
      submit={{ label: "Save", busyLabel: "Saving…", disabled: isHeld }}
      action={draft}
      isWritten={draft.isDirty}
      question={<DraftQuestion draft={draft} names={NAMES} />}
      onSubmit={draft.save}
      onClose={onClose}
    >
      <ErrorBanner text={loaded.error} />
      {loaded.loading && <SkeletonRows />}
      {loaded.data && (
        <div className="reaction-roles-dialog">
          {!loaded.data.canOffer && (
            <p>There's no role you can give this way. Roles with admin powers never can.</p>
          )}
          <Rows rows={rows} roles={loaded.data.roles} orgId={orgId} onChange={setRows} />
          <AddRow rows={rows} orgId={orgId} onAdd={(emoji) => setRows(addReactionRoleRow(rows, emoji))} />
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

/**
 * Each row is found again by being the same object, not by its index, so the handlers must work on
 * the very list they were rendered from. The emoji serves as the key, which holds because
 * addReactionRoleRow refuses one that already has a row.
 */
function Rows({ rows, roles, orgId, onChange }: RowsProps) {
  return rows.map((row) => {
    const { emoji, roleId } = row;
    // Puts a new object in the place of the old one and leaves the other rows and their order
    // alone. Going back to "Pick a role" stores an empty roleId, and the validator then holds the
    // save.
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

/**
 * Offers two ways to the same onAdd: the quick buttons and the full menu. A quick button is
 * disabled once its emoji has a row. The menu has no such check, so a repeated pick relies on
 * addReactionRoleRow, which returns the list unchanged.
 */
function AddRow({ rows, orgId, onAdd }: AddRowProps) {
  const menu = useMenuAnchor();
  // Uses the same limit as addReactionRoleRow, so the buttons are disabled exactly when a new row
  // would be refused for lack of room.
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
