import { useState } from "react";
import { CHANNEL_LIMITS } from "../../../contract/communities/channel-limits";
import type { Conversation } from "../../../contract/conversations/conversation-records";
import { describeWith, ReadableError } from "../../application/readable-error";
import type { CategoryRecord } from "../../application/state/app-state";
import { useAppState, useEngine, useServerFeature } from "../../application/state/engine-context";
import { useAction } from "../../application/ui/data/action";
import { wayOut } from "../../application/ui/data/way-out";
import { FormDialog } from "../../application/ui/dialogs/form-dialog";
import { ChoiceCards } from "../../application/ui/forms/choice-cards";
import { TextField } from "../../application/ui/forms/forms";
import { NameField } from "../../application/ui/forms/name-field";
import { useSameRequest } from "../../application/ui/forms/same-request";
import { SelectField } from "../../application/ui/forms/select-field";
import type { GoTo } from "../../application/ui/keys/message-boxes";
import { SwitchSetting } from "../../application/ui/settings/setting";
import { Card } from "../../application/ui/settings/settings-card";
import { COMMUNITY_ADMIN_FEATURES } from "../moderation/safety";
import { useOrgDetail } from "../permissions/access";
import { channelViewOverrideFor, everyoneViewOverride } from "../permissions/overwrites";
import { type Override, saveOverwrite } from "../permissions/overwrites-api";
import { useActiveRoleChoices } from "../roles/known-roles";
import { CHANNEL_TYPES, type ChannelChoice, channelKindFields } from "./channel-kinds";
import { useCommunityChannels } from "./channel-lists";
import { cleanChannelName } from "./channel-name";
import { getCommunityCategories } from "./channel-tree";
import {
  createCommunityChannel,
  DEFAULT_CHANNEL_OPTIONS,
  type PostingOptions,
  updateChannel,
} from "./channels-api";
import { PostingOptionsFields, RoleChips, RolesLine } from "./posting-options";

const describe = describeWith("Couldn't create the channel.");

interface CreateChannelDialogProps {
  orgId: string;
  /** The category that the dialog was opened at. */
  startsAt?: string | null;
  onClose: () => void;
}

/** A channel that is there, but may not be open yet to those who are meant to see it. */
interface HalfMade {
  channel: Conversation;
  /** The rules that it still needs before it opens; null where it stays as it was made. */
  missing: readonly Override[] | null;
}

