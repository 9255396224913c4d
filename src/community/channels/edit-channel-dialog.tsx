import { X } from "lucide-react";
import { type KeyboardEvent, type ReactNode, useId, useState } from "react";
import { nameProblem } from "../../../contract/accounts/name-rules";
import { CHANNEL_LIMITS } from "../../../contract/communities/channel-limits";
import type { Conversation, ForumTag } from "../../../contract/conversations/conversation-records";
import { cutText } from "../../../contract/text/cutting";
import { fetchConversation } from "../../application/engine/conversations";
import { describeWith, ReadableError } from "../../application/readable-error";
import { useAppState, useEngine, useServerFeature } from "../../application/state/engine-context";
import { ModalDialog } from "../../application/ui/dialogs/dialog";
import { FormButtons } from "../../application/ui/dialogs/form-dialog";
import { ErrorBanner, FormField, submitForm } from "../../application/ui/forms/forms";
import { NameField } from "../../application/ui/forms/name-field";
import { TextArea } from "../../application/ui/forms/text-area";
import { lazyPiece } from "../../application/ui/lazy-piece";
import { DraftQuestion } from "../../application/ui/settings/draft-question";
import { changedMembers } from "../../application/ui/settings/json-equal";
import { SwitchSetting } from "../../application/ui/settings/setting";
import { Card } from "../../application/ui/settings/settings-card";
import { type Draft, useDraft } from "../../application/ui/settings/use-draft";
import { SkeletonRows } from "../../application/ui/skeleton";
import { Tabs } from "../../application/ui/tabs";
import { COMMUNITY_ADMIN_FEATURES } from "../moderation/safety";
import { useCanManageWebhooks } from "../permissions/access";
import { OverwritesEditor } from "../permissions/overwrites-editor";
import { useActiveRoleChoices } from "../roles/known-roles";
import { cleanChannelName } from "./channel-name";
import {
  type ChannelChanges,
  DEFAULT_CHANNEL_OPTIONS,
  type PostingOptions,
  updateChannel,
} from "./channels-api";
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

