/**
 * Everything about one role: how it looks and what it allows, saved when somebody says so, and who has it, which holds at
 * once.
 */
import { Copy } from "lucide-react";
import { type ReactNode, useRef, useState } from "react";
import { roleNameProblem } from "../../../contract/accounts/name-rules";
import type { RoleRecord, RolesAnswer } from "../../../contract/communities/role-records";
import { useEngine, useServerFeature } from "../../application/state/engine-context";
import { useServed } from "../../application/state/use-served";
import { copyAndTell } from "../../application/ui/clipboard";
import { ModalDialog } from "../../application/ui/dialogs/dialog";
import { CancelButton, CloseButton } from "../../application/ui/dialogs/leaving-dialogs";
import { useQuestion } from "../../application/ui/dialogs/question";
import { ErrorBanner } from "../../application/ui/forms/forms";
import { useSameRequest } from "../../application/ui/forms/same-request";
import { type Draft, useDraft } from "../../application/ui/settings/use-draft";
import { Tabs } from "../../application/ui/tabs";
import { pluralize } from "../../i18n/pluralize";
import { COMMUNITY_ADMIN_FEATURES } from "../moderation/safety";
import { canGrantPermission } from "../permissions/capabilities";
import { knownRoles, reloadRoles } from "./known-roles";
import { OWN_LOSS, takesPowers, useDependsOn } from "./own-role";
import { PermissionChooser } from "./permission-chooser";
import { conflictOf, RoleDisplayForm } from "./role-display-form";
import { powersFrom, type RoleDraft, type RoleParts, roleDraftFrom, saveRole } from "./role-draft";
import { RoleMembersPanel } from "./role-members-panel";
import { RoleNews } from "./role-news";
import "./role-editor-dialog.css";

interface RoleEditorDialogProps {
  orgId: string;
  /** Null for a new one. */
  roleId: string | null;
  /** What a new one begins as. */
  template?: string;
  onClose: () => void;
}

/**
 * Nothing is drawn until the roles have been served. The editor is mounted only once there is an
 * answer, and it needs one on its first render: the role it holds on to and the draft it opens
 * with are both taken from it then, and are not set again just because a later answer comes.
 */
export function RoleEditorDialog(props: RoleEditorDialogProps) {
  const { value: answer } = useServed(knownRoles, props.orgId);
  return answer && <Editor {...props} answer={answer} />;
}

type Tab = "display" | "permissions" | "members";

/** A tab that has just been chosen doesn't begin where the last one was left. */
function beginAtTop(shown: HTMLElement | null): void {
  // As a ref this is also called with null when the old tab's element goes, hence the first "?.".
  // It has to stay a function outside the component: an arrow written in the JSX would be a new
  // ref on each render, and typing a letter would scroll the dialog back to the top.
  shown?.closest(".dialog-body")?.scrollTo(0, 0);
}

