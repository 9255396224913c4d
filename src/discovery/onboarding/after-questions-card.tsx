/*
 * Edits two settings of a community: whether newcomers must finish onboarding before they take
 * part, and the channel they land in afterwards. `AfterQuestionsCard` draws the frame and waits
 * for the settings; `AfterQuestions` then holds them as a draft, which both controls change and
 * the form around them shows. The settings come from the `communitySettings` cache, of which only
 * these two fields are read here.
 */
import { Loaded } from "../../application/ui/data/loaded";
import { useServedData } from "../../application/ui/data/served-data";
import { DraftForm } from "../../application/ui/settings/draft-form";
import { Setting, SwitchSetting } from "../../application/ui/settings/setting";
import { Card } from "../../application/ui/settings/settings-card";
import type { ChannelRow } from "../../community/channels/channel-tree";
import type { CommunitySettings } from "../../community/org-api";
import { CHANNEL, useChannels } from "../../community/pickers/channel-choice";
import { KeptChoice } from "../../community/pickers/kept-choice";
import {
  type CommunitySettingsProps,
  communitySettings,
  useSettingsDraft,
} from "../../community/settings/settings-draft";

/**
 * Keyed like the draft's fields, and used both for the controls' titles and for the form's names
 * of them, so the two can't drift apart.
 */
const NAMES = { onboardingRequired: "Must finish before chatting", startChannelId: "Starting channel" };

export function AfterQuestionsCard({ orgId }: { orgId: string }) {
  return (
    <Card
      title="After the questions"
      sub="Only people who join from now on are held back. Everyone can redo onboarding from the community menu."
    >
      <Loaded from={useServedData(communitySettings, orgId)}>
        {(settings) => <AfterQuestions orgId={orgId} settings={settings} />}
      </Loaded>
    </Card>
  );
}

/**
 * Narrows the settings to what this card edits, so the draft holds nothing of the others.
 */
const fieldsOf = ({ onboardingRequired, startChannelId }: CommunitySettings) => ({
  onboardingRequired,
  startChannelId,
});

/**
 * What is offered as a starting channel: not voice, of text format and not private, in keeping
 * with the hint that everyone has to be able to see it.
 */
const isForAll = ({ voice, format, kind }: ChannelRow) => !voice && format === "text" && kind !== "PRIVATE";

function AfterQuestions(props: CommunitySettingsProps) {
  const channels = useChannels(props.orgId, isForAll);
  const draft = useSettingsDraft(props, fieldsOf, (fields) => fields);
  const { onboardingRequired, startChannelId } = draft.value;
  return (
    <DraftForm draft={draft} names={NAMES}>
      <SwitchSetting
        title={NAMES.onboardingRequired}
        hint="New members can read everything, but can't post or react until they've finished."
        on={onboardingRequired}
        onChange={(on) => draft.change({ onboardingRequired: on })}
      />
      <Setting
        title={NAMES.startChannelId}
        hint="Where people land once they finish. It has to be a channel everyone can see."
      >
        <KeptChoice
          label={NAMES.startChannelId}
          kind={CHANNEL}
          from={channels}
          id={startChannelId}
          none="Same as usual"
          unseen="Another channel"
          onChoose={(id) => draft.change({ startChannelId: id })}
        />
      </Setting>
    </DraftForm>
  );
}