export function EditChannelDialog({ channel: opened, onClose }: EditChannelDialogProps) {
  // What somebody else changes meanwhile shows at once.
  const channel = useAppState(({ conversations, communities }) => {
    const { channels = [] } = communities[opened.orgId ?? ""] ?? {};
    return conversations[opened.id] ?? channels.find(({ id }) => id === opened.id) ?? opened;
  });
  const { id, orgId, name } = channel;
  const formId = useId();
  const draft = useChannelDraft(channel, onClose);
  const withPermissions = useServerFeature(COMMUNITY_ADMIN_FEATURES.permissions) && orgId !== null;
  const withWebhooks = useCanManageWebhooks(channel);
  const [tab, setTab] = useState<"overview" | "permissions" | "webhooks">("overview");
  const tabs = [
    { id: "overview", label: "Overview" } as const,
    ...(withPermissions ? [{ id: "permissions", label: "Permissions" } as const] : []),
    ...(withWebhooks ? [{ id: "webhooks", label: "Webhooks" } as const] : []),
  ];
  const isAsked = Object.keys(draft.theirs).length > 0;
  const submit = { label: "Save", busyLabel: "Saving…", disabled: isAsked };
  const footer = (
    <>
      <DraftQuestion draft={draft} names={FIELD_NAMES} />
      <FormButtons {...{ formId, submit }} busy={draft.busy} />
    </>
  );
  return (
    <ModalDialog
      title={`Edit #${name || "channel"}`}
      className="dialog-steady"
      wide
      isWritten={draft.isDirty}
      onClose={onClose}
      footer={tab === "overview" && footer}
    >
      <div className="forms-step">
        {tabs.length > 1 && <Tabs label="Channel settings" tabs={tabs} chosen={tab} onChoose={setTab} />}
        <TabPart isShown={tab === "overview"}>
          <OverviewForm {...{ channel, formId, draft, withPermissions, onClose }} />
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

type Tag = Pick<ForumTag, "name"> & Partial<ForumTag>;

interface ChannelDraft extends PostingOptions {
  name: string;
  topic: string;
  isForum: boolean;
  forumTags: readonly Tag[];
  /** What stands in the field for one more. It is saved with the others, whether it was added or not. */
  newTag: string;
  guidelines: string;
}

const FIELD_NAMES: Readonly<Record<keyof ChannelDraft, string>> = {
  name: "Name",
  topic: "Topic",
  slowmodeSec: "Slowmode",
  stage: "Stage",
  textOnly: "Text only",
  noGifs: "No GIFs",
  readOnly: "Read-only",
  posterRoleIds: "Who can post",
  isForum: "Forum",
  forumTags: "Tags",
  newTag: "New tag",
  guidelines: "Post guidelines",
};

function draftOf({ name, topic, slowmodeSec, options, format, ...channel }: Conversation): ChannelDraft {
  const { stage, textOnly, noGifs, readOnly, posterRoleIds } = { ...DEFAULT_CHANNEL_OPTIONS, ...options };
  return {
    ...{ name: name ?? "", topic: topic ?? "", slowmodeSec },
    ...{ stage, textOnly, noGifs, readOnly, posterRoleIds },
    isForum: format === "forum",
    forumTags: channel.forumTags,
    newTag: "",
    guidelines: channel.guidelines ?? "",
  };
}

/** As it is saved. */
function written(value: ChannelDraft): ChannelChanges {
  const { name, topic, isForum, guidelines, newTag, ...draft } = value;
  return {
    ...draft,
    forumTags: isForum ? withNewTag(value) : value.forumTags,
    name: cleanChannelName(name),
    topic: topic.trim() || null,
    format: isForum ? "forum" : "text",
    guidelines: guidelines.trim() || null,
  };
}

function withNewTag({ forumTags, newTag }: Pick<ChannelDraft, "forumTags" | "newTag">): readonly Tag[] {
  const name = cutText(newTag.trim(), CHANNEL_LIMITS.tag);
  const isKnown = forumTags.some((tag) => tag.name.toLowerCase() === name.toLowerCase());
  return name && !isKnown ? [...forumTags, { name }] : forumTags;
}

function useChannelDraft(channel: Conversation, onSaved: () => void): Draft<ChannelDraft> {
  const engine = useEngine();
  return useDraft({
    stored: channel,
    read: draftOf,
    load: async () => (await fetchConversation(engine, channel.id)) ?? channel,
    looksFirst: true,
    save: async (value, base) => {
      const before = draftOf(base);
      if (!cleanChannelName(value.name)) throw new ReadableError("A channel needs a name.");
      // Who could post where only some can is forgotten with it.
      const posterRoleIds = before.readOnly && !value.readOnly ? [] : value.posterRoleIds;
      const changes = changedMembers(written(before), written({ ...value, posterRoleIds }));
      const saved = await updateChannel(engine, channel.id, { ...changes, baseRev: base.listsRev });
      onSaved();
      return saved;
    },
    describe,
  });
}

interface OverviewFormProps extends EditChannelDialogProps {
  formId: string;
  draft: Draft<ChannelDraft>;
  withPermissions: boolean;
}

const isLimited = ({ textOnly, noGifs, readOnly }: ChannelDraft) => textOnly || noGifs || readOnly;

function OverviewForm({ channel, formId, draft, withPermissions, onClose }: OverviewFormProps) {
  const { voice } = channel;
  const withSlowMode = useServerFeature("slowmode") && !voice;
  const mayBeForum = useServerFeature("community-channels") && !voice;
  const withTags = useServerFeature("forum-tags");
  const withGuidelines = useServerFeature("forum-guidelines");
  const roles = useActiveRoleChoices(withPermissions ? channel.orgId : null);
  const { value, change } = draft;
  const { isForum } = value;
  // A forum has none, but keeps to those that it had as a channel: they can still be lifted.
  const isHeld = isLimited(value) || isLimited(draftOf(channel));
  const hasPostingOptions = voice || (channel.kind !== "ANNOUNCEMENT" && (!isForum || isHeld));
  return (
    <form
      id={formId}
      className="forms-step"
      noValidate
      onSubmit={(event) => submitForm(event, draft.isDirty ? draft.save : onClose)}
    >
      <ErrorBanner text={draft.error} />
      <NameField
        label={FIELD_NAMES.name}
        value={value.name}
        onValue={(name) => change({ name })}
        maxLength={CHANNEL_LIMITS.name}
        autoComplete="off"
        data-autofocus
      />
      <TextArea
        label={FIELD_NAMES.topic}
        value={value.topic}
        onValue={(topic) => change({ topic })}
        maxLength={CHANNEL_LIMITS.topic}
        rows={2}
      />
      {withSlowMode && (
        <SlowModeField
          value={value.slowmodeSec}
          onValue={(slowmodeSec) => change({ slowmodeSec })}
          hint="How long each member waits between messages. People who manage the channel aren't slowed down."
        />
      )}
      {withPermissions && hasPostingOptions && (
        <PostingOptionsFields value={value} onChange={change} voice={voice} roles={roles} full />
      )}
      {mayBeForum && (
        <Card>
          <SwitchSetting
            title={FIELD_NAMES.isForum}
            hint="Posts with a title, each with its own replies. Messages already here stay."
            on={isForum}
            onChange={(on) => change({ isForum: on })}
          />
        </Card>
      )}
      {mayBeForum && isForum && withTags && (
        <TagsField forumTags={value.forumTags} newTag={value.newTag} onChange={change} />
      )}
      {mayBeForum && isForum && withGuidelines && (
        <TextArea
          label={FIELD_NAMES.guidelines}
          hint="Shown at the top of the forum and to everyone writing a post."
          value={value.guidelines}
          onValue={(guidelines) => change({ guidelines })}
          maxLength={CHANNEL_LIMITS.guidelines}
          rows={4}
        />
      )}
    </form>
  );
}

interface TagsFieldProps extends Pick<ChannelDraft, "forumTags" | "newTag"> {
  onChange: (patch: Partial<ChannelDraft>) => void;
}

function TagsField({ forumTags, newTag, onChange }: TagsFieldProps) {
  const id = useId();
  const isFull = withNewTag({ forumTags, newTag }).length > CHANNEL_LIMITS.tags;
  const problem = isFull
    ? `A forum has up to ${CHANNEL_LIMITS.tags} tags.`
    : newTag.trim()
      ? nameProblem(newTag)
      : null;
  const add = () => {
    if (!problem) onChange({ forumTags: withNewTag({ forumTags, newTag }), newTag: "" });
  };
  const addOnEnter = (event: KeyboardEvent) => {
    if (event.key !== "Enter") return;
    event.preventDefault();
    add();
  };
  return (
    <FormField id={id} label={FIELD_NAMES.forumTags} hint={problem ?? undefined}>
      {forumTags.length > 0 && (
        <div className="edit-channel-dialog-tags">
          {forumTags.map((tag) => (
            <span key={tag.name} className="chip">
              <span dir="auto">{tag.name}</span>
              <button
                type="button"
                aria-label={`Remove tag ${tag.name}`}
                onClick={() => onChange({ forumTags: forumTags.filter((other) => other !== tag) })}
              >
                <X size={12} aria-hidden />
              </button>
            </span>
          ))}
        </div>
      )}
      <div className="edit-channel-dialog-add">
        <input
          // Saving leads back here as long as the tag can't be added.
          ref={(field) => field?.setCustomValidity(problem ?? "")}
          id={id}
          className="input"
          aria-describedby={problem ? `${id}-hint` : undefined}
          aria-invalid={problem ? true : undefined}
          placeholder="Add a tag"
          maxLength={CHANNEL_LIMITS.tag}
          value={newTag}
          onChange={(event) => onChange({ newTag: event.target.value })}
          onKeyDown={addOnEnter}
        />
        <button
          type="button"
          className="button secondary"
          disabled={!newTag.trim() || problem !== null}
          onClick={add}
        >
          Add
        </button>
      </div>
    </FormField>
  );
}