function Editor({
  orgId,
  roleId,
  template,
  onClose,
  answer,
}: RoleEditorDialogProps & { answer: RolesAnswer }) {
  const [tab, setTab] = useState<Tab>("display");
  // What the server offers decides which parts the form shows and which parts saveRole is told to
  // save, so both get the same object.
  const parts: RoleParts = {
    withHoist: useServerFeature("role-hoist"),
    withExtras: useServerFeature(COMMUNITY_ADMIN_FEATURES.permissions),
  };
  const { role, draft, opened } = useRoleDraft({ orgId, roleId, template, parts, answer, onSaved: onClose });
  // A new role is null here and so is never locked. A locked one can be looked at, but has no Save
  // in the footer.
  const isLocked = role !== null && !role.canEdit;
  // Trimmed only for the check below, so a name of nothing but spaces is judged as an empty one.
  // The draft keeps what was typed.
  const name = draft.value.name.trim();
  const title = role ? (isLocked ? role.name : `Edit role - ${role.name}`) : "New role";

  // Without the extras there is nothing in the form for the draft to conflict with, so the
  // question isn't put.
  const conflict = parts.withExtras ? conflictOf(draft.value) : null;
  // Three things hold a save back: a name that breaks the rules, a draft that contradicts itself,
  // and fields in "theirs", which somebody else has changed differently and which must first be
  // settled in RoleNews.
  const isHeld = roleNameProblem(name) !== null || conflict !== null || Object.keys(draft.theirs).length > 0;
  const maySave = !isLocked && !draft.busy && !isHeld;
  const isOwn = useDependsOn(orgId, role?.id);
  const question = useQuestion();
  const save = () => {
    // The role as it is stored now is compared with the draft, so a power that was taken meanwhile
    // by somebody else doesn't count as taken here. Where the question comes up, draft.save runs
    // only when it is agreed to. The button and Enter both come through here.
    if (isOwn && takesPowers(roleDraftFrom(answer, role), draft.value)) question.ask(OWN_LOSS, draft.save);
    else draft.save();
  };
  const tabs: { id: Tab; label: string }[] = [
    { id: "display", label: "Display" },
    { id: "permissions", label: "Permissions" },
  ];
  // The panel needs a role that exists, so a new one has no such tab until it has been made.
  if (role) tabs.push({ id: "members", label: "Manage Members" });
  return (
    <ModalDialog
      title={title}
      className="role-editor-dialog"
      isWritten={draft.isDirty}
      onClose={onClose}
      header={
        <Head title={title} role={role}>
          <Tabs label="Role settings" tabs={tabs} chosen={tab} onChoose={setTab} />
        </Head>
      }
      footer={
        isLocked ? (
          <CancelButton label="Close" />
        ) : (
          <>
            <ErrorBanner text={draft.error} />
            {role && (
              <RoleNews
                draft={draft}
                opened={opened}
                saved={roleDraftFrom(answer, role)}
                catalog={answer.catalog}
              />
            )}
            <p className="faint">
              {tab === "members" ? "People get and lose the role at once." : describeSaving(role)}
            </p>
            <CancelButton />
            <button type="button" className="button" disabled={!maySave} onClick={save}>
              {draft.busy ? "Saving…" : "Save"}
            </button>
          </>
        )
      }
    >
      <div key={tab} ref={beginAtTop} className="forms-step">
        {isLocked && (
          <p className="banner" role="status">
            {answer.me.canManage
              ? "This role carries powers beyond yours, so you can see it but not change it."
              : "You can see this role but not change it."}
          </p>
        )}
        {tab === "display" && (
          <form
            onSubmit={(event) => {
              // Otherwise the browser would submit the form itself and load the page anew.
              event.preventDefault();
              // This needs no check of maySave: browsers don't submit on Enter while the form's
              // submit button is disabled, and the hidden one below is disabled by the same rule
              // as Save.
              save();
            }}
          >
            <RoleDisplayForm
              draft={draft.value}
              limits={answer.limits}
              parts={parts}
              isLocked={isLocked}
              mayHandOn={isLocked || (role?.canHandOn ?? true)}
              change={draft.change}
            />
            {/* For Enter in a field. */}
            <button type="submit" hidden disabled={!maySave} />
          </form>
        )}
        {tab === "permissions" && <RolePermissions answer={answer} draft={draft} isLocked={isLocked} />}
        {tab === "members" && role && (
          <RoleMembersPanel orgId={orgId} role={role} mayAssign={answer.me.canAssign && role.canAssign} />
        )}
      </div>
      {question.ui}
    </ModalDialog>
  );
}

/**
 * A new role and one that nobody has both get the first sentence alone, since null and a count of
 * 0 are equally falsy.
 */
function describeSaving(role: RoleRecord | null): string {
  const saving = "Changes are saved when you press Save.";
  return role?.memberCount
    ? `${saving} They reach ${pluralize(role.memberCount, "person", "people")} at once.`
    : saving;
}

interface HeadProps {
  title: string;
  role: RoleRecord | null;
  children: ReactNode;
}

function Head({ title, role, children }: HeadProps) {
  const engine = useEngine();
  return (
    <div className="role-editor-dialog-head">
      <div className="dialog-head">
        <h2>{title}</h2>
        <span>
          {role && (
            <button
              type="button"
              className="icon-button"
              aria-label="Copy role ID"
              onClick={() => void copyAndTell(engine, role.id, "Role ID copied.")}
            >
              <Copy size={18} aria-hidden />
            </button>
          )}
          <CloseButton />
        </span>
      </div>
      {children}
    </div>
  );
}

