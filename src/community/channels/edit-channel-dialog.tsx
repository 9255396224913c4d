import { X } from "lucide-react";
import { type KeyboardEvent, type ReactNode, useId, useState } from "react";
import { nameProblem } from "../../../contract/accounts/name-rules";
import { CHANNEL_LIMITS } from "../../../contract/communities/channel-limits";
import type { Conversation, ForumTag } from "../../../contract/conversations/conversation-records";
import { cutText } from "../../../contract/text/cutting";
import { describeWith } from "../../application/readable-error";
import { useEngine, useServerFeature } from "../../application/state/engine-context";
import { keepUnchanged } from "../../application/state/unchanged";
import { useAction } from "../../application/ui/data/action";
import { ModalDialog } from "../../application/ui/dialogs/dialog";
import { FormButtons } from "../../application/ui/dialogs/form-dialog";
import { UnsavedChanges } from "../../application/ui/dialogs/unsaved-changes";
import { ErrorBanner, FormField, submitForm } from "../../application/ui/forms/forms";
import { NameField } from "../../application/ui/forms/name-field";
import { TextArea } from "../../application/ui/forms/text-area";
import { lazyPiece } from "../../application/ui/lazy-piece";
import { SwitchSetting } from "../../application/ui/settings/setting";
import { Card } from "../../application/ui/settings/settings-card";
import { SkeletonRows } from "../../application/ui/skeleton";
import { Tabs } from "../../application/ui/tabs";
import { COMMUNITY_ADMIN_FEATURES } from "../moderation/safety";
import { useCanManageWebhooks } from "../permissions/access";
import { OverwritesEditor } from "../permissions/overwrites-editor";
import { useActiveRoleChoices } from "../roles/known-roles";
import { cleanChannelName } from "./channel-name";
import { type ChannelChanges, DEFAULT_CHANNEL_OPTIONS, updateChannel } from "./channels-api";
import { PostingOptionsFields, SlowModeField } from "./posting-options";
import "./edit-channel-dialog.css";

const ChannelWebhooksPanel = lazyPiece(() => import("../webhooks/webhooks-panel"), {
  loading: <SkeletonRows of="people" />,
});

const describe = describeWith("Couldn't save the channel.");

interface EditChannelDialogProps {
  channel: Conversation;
  onClose: () => void;
}

export function EditChannelDialog({ channel, onClose }: EditChannelDialogProps) {
  const { id, orgId, name } = channel;
  const formId = useId();
  const action = useAction(describe);
  const withPermissions = useServerFeature(COMMUNITY_ADMIN_FEATURES.permissions) && orgId !== null;
  const withWebhooks = useCanManageWebhooks(channel);
  const [tab, setTab] = useState<"overview" | "permissions" | "webhooks">("overview");
  const tabs = [
    { id: "overview", label: "Overview" } as const,
    ...(withPermissions ? [{ id: "permissions", label: "Permissions" } as const] : []),
    ...(withWebhooks ? [{ id: "webhooks", label: "Webhooks" } as const] : []),
  ];
  const submit = { label: "Save", busyLabel: "Saving…" };
  return (
    <ModalDialog
      title={`Edit #${name || "channel"}`}
      className="dialog-steady"
      wide
      onClose={onClose}
      footer={tab === "overview" && <FormButtons {...{ formId, submit }} busy={action.busy} />}
    >
      <div className="forms-step">
        {tabs.length > 1 && <Tabs label="Channel settings" tabs={tabs} chosen={tab} onChoose={setTab} />}
        <TabPart isShown={tab === "overview"}>
          <OverviewForm {...{ channel, formId, action, withPermissions, onClose }} />
        </TabPart>
        {tab === "permissions" && orgId !== null && (
          <OverwritesEditor orgId={orgId} target={{ type: "channel", id }} />
        )}
        {orgId !== null && (
          <TabPart isShown={tab === "webhooks"}>
            <ChannelWebhooksPanel channel={channel} orgId={orgId} />
          </TabPart>
        )}
      </div>
    </ModalDialog>
  );
}

/** Hidden, not gone: what was changed or made in it is still there after a look at another tab. */
function TabPart({ isShown, children }: { isShown: boolean; children: ReactNode }) {
  const [wasShown, setShown] = useState(isShown);
  if (isShown && !wasShown) setShown(true);
  return wasShown && <div hidden={!isShown}>{children}</div>;
}

interface OverviewFormProps extends EditChannelDialogProps {
  formId: string;
  action: ReturnType<typeof useAction>;
  withPermissions: boolean;
}

type Tag = Pick<ForumTag, "name"> & Partial<ForumTag>;

