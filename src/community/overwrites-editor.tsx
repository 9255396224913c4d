/** Who may do what in a category or a channel: at a glance, in every detail, and as somebody else would find it. */
import { useState } from "react";
import { useAppState, useEngine } from "../application/state/engine-context";
import { useAction } from "../application/ui/action";
import { useAsyncData } from "../application/ui/async-data";
import { ModalDialog } from "../application/ui/dialog";
import { ErrorBanner } from "../application/ui/forms";
import { Loaded } from "../application/ui/loaded";
import { SkeletonRows } from "../application/ui/skeleton";
import { Tabs } from "../application/ui/tabs";
import { useServerFeature } from "./access";
import { updateChannel } from "./channels-api";
import { describeWith } from "./describe-failure";
import { EffectivePermissionPreview } from "./effective-permission-preview";
import { everyoneViewOverride, isChannelPrivate, memberSubject, overriddenSubjects } from "./overwrites";
import {
  fetchOverwrites,
  type Override,
  type OverwritesAnswer,
  type OverwriteTarget,
  saveOverwrite,
} from "./overwrites-api";
import { OverwritesGrid } from "./overwrites-grid";
import { peopleText } from "./people-text";
import { PrivateAccessPanel } from "./private-access-panel";
import "./overwrites-editor.css";

interface OverwritesEditorProps {
  orgId: string;
  target: OverwriteTarget;
}

/**
 * Keyed by id, the loaded editor starts afresh for another place, so the tab and the answer held
 * for one channel don't stay on for the next.
 */
export function OverwritesEditor({ orgId, target }: OverwritesEditorProps) {
  const engine = useEngine();
  const { type, id } = target;
  // The request is built from type and id, and it depends on these rather than on the target
  // object: a parent that passes an equal target in a new object causes no second fetch.
  const loaded = useAsyncData(() => fetchOverwrites(engine, { type, id }), [engine, type, id]);
  return (
    <Loaded from={loaded} shape={<SkeletonRows count={6} />}>
      {(answer) => <LoadedEditor key={id} orgId={orgId} target={target} loaded={answer} />}
    </Loaded>
  );
}

type View = "basic" | "advanced" | "preview";

const describe = describeWith("Couldn't change the permissions.");

/** People are added to such a channel one by one, whatever its rules say of everyone. */
function useIsForAdded(orgId: string, { type, id }: OverwriteTarget): boolean {
  // The channel is sought among the conversations first, and in the community's list only if it
  // isn't there. One found in neither counts as not private, and so does any category.
  return useAppState(({ conversations, communities }) => {
    const channel = conversations[id] ?? communities[orgId]?.channels.find((other) => other.id === id);
    return type === "channel" && channel?.kind === "PRIVATE";
  });
}

function LoadedEditor({ orgId, target, loaded }: OverwritesEditorProps & { loaded: OverwritesAnswer }) {
  const engine = useEngine();
  const action = useAction(describe);
  const withPreview = useServerFeature("permission-preview");
  const [view, setView] = useState<View>("basic");
  // Only the first loaded answer is taken up; after that each save puts the service's reply here.
  // The tabs, the lead text and the sync button all draw on this one value, and as each reply is a
  // new object it also makes an open preview ask again.
  const [answer, setAnswer] = useState(loaded);
  const isForAdded = useIsForAdded(orgId, target);

  // The new answer is shown only once saveOverwrite is through, which includes reloading the
  // community's channels. A failure leaves the answer as it was and goes on to the caller, so
  // callers run this inside action.run.
  const save = async (override: Override) => {
    const saved = await saveOverwrite(engine, orgId, target, override);
    setAnswer(saved);
    if (saved.removed > 0) engine.notice("info", `${peopleText(saved.removed)} lost access.`);
  };
  const write = (override: Override) => void action.run(() => save(override));
  // Privacy rests on two things here, the channel's kind and everyone's view rule. The kind goes
  // first when a PRIVATE channel is opened, and if that fails the rule is left alone.
  const setPrivate = (isPrivate: boolean) =>
    void action.run(async () => {
      if (isForAdded && !isPrivate) await updateChannel(engine, target.id, { kind: "PUBLIC" });
      // Nothing is written when the rules already give the wanted result: opening a PRIVATE
      // channel whose rules don't hide it from everyone changes its kind and saves no override.
      if (isPrivate !== isChannelPrivate(answer.overwrites)) {
        await save(everyoneViewOverride(answer.overwrites, isPrivate));
      }
    });
  /** What can be taken back is taken back, and the first failure is told. */
  const syncWithCategory = () =>
    action.run(async () => {
      const failures: unknown[] = [];
      // The comparison below gives 1 when the first of a pair is this subject, -1 when the second
      // is, and 0 for two others. From the user's own, r1 and r2 it makes r1, r2 and the user's
      // own.
      const own = memberSubject(engine.device.userId);
      // The user's own comes last: it may be what lets them take back the others.
      const subjects = overriddenSubjects(answer.overwrites).sort(
        (one, other) => Number(one === own) - Number(other === own),
      );
      // One save at a time, as saving them together would lose that order. The list was drawn up
      // before the first save, so answers that arrive meanwhile don't change it.
      for (const subject of subjects) {
        // Empty lists leave the subject with nothing allowed or denied here. A failure is kept
        // aside so that the next subject still gets its turn.
        await save({ subject, allow: [], deny: [] }).catch((failure) => failures.push(failure));
      }
      // By now some subjects may have been saved, and the answer already shows them; throwing only
      // tells action.run that not everything went through.
      if (failures.length > 0) throw failures[0];
    });

  const hasOwnRules = overriddenSubjects(answer.overwrites).length > 0;
  const views: { id: View; label: string }[] = [
    { id: "basic", label: "Basic" },
    { id: "advanced", label: "Advanced" },
  ];
  if (withPreview) views.push({ id: "preview", label: "View as" });
  const shared = { answer, busy: action.busy, write };
  return (
    <div className="overwrites-editor">
      <p className="muted">{leadText(target, hasOwnRules)}</p>
      <div className="overwrites-editor-bar">
        <Tabs label="Permissions view" tabs={views} chosen={view} onChoose={setView} />
        {target.type === "channel" && hasOwnRules && answer.canManage && (
          <button
            type="button"
            className="button secondary small"
            disabled={action.busy}
            onClick={syncWithCategory}
          >
            Sync with category
          </button>
        )}
      </div>
      <ErrorBanner text={action.error} />
      {view === "basic" && (
        <PrivateAccessPanel
          orgId={orgId}
          targetType={target.type}
          isForAdded={isForAdded}
          onPrivate={setPrivate}
          {...shared}
        />
      )}
      {view === "advanced" && <OverwritesGrid {...shared} />}
      {view === "preview" && (
        <EffectivePermissionPreview orgId={orgId} target={target} roles={answer.roles} revision={answer} />
      )}
      {!answer.canManage && <p className="faint">You can see these rules but not change them.</p>}
    </div>
  );
}

/**
 * The second argument matters for channels only, as a category has nothing above it to follow.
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

export function PermissionsDialog({ title, onClose, ...editor }: PermissionsDialogProps) {
  return (
    <ModalDialog title={`Permissions · ${title}`} wide onClose={onClose}>
      <OverwritesEditor {...editor} />
    </ModalDialog>
  );
}
