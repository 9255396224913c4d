/** Who may do what in a category or a channel: at a glance, in every detail, and as somebody else would find it. */
import { useState } from "react";
import { useEngine, useServerFeature } from "../../application/state/engine-context";
import { Loaded } from "../../application/ui/data/loaded";
import { useOnlineData } from "../../application/ui/data/online-data";
import { ModalDialog } from "../../application/ui/dialogs/dialog";
import { ErrorBanner } from "../../application/ui/forms/forms";
import { SkeletonRows } from "../../application/ui/skeleton";
import { Tabs } from "../../application/ui/tabs";
import { EffectivePermissionPreview } from "./effective-permission-preview";
import { overriddenSubjects } from "./overwrites";
import { fetchOverwrites, type OverwritesAnswer, type OverwriteTarget } from "./overwrites-api";
import { EVERYBODY, OverwritesGrid } from "./overwrites-grid";
import { PrivateAccessPanel } from "./private-access-panel";
import { useOverwriteChanges } from "./use-overwrite-changes";
import "./overwrites-editor.css";

interface OverwritesEditorProps {
  orgId: string;
  target: OverwriteTarget;
}

/**
 * Fetches the rules and hands them to LoadedEditor once they are there. That one is keyed by the
 * id, so another target starts again at the basic view with everyone chosen, instead of keeping a
 * subject from the place before.
 */
export function OverwritesEditor({ orgId, target }: OverwritesEditorProps) {
  const engine = useEngine();
  const { type, id } = target;
  // Depends on type and id and not on the target object, which callers may create anew on each
  // render. With the object itself, the dependencies would differ every time.
  const loaded = useOnlineData(() => fetchOverwrites(engine, { type, id }), [engine, type, id]);
  return (
    <Loaded from={loaded} shape={<SkeletonRows count={6} />}>
      {(answer) => <LoadedEditor key={id} orgId={orgId} target={target} loaded={answer} />}
    </Loaded>
  );
}

type View = "basic" | "advanced" | "preview";

/**
 * Keeps what outlives a change of tabs: the view, the chosen subjects and the state of saving. The
 * views below are mounted one at a time and lose their own state, such as the grid's search, when
 * another is opened.
 */
function LoadedEditor({ orgId, target, loaded }: OverwritesEditorProps & { loaded: OverwritesAnswer }) {
  const withPreview = useServerFeature("permission-preview");
  const [view, setView] = useState<View>("basic");
  // Held here and not in the grid, so that coming back to Advanced finds the same subject. The
  // last entry is the present one: after picking a role it is [everyone, role].
  const [chosen, setChosen] = useState([EVERYBODY]);
  const changes = useOverwriteChanges(orgId, target, loaded);
  // From here on the answer of the hook counts, not the loaded one, which only serves as its
  // input. The preview gets this answer as its revision too.
  const { answer, busy, write } = changes;

  // A subject whose lists are both empty doesn't count. The result picks the lead text and decides
  // whether a channel offers to sync with its category.
  const hasOwnRules = overriddenSubjects(answer.overwrites).length > 0;
  const views: { id: View; label: string }[] = [
    { id: "basic", label: "Basic" },
    { id: "advanced", label: "Advanced" },
  ];
  // Added last and only if the server has the feature, so the first two tabs keep their places.
  if (withPreview) views.push({ id: "preview", label: "View as" });
  const shared = { answer, busy, write };
  return (
    <div className="overwrites-editor">
      <p className="muted">{leadText(target, hasOwnRules)}</p>
      <div className="overwrites-editor-bar">
        <Tabs label="Permissions view" tabs={views} chosen={view} onChoose={setView} />
        {target.type === "channel" && hasOwnRules && answer.canManage && (
          <button
            type="button"
            className="button secondary small"
            disabled={busy}
            onClick={changes.syncWithCategory}
          >
            Sync with category
          </button>
        )}
      </div>
      <ErrorBanner text={changes.error} />
      {view === "basic" && (
        <PrivateAccessPanel
          orgId={orgId}
          target={target}
          isForAdded={changes.isForAdded}
          isClosed={changes.isClosed}
          onPrivate={changes.setPrivate}
          onRemove={changes.shutOut}
          {...shared}
        />
      )}
      {view === "advanced" && <OverwritesGrid chosen={chosen} onChosen={setChosen} {...shared} />}
      {view === "preview" && (
        <EffectivePermissionPreview orgId={orgId} target={target} roles={answer.roles} revision={answer} />
      )}
      {!answer.canManage && <p className="faint">You can see these rules but not change them.</p>}
      {changes.ui}
    </div>
  );
}

/**
 * A category returns early, so whether it has rules of its own matters only for channels.
 */
function leadText({ type }: OverwriteTarget, hasOwnRules: boolean): string {
  if (type === "category") {
    return "Its channels follow these rules unless they have their own. Owners and admins always have every permission.";
  }
  return hasOwnRules
    ? "This channel has rules of its own on top of its category's. Neutral uses the role's settings."
    : "This channel follows its category's permissions. Allow or deny things just here; neutral uses the role's settings.";
}

interface PermissionsDialogProps extends OverwritesEditorProps {
  /** What the permissions are of. */
  title: string;
  onClose: () => void;
}

/**
 * Title and onClose stay with the dialog; the rest, orgId and target, goes on to the editor.
 */
export function PermissionsDialog({ title, onClose, ...editor }: PermissionsDialogProps) {
  return (
    <ModalDialog title={`Permissions · ${title}`} className="dialog-steady" wide onClose={onClose}>
      <OverwritesEditor {...editor} />
    </ModalDialog>
  );
}