function OverviewForm({ channel, formId, action, withPermissions, onClose }: OverviewFormProps) {
  const engine = useEngine();
  const { voice } = channel;
  const withSlowMode = useServerFeature("slowmode") && !voice;
  const mayBeForum = useServerFeature("community-channels") && !voice;
  const withTags = useServerFeature("forum-tags");
  const withGuidelines = useServerFeature("forum-guidelines");
  const roles = useActiveRoleChoices(withPermissions ? channel.orgId : null);

  const [name, setName] = useState(channel.name ?? "");
  const [topic, setTopic] = useState(channel.topic ?? "");
  const [slowmodeSec, setSlowmode] = useState(channel.slowmodeSec);
  const [options, setOptions] = useState({ ...DEFAULT_CHANNEL_OPTIONS, ...channel.options });
  const [isForum, setForum] = useState(channel.format === "forum");
  const [tags, setTags] = useState<readonly Tag[]>(channel.forumTags);
  const [guidelines, setGuidelines] = useState(channel.guidelines ?? "");
  const hasPostingOptions = voice || (!isForum && channel.kind !== "ANNOUNCEMENT");

  const { stage, textOnly, noGifs, readOnly, posterRoleIds } = options;
  const fields: ChannelChanges = {
    name: cleanChannelName(name),
    topic: topic.trim() || null,
    slowmodeSec,
    format: isForum ? "forum" : "text",
    forumTags: tags,
    guidelines: guidelines.trim() || null,
    stage,
    textOnly,
    noGifs,
    readOnly,
    posterRoleIds: readOnly ? posterRoleIds : [],
  };
  const [opened] = useState({ ...fields, posterRoleIds });
  const changes = changedFields(opened, fields);
  const isChanged = Object.keys(changes).length > 0;
  const save = async () => {
    if (isChanged) await updateChannel(engine, channel.id, changes);
    onClose();
  };
  return (
    <form
      id={formId}
      className="forms-step"
      noValidate
      onSubmit={(event) =>
        submitForm(event, () =>
          action.submit(cleanChannelName(name) ? null : "A channel needs a name.", save),
        )
      }
    >
      <ErrorBanner text={action.error} />
      <UnsavedChanges active={isChanged && !action.busy} />
      <NameField
        label="Name"
        value={name}
        onValue={setName}
        maxLength={CHANNEL_LIMITS.name}
        autoComplete="off"
        data-autofocus
      />
      <TextArea label="Topic" value={topic} onValue={setTopic} maxLength={CHANNEL_LIMITS.topic} rows={2} />
      {withSlowMode && (
        <SlowModeField
          value={slowmodeSec}
          onValue={setSlowmode}
          hint="How long each member waits between messages. People who manage the channel aren't slowed down."
        />
      )}
      {withPermissions && hasPostingOptions && (
        <PostingOptionsFields value={options} onChange={setOptions} voice={voice} roles={roles} full />
      )}
      {mayBeForum && (
        <Card>
          <SwitchSetting
            title="Forum"
            hint="Posts with a title, each with its own replies. Messages already here stay."
            on={isForum}
            onChange={setForum}
          />
        </Card>
      )}
      {mayBeForum && isForum && withTags && <TagsField tags={tags} onChange={setTags} />}
      {mayBeForum && isForum && withGuidelines && (
        <TextArea
          label="Post guidelines"
          hint="Shown at the top of the forum and to everyone writing a post."
          value={guidelines}
          onValue={setGuidelines}
          maxLength={CHANNEL_LIMITS.guidelines}
          rows={4}
        />
      )}
    </form>
  );
}

/** What was left as it was isn't sent: somebody else may have changed it since. */
function changedFields(opened: ChannelChanges, fields: ChannelChanges): ChannelChanges {
  const before: Readonly<Record<string, unknown>> = { ...opened };
  const changed = Object.entries(keepUnchanged(opened, fields)).filter(
    ([key, value]) => value !== before[key],
  );
  return Object.fromEntries(changed);
}

function TagsField({ tags, onChange }: { tags: readonly Tag[]; onChange: (tags: readonly Tag[]) => void }) {
  const id = useId();
  const [typed, setTyped] = useState("");
  const problem = typed.trim() ? nameProblem(typed) : null;
  const add = () => {
    if (problem) return;
    const name = cutText(typed.trim(), CHANNEL_LIMITS.tag);
    const isKnown = tags.some((tag) => tag.name.toLowerCase() === name.toLowerCase());
    if (name && !isKnown && tags.length < CHANNEL_LIMITS.tags) onChange([...tags, { name }]);
    setTyped("");
  };
  const addOnEnter = (event: KeyboardEvent) => {
    if (event.key !== "Enter") return;
    event.preventDefault();
    add();
  };
  return (
    <FormField id={id} label="Tags" hint={problem ?? undefined}>
      {tags.length > 0 && (
        <div className="edit-channel-dialog-tags">
          {tags.map((tag) => (
            <span key={tag.name} className="chip">
              <span dir="auto">{tag.name}</span>
              <button
                type="button"
                aria-label={`Remove tag ${tag.name}`}
                onClick={() => onChange(tags.filter((other) => other !== tag))}
              >
                <X size={12} aria-hidden />
              </button>
            </span>
          ))}
        </div>
      )}
      <div className="edit-channel-dialog-add">
        <input
          id={id}
          className="input"
          placeholder="Add a tag"
          maxLength={CHANNEL_LIMITS.tag}
          value={typed}
          onChange={(event) => setTyped(event.target.value)}
          onKeyDown={addOnEnter}
        />
        <button
          type="button"
          className="button secondary"
          disabled={!typed.trim() || problem !== null || tags.length >= CHANNEL_LIMITS.tags}
          onClick={add}
        >
          Add
        </button>
      </div>
    </FormField>
  );
}
