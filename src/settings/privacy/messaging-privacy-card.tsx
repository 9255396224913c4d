/*
 * Shows who may message the user, send requests, add them to groups or see them suggested, with a
 * row only where the server has the feature. `MessagingPrivacyCard` reads the three features and
 * hands them to `Rows`, which ties the rows to one set of saved settings. A choice passes just its
 * own field to `change`, and the resulting `settings` flow back into the controls.
 */
import { entryOf } from "../../../contract/reading/entry-of";
import { useServerFeature } from "../../application/state/engine-context";
import { ErrorBanner } from "../../application/ui/forms/forms";
import { PageSection } from "../../application/ui/settings/page-frame";
import { SelectSetting, SwitchSetting } from "../../application/ui/settings/setting";
import { Card } from "../../application/ui/settings/settings-card";
import { useSavedSettings } from "../../application/ui/settings/use-saved-settings";
import {
  DM_POLICIES,
  DM_POLICY_LABELS,
  fetchMessagingPrivacy,
  GROUP_ADD_POLICIES,
  GROUP_ADD_POLICY_LABELS,
  REQUEST_POLICIES,
  REQUEST_POLICY_LABELS,
  saveMessagingPrivacy,
} from "../../people/privacy";

/**
 * The keys are plain `string`, so the compiler won't notice a policy without a text. The row then
 * falls back to its general hint, as it also does before the settings are there.
 */
const GROUP_ADD_POLICY_TEXTS: Readonly<Record<string, string>> = {
  everyone: "Anyone who can find you can put you in a group chat.",
  friends: "Only your friends can put you in a group chat.",
  nobody: "No one can put you in a group chat, not even friends. You can still make your own groups.",
};

/**
 * Options come out in the order of `values`. The shared `Value` type makes the compiler demand a
 * label for each value.
 */
function optionsOf<Value extends string>(values: readonly Value[], labels: Readonly<Record<Value, string>>) {
  return values.map((value) => ({ value, label: labels[value] }));
}

/**
 * The features are checked out here so that `Rows`, and with it the hook that loads the settings,
 * is never mounted when all three are off.
 */
export function MessagingPrivacyCard() {
  const requests = useServerFeature("message-requests");
  const groupAdd = useServerFeature("group-add-policy");
  const suggest = useServerFeature("suggested-people");
  return requests || groupAdd || suggest ? <Rows {...{ requests, groupAdd, suggest }} /> : null;
}

interface RowsProps {
  requests: boolean;
  groupAdd: boolean;
  suggest: boolean;
}

/**
 * The title follows `requests` alone: with only `groupAdd` on, the section is called "Groups and
 * suggestions".
 */
function Rows({ requests, groupAdd, suggest }: RowsProps) {
  const { settings, error, busy, change } = useSavedSettings(fetchMessagingPrivacy, saveMessagingPrivacy);
  const disabled = !settings || busy;
  const groupPolicy = settings?.groupAddPolicy;
  return (
    <PageSection title={requests ? "Messages" : "Groups and suggestions"}>
      <ErrorBanner text={error} />
      <Card>
        {requests && (
          <SelectSetting
            title="Who can message you directly"
            hint="Others can send you a message request, which arrives without a notification."
            value={settings?.dmPolicy ?? "everyone"}
            options={optionsOf(DM_POLICIES, DM_POLICY_LABELS)}
            disabled={disabled}
            onChange={(dmPolicy) => change({ dmPolicy })}
          />
        )}
        {requests && (
          <SelectSetting
            title="Who can send you requests"
            hint="Message requests and connection requests. Anyone else is told you only accept messages from people you're connected with."
            value={settings?.requestPolicy ?? "everyone"}
            options={optionsOf(REQUEST_POLICIES, REQUEST_POLICY_LABELS)}
            disabled={disabled}
            onChange={(requestPolicy) => change({ requestPolicy })}
          />
        )}
        {groupAdd && (
          <SelectSetting
            title="Who can add you to group chats"
            hint={
              entryOf(GROUP_ADD_POLICY_TEXTS, groupPolicy ?? "") ??
              "Groups you make yourself are never affected."
            }
            value={groupPolicy ?? "friends"}
            options={optionsOf(GROUP_ADD_POLICIES, GROUP_ADD_POLICY_LABELS)}
            disabled={disabled}
            onChange={(groupAddPolicy) => change({ groupAddPolicy })}
          />
        )}
        {suggest && (
          <SwitchSetting
            title="Suggest me to people who share communities with me"
            hint="You show up in their Suggested list under Friends. Friends, people with a request waiting and blocked people never see you there."
            on={settings?.suggestable ?? false}
            disabled={disabled}
            onChange={(suggestable) => change({ suggestable })}
          />
        )}
      </Card>
    </PageSection>
  );
}
