/** Where the rules are written, with what members will see of them. */
import {
  COMMUNITY_RULES_LIMITS,
  type CommunityRules,
} from "../../../contract/communities/community-rule-records";
import { useEngine } from "../../application/state/engine-context";
import { Loaded } from "../../application/ui/data/loaded";
import { useServedData } from "../../application/ui/data/served-data";
import { AddButton } from "../../application/ui/forms/add-button";
import { DraftForm } from "../../application/ui/settings/draft-form";
import { PageFrame } from "../../application/ui/settings/page-frame";
import { useRowKeys } from "../../application/ui/settings/row-keys";
import { Setting, SwitchSetting } from "../../application/ui/settings/setting";
import { Card } from "../../application/ui/settings/settings-card";
import { useDraft } from "../../application/ui/settings/use-draft";
import type { ChannelRow } from "../../community/channels/channel-tree";
import type { OrgDetail } from "../../community/org-records";
import { CHANNEL, useChannels } from "../../community/pickers/channel-choice";
import { KeptChoice } from "../../community/pickers/kept-choice";
import { useText } from "../../i18n/text";
import { RuleEditor } from "./rule-editor";
import { communityRules, fetchCommunityRules, saveCommunityRules } from "./rules-api";
import { type RulesDraft, titledRules, validateCommunityRules } from "./rules-draft";
import { RulesList } from "./rules-list";
import "./rules-settings-page.css";

/**
 * Waits for the stored rules before it renders the form, so `RulesForm` can start its draft from
 * them and needs no case for missing data.
 */
export default function RulesSettingsPage({ title, detail }: { title: string; detail: OrgDetail }) {
  const text = useText();
  const orgId = detail.org.id;
  return (
    <PageFrame title={title} lead={text("rules_settings_sub")}>
      <Loaded from={useServedData(communityRules, orgId)}>
        {(rules) => <RulesForm orgId={orgId} rules={rules} />}
      </Loaded>
    </PageFrame>
  );
}

/**
 * Turns the stored rules into what the form edits. A null description becomes an empty string,
 * because the validation calls `trim()` on it; `titledRules` makes blank ones null again. So `{
 * id: "r1", title: "Be kind", description: null }` becomes a row with the same id and title and
 * the description "". The id has to stay on the row, as it tells a saved rule from a new one.
 */
const draftOf = ({ channelId, required, rules }: CommunityRules): RulesDraft => ({
  channelId,
  required,
  rows: rules.map(({ description, ...rule }) => ({ ...rule, description: description ?? "" })),
});

/**
 * Voice channels, forums and channels of the kind PRIVATE can't be chosen. The function stands
 * outside the component, so `useChannels` gets the same one at every render.
 */
const isForRules = ({ voice, format, kind }: ChannelRow) => !voice && format === "text" && kind !== "PRIVATE";

/**
 * Keeps the channel, the switch and the rows in one draft. Each control hands `change` just the
 * field it is for, and the validation and the preview are worked out from the draft's value at
 * each render.
 */
function RulesForm({ orgId, rules }: { orgId: string; rules: CommunityRules }) {
  const engine = useEngine();
  const text = useText();
  const channels = useChannels(orgId, isForRules);
  const draft = useDraft({
    stored: rules,
    read: draftOf,
    load: () => fetchCommunityRules(engine, orgId),
    looksFirst: true,
    // `rev` is taken from the second argument because `draftOf` doesn't carry it over into the
    // draft.
    save: (value, { rev }) => saveCommunityRules(engine, orgId, value, rev),
  });
  const { value, change } = draft;
  const { channelId, required, rows } = value;
  // New rows have no id and two rows may hold the same text, so neither can serve as a key. With
  // the index instead, moving a rule would leave focus and field state at the old place.
  const keys = useRowKeys(rows);
  // Blank rows are missing here but stay in `rows`, where they still count for the add button.
  // With 25 rows, one of them blank, the preview counts 24 and the button is gone.
  const written = titledRules(rows);
  const names = {
    channelId: text("rules_channel_label"),
    required: text("rules_settings_require"),
    rows: text("rules_title"),
  };
  return (
    <DraftForm
      draft={draft}
      names={names}
      problem={validateCommunityRules(value)}
      words={{ save: text("rules_settings_save") }}
      actions={
        draft.isSaved && (
          <span className="rules-settings-page-saved" role="status">
            {text("rules_settings_saved")}
          </span>
        )
      }
    >
      <Card>
        <Setting title={names.channelId} hint={text("rules_settings_channel_hint")}>
          <KeptChoice
            label={names.channelId}
            kind={CHANNEL}
            from={channels}
            id={channelId}
            none={text("rules_settings_no_channel")}
            unseen="Another channel"
            onChoose={(id) => change({ channelId: id })}
          />
        </Setting>
        <SwitchSetting
          title={names.required}
          hint={text("rules_settings_require_hint")}
          on={required}
          onChange={(on) => change({ required: on })}
        />
      </Card>
      {rows.length > 0 && (
        <Card>
          {rows.map((_, place) => (
            <RuleEditor
              key={keys[place]}
              rows={rows}
              place={place}
              onRows={(next) => change({ rows: next })}
            />
          ))}
        </Card>
      )}
      {rows.length < COMMUNITY_RULES_LIMITS.rules && (
        <AddButton
          label={text("rules_settings_add")}
          onClick={() => change({ rows: [...rows, { title: "", description: "" }] })}
        />
      )}
      {written.length > 0 && (
        <Card title={`${names.rows} · ${written.length}`}>
          <RulesList rules={written} />
        </Card>
      )}
    </DraftForm>
  );
}