export function CreateChannelDialog({ orgId, startsAt = null, onClose }: CreateChannelDialogProps) {
  const engine = useEngine();
  const action = useAction(describe);
  const withRoles = useServerFeature(COMMUNITY_ADMIN_FEATURES.permissions);
  const withSlowMode = useServerFeature("slowmode");
  const roles = useActiveRoleChoices(withRoles ? orgId : null);
  const once = useSameRequest();
  useCommunityChannels(orgId);
  const categories = useAppState((state) => getCommunityCategories(state, orgId));
  const places = placesFor(categories, useOrgDetail(orgId).perms.canCreateTop);
  const [chosenId, setCategoryId] = useState(startsAt);
  const categoryId = chosenId ?? places[0]?.value ?? NO_CATEGORY;
  const [type, setType] = useState<ChannelChoice>("text");
  const [name, setName] = useState("");
  const [topic, setTopic] = useState("");
  const [isPrivate, setPrivate] = useState(false);
  const [viewers, setViewers] = useState<string[]>([]);
  const [options, setOptions] = useState(DEFAULT_CHANNEL_OPTIONS);
  const [halfMade, setHalfMade] = useState<HalfMade | null>(null);

  const category = categories.find(({ id }) => id === categoryId);
  const mayBePrivate = type !== "announcement";
  const isForRoles = withRoles && mayBePrivate && isPrivate && viewers.length > 0;
  const title = cleanChannelName(name);

  const make = async (): Promise<HalfMade> => {
    const form = {
      name: title,
      topic,
      categoryId: categoryId || null,
      ...channelKindFields(type, isPrivate),
      options: withRoles ? chosenOptions(type, options, withSlowMode) : {},
    };
    const channel = await once(form, (requestId) => createCommunityChannel(engine, orgId, form, requestId));
    const letIn = viewers.map((roleId) => channelViewOverrideFor([], roleId, true));
    return { channel, missing: isForRoles ? [everyoneViewOverride([], true), ...letIn] : null };
  };

  /** Nobody else sees the channel before its rules stand: only then is it opened to those whom they let in. */
  const letRolesIn = async (channel: Conversation, missing: readonly Override[]) => {
    for (const [index, override] of missing.entries()) {
      setHalfMade({ channel, missing: missing.slice(index) });
      await saveOverwrite(engine, orgId, { type: "channel", id: channel.id }, override);
    }
    setHalfMade({ channel, missing: [] });
    await updateChannel(engine, channel.id, { kind: "PUBLIC" });
  };

  const create = async (goTo: GoTo) => {
    const { channel, missing } = halfMade ?? (await make());
    if (missing) {
      await letRolesIn(channel, missing).catch((error) => {
        throw new ReadableError(`${describe(error)} ${stillClosedText(channel)}`);
      });
    }
    onClose();
    goTo({ section: "home", conversationId: channel.id });
  };

  return (
    <FormDialog
      title={category ? `Create channel in ${category.name}` : "Create channel"}
      wide
      submit={{ label: "Create channel", busyLabel: "Creating…", disabled: name === "" }}
      action={action}
      isWritten={viewers.length > 0 || options.posterRoleIds.length > 0}
      onSubmit={() =>
        action.submit(title ? null : "Give the channel a name.", (left) => wayOut(left, create))
      }
      onClose={onClose}
    >
      <fieldset className="forms-step" disabled={halfMade !== null}>
        <ChoiceCards label="Channel type" choices={CHANNEL_TYPES} chosen={type} onChoose={setType} />
        <NameField
          label="Name"
          value={name}
          onValue={setName}
          maxLength={CHANNEL_LIMITS.name}
          placeholder={type === "voice" ? "Gaming Lounge" : "new-channel"}
          autoComplete="off"
          data-autofocus
        />
        <TextField
          label="Topic (optional)"
          value={topic}
          onValue={setTopic}
          maxLength={CHANNEL_LIMITS.topic}
        />
        {places.length > 0 && (
          <SelectField label="Category" value={categoryId} options={places} onValue={setCategoryId} />
        )}
        {mayBePrivate && (
          <PrivacyCard
            isPrivate={isPrivate}
            onPrivate={setPrivate}
            withRoles={withRoles}
            roles={roles}
            viewers={viewers}
            onViewers={setViewers}
          />
        )}
        {withRoles && (type === "text" || type === "voice") && (
          <PostingOptionsFields
            value={options}
            onChange={setOptions}
            voice={type === "voice"}
            roles={roles}
            withSlowMode={withSlowMode}
          />
        )}
      </fieldset>
    </FormDialog>
  );
}

const PRIVATE_FOR_ROLES = "Only the roles you pick can see it. Owners and community managers always can.";
const PRIVATE_FOR_PEOPLE =
  "Only the people you add can see it. Category permissions never add anyone to a private channel.";

interface PrivacyCardProps {
  isPrivate: boolean;
  onPrivate: (isPrivate: boolean) => void;
  withRoles: boolean;
  roles: ReturnType<typeof useActiveRoleChoices>;
  /** The roles that see a private channel. */
  viewers: string[];
  onViewers: (roleIds: string[]) => void;
}

function PrivacyCard({ isPrivate, onPrivate, withRoles, roles, viewers, onViewers }: PrivacyCardProps) {
  return (
    <Card>
      <SwitchSetting
        title="Private channel"
        hint={withRoles ? PRIVATE_FOR_ROLES : PRIVATE_FOR_PEOPLE}
        on={isPrivate}
        onChange={onPrivate}
      />
      {withRoles && isPrivate && (
        <RolesLine title="Who can access this channel?">
          <RoleChips
            label="Who can access this channel"
            roles={roles}
            picked={viewers}
            onChange={onViewers}
          />
        </RolesLine>
      )}
    </Card>
  );
}

const NO_CATEGORY = "";

function placesFor(categories: readonly CategoryRecord[], canCreateTop: boolean) {
  const offered = categories.filter(({ canCreateChannels }) => canCreateChannels);
  const named = offered.map(({ id, name }) => ({ value: id, label: name }));
  return canCreateTop ? [{ value: NO_CATEGORY, label: "No category" }, ...named] : named;
}

function chosenOptions(
  type: ChannelChoice,
  { stage, readOnly, posterRoleIds, slowmodeSec }: PostingOptions,
  withSlowMode: boolean,
): Partial<PostingOptions> {
  if (type === "voice") return { stage };
  if (type !== "text") return {};
  return {
    readOnly,
    posterRoleIds: readOnly ? posterRoleIds : [],
    ...(withSlowMode && { slowmodeSec }),
  };
}

function stillClosedText({ name }: Conversation): string {
  return `#${name} has been made, but the roles you picked can't see it yet. Press "Create channel" again to finish it.`;
}