interface RolePermissionsProps {
  answer: RolesAnswer;
  draft: Draft<RoleDraft>;
  isLocked: boolean;
}

/**
 * Granting and restricting have different rules. A power may be granted where canGrantPermission
 * says so, but restricted only by an owner or by somebody who has that very power. A locked role
 * refuses both, and has no way to clear either.
 */
function RolePermissions({ answer: { catalog, me }, draft, isLocked }: RolePermissionsProps) {
  // The keys come from the draft's own fields, not from the catalog, so a power that the role has
  // but the catalog doesn't list is cleared as well.
  const clear = () => draft.change(powersFrom(Object.keys(draft.value).flatMap(keyOfPower), []));
  return (
    <PermissionChooser
      entries={catalog}
      powers={draft.value}
      mayGrant={(entry) => !isLocked && canGrantPermission(entry, me)}
      mayRestrict={({ key }) => !isLocked && (me.base === "OWNER" || me.permissions.includes(key))}
      hint="A role grants only what's ticked; restrictions win over grants. Owners always keep every power."
      onClear={isLocked ? undefined : clear}
      onChange={draft.change}
    />
  );
}

/**
 * Gives a list so that flatMap can drop the fields that are no powers: "grants messages.polls"
 * becomes ["messages.polls"], while "name" becomes [].
 */
function keyOfPower(field: string): string[] {
  return field.startsWith("grants ") ? [field.slice("grants ".length)] : [];
}

interface Drafted extends Pick<RoleEditorDialogProps, "orgId" | "roleId" | "template"> {
  parts: RoleParts;
  answer: RolesAnswer;
  onSaved: () => void;
}

/**
 * Ties the draft to one role for as long as the dialog is open. The role is looked up by its id in
 * each new answer, so what others save reaches the draft, and a role made by a half-finished save
 * takes the place of null.
 */
function useRoleDraft({ orgId, roleId, template, parts, answer, onSaved }: Drafted) {
  const engine = useEngine();
  const once = useSameRequest();
  // When the rest of a new role's first save fails, the next one goes on from the role that was made. And one that
  // somebody else deletes meanwhile doesn't turn into a new one.
  const known = useRef(answer.roles.find(({ id }) => id === roleId) ?? null);
  // With nothing known yet no id matches, and the result stays null, which means a new role. Once
  // a role is known, the result is never null again: if it has gone from the list, the last known
  // record stands in, and a save is then refused by the service instead of making another role.
  const find = ({ roles }: RolesAnswer) => roles.find(({ id }) => id === known.current?.id) ?? known.current;
  const role = find(answer);
  const [opened, setOpened] = useState(() => roleDraftFrom(answer, role, template));
  const draft = useDraft<RoleRecord | null, RoleDraft>({
    stored: role,
    read: (stored) => roleDraftFrom(answer, stored, template),
    // Asks the service again instead of taking the answer at hand, which may be older than the
    // change that got in the way.
    load: async () => find(await knownRoles(engine).reload(orgId)),
    save: async (value, base) => {
      // Set before anything is sent. RoleNews lists fields that differ from "opened" and equal the
      // draft, so without this one's own saved changes would be shown as somebody else's.
      setOpened(value);
      // Called as soon as the role exists, before the save as a whole has succeeded, so that it is
      // remembered even if a later step throws.
      const onMade = (saved: RoleRecord) => {
        known.current = saved;
      };
      // With a base the existing role is changed. With null a new one is made, and the requestId
      // lets the service recognise a repeated attempt whose first answer was lost.
      const saved = await once(value, (requestId) =>
        saveRole(engine, base ?? { orgId, template, requestId, onMade }, value, parts),
      );
      // The list is brought up to date before onSaved closes the dialog, so the page behind it
      // already shows the saved role. If either request fails, onSaved isn't reached and the
      // dialog stays open.
      await reloadRoles(engine, orgId);
      onSaved();
      return saved;
    },
  });
  return { role, draft, opened };
}
