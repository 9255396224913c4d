/** Who may do what in a category or a channel: at a glance, in every detail, and as somebody else would find it. */
import { useState } from "react";
import { describeWith } from "../../application/readable-error";
import { useAppState, useEngine, useServerFeature } from "../../application/state/engine-context";
import { useAction } from "../../application/ui/data/action";
import { Loaded } from "../../application/ui/data/loaded";
import { useOnlineData } from "../../application/ui/data/online-data";
import { ModalDialog } from "../../application/ui/dialogs/dialog";
import { useOwnDialog } from "../../application/ui/dialogs/own-dialog";
import { useQuestion } from "../../application/ui/dialogs/question";
import { ErrorBanner } from "../../application/ui/forms/forms";
import { SkeletonRows } from "../../application/ui/skeleton";
import { Tabs } from "../../application/ui/tabs";
import { pluralize } from "../../i18n/pluralize";
import { updateChannel } from "../channels/channels-api";
import { removeFromConversation } from "../channels/groups-api";
import { OpenChannelDialog } from "../channels/open-channel-dialog";
import { useIsLeader } from "./access";
import { EffectivePermissionPreview } from "./effective-permission-preview";
import {
  channelViewOverrideFor,
  everyoneViewOverride,
  isChannelPrivate,
  keepsAnybodyOut,
  memberOfSubject,
  memberSubject,
  type OverwriteChange,
  overriddenSubjects,
  takesFrom,
  withoutRules,
} from "./overwrites";
import {
  fetchOverwrites,
  type Override,
  type OverwritesAnswer,
  type OverwriteTarget,
  type PermissionOverwrite,
  saveOverwrite,
} from "./overwrites-api";
import { EVERYBODY, OverwritesGrid } from "./overwrites-grid";
import { PrivateAccessPanel } from "./private-access-panel";
import "./overwrites-editor.css";

interface OverwritesEditorProps {
  orgId: string;
  target: OverwriteTarget;
}

export function OverwritesEditor({ orgId, target }: OverwritesEditorProps) {
  const engine = useEngine();
  const { type, id } = target;
  const loaded = useOnlineData(() => fetchOverwrites(engine, { type, id }), [engine, type, id]);
  return (
    <Loaded from={loaded} shape={<SkeletonRows count={6} />}>
      {(answer) => <LoadedEditor key={id} orgId={orgId} target={target} loaded={answer} />}
    </Loaded>
  );
}

type View = "basic" | "advanced" | "preview";

const describe = describeWith("Couldn't change the permissions.");

const OWN_LOSS = {
  title: "Take this from yourself?",
  text: "Unless a role of yours allows it, you lose it here, and only somebody else can give it back.",
  confirm: "Take it from me",
  danger: true,
};

const SYNC = { text: "The rules of its own are gone then.", confirm: "Sync", danger: true };

function useTargetName(orgId: string, { type, id }: OverwriteTarget): string {
  return useAppState(({ conversations, communities }) => {
    const { channels = [], categories = [] } = communities[orgId] ?? {};
    if (type === "category") return categories.find((one) => one.id === id)?.name ?? "the category";
    return `#${(conversations[id] ?? channels.find((one) => one.id === id))?.name ?? "channel"}`;
  });
}

/** People are added to such a channel one by one, whatever its rules say of everyone. */
function useIsForAdded(orgId: string, { type, id }: OverwriteTarget): boolean {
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
  const [answer, setAnswer] = useState(loaded);
  const [chosen, setChosen] = useState([EVERYBODY]);
  const isForAdded = useIsForAdded(orgId, target);

  const save = async (change: OverwriteChange) => {
    const current = await fetchOverwrites(engine, target);
    const override = change(current.overwrites);
    const saved = override ? await saveOverwrite(engine, orgId, target, override) : current;
    setAnswer(saved);
    if (saved.removed > 0)
      engine.notice("info", `${pluralize(saved.removed, "person", "people")} lost access.`);
  };
  const own = memberSubject(engine.device.userId);
  const isLeader = useIsLeader(orgId);
  const question = useQuestion();
  /** Nobody can give themselves what they have lost. */
  const careful = (changed: Override | null, act: () => void) => {
    if (isLeader || !takesFrom(answer.overwrites, own, changed)) act();
    else question.ask(OWN_LOSS, act);
  };
  const write = (change: OverwriteChange) =>
    careful(change(answer.overwrites), () => void action.run(() => save(change)));
  const name = useTargetName(orgId, target);
  const opening = useOwnDialog();
  const askToOpen = (act: () => void) => {
    opening.show((close) => (
      <OpenChannelDialog
        name={name}
        lasting="nobody forgets what they have read by then"
        onClose={close}
        onConfirm={() => {
          close();
          act();
        }}
      />
    ));
  };
  const setPrivate = (isPrivate: boolean) =>
    void action.run(async () => {
      if (isForAdded && !isPrivate) await updateChannel(engine, target.id, { kind: "PUBLIC" });
      await save((overwrites) =>
        isPrivate === isChannelPrivate(overwrites) ? null : everyoneViewOverride(overwrites, isPrivate),
      );
    });
  const shutOut = (subject: string) => {
    const change = (overwrites: readonly PermissionOverwrite[]) =>
      channelViewOverrideFor(overwrites, subject, false);
    const remove = async () => {
      const userId = memberOfSubject(subject);
      // Whoever is in a channel for people who are added reads on, whatever the rules say.
      if (isForAdded && userId !== null) await removeFromConversation(engine, target.id, userId);
      await save(change);
    };
    careful(change(answer.overwrites), () => void action.run(remove));
  };
  /** What can be taken back is taken back, and the first failure is told. */
  const sync = () =>
    action.run(async () => {
      const failures: unknown[] = [];
      // The user's own comes last: it may be what lets them take back the others.
      const seen = answer.overwrites.toSorted(
        (one, other) => Number(one.subject === own) - Number(other.subject === own),
      );
      for (const rules of seen) {
        await save((overwrites) => withoutRules(overwrites, rules)).catch((failure) =>
          failures.push(failure),
        );
      }
      if (failures.length > 0) throw failures[0];
    });

  const syncWithCategory = () => {
    const start = () => careful({ subject: own, allow: [], deny: [] }, () => void sync());
    if (keepsAnybodyOut(answer.overwrites)) askToOpen(start);
    else question.ask({ ...SYNC, title: `Sync ${name} with its category?` }, start);
  };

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
          onPrivate={(isPrivate) => (isPrivate ? setPrivate(true) : askToOpen(() => setPrivate(false)))}
          onRemove={shutOut}
          {...shared}
        />
      )}
      {view === "advanced" && <OverwritesGrid chosen={chosen} onChosen={setChosen} {...shared} />}
      {view === "preview" && (
        <EffectivePermissionPreview orgId={orgId} target={target} roles={answer.roles} revision={answer} />
      )}
      {!answer.canManage && <p className="faint">You can see these rules but not change them.</p>}
      {question.ui}
      {opening.ui}
    </div>
  );
}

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
    <ModalDialog title={`Permissions · ${title}`} className="dialog-steady" wide onClose={onClose}>
      <OverwritesEditor {...editor} />
    </ModalDialog>
  );
}
