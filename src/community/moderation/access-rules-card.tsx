/** Who finds a community, how they come in, and the rules that they are shown before. */
import type { Org } from "../../../contract/communities/community-records";
import { useEngine } from "../../application/state/engine-context";
import { useAction } from "../../application/ui/data/action";
import { ChoiceCards } from "../../application/ui/forms/choice-cards";
import { ErrorBanner } from "../../application/ui/forms/forms";
import { TextArea } from "../../application/ui/forms/text-area";
import { DraftForm } from "../../application/ui/settings/draft-form";
import { Card } from "../../application/ui/settings/settings-card";
import { type OrgChanges, updateOrg } from "../org-api";
import { useOrgDraft } from "../settings/org-draft";
import { trimToNull } from "./safety";
import "./case-card.css";

/**
 * The ids are the values stored in the community: they are compared with org.visibility and sent
 * as they are.
 */
const VISIBILITIES = [
  { id: "private", label: "Only people with an invitation" },
  { id: "public", label: "Listed in Discover" },
] as const;
/**
 * Offered only while the community is public, since a private one is always set to "invite" when
 * it is made private here.
 */
const JOIN_POLICIES = [
  { id: "invite", label: "With an invitation" },
  { id: "open", label: "Anyone, from Discover" },
] as const;
/**
 * Limits the text field. The save step does not check the length again.
 */
const LONGEST_RULES = 2000;

interface AccessRulesCardProps {
  org: Org;
  /**
   * False disables the controls but keeps them readable.
   */
  canEdit: boolean;
}

/**
 * Two ways of saving meet here. A choice is sent as soon as it is clicked, while the rules are a
 * draft with a save button of their own. The fieldset is disabled while a choice is being sent, so
 * a second one cannot overtake it; the rules form lies outside and is not held up.
 */
export function AccessRulesCard({ org, canEdit }: AccessRulesCardProps) {
  const engine = useEngine();
  const action = useAction();
  // Sends only the fields that change. Going private sends visibility "private" and joinPolicy
  // "invite" in one request, because the join choice then disappears and an "open" policy would
  // remain behind it unseen. Going public sends visibility alone, as spreading false adds nothing,
  // and so leaves the policy as it was.
  const change = (changes: OrgChanges) => void action.run(() => updateOrg(engine, org.id, changes));
  return (
    <Card
      title="Access and rules"
      sub={
        canEdit
          ? "Who can find this community, how they join, and the rules shown before joining."
          : "Only people who can edit the community change these."
      }
    >
      <ErrorBanner text={action.error} />
      <fieldset className="case-card-choices" disabled={!canEdit || action.busy}>
        <ChoiceCards
          label="Who can find it"
          choices={VISIBILITIES}
          chosen={org.visibility}
          onChoose={(visibility) =>
            change({ visibility, ...(visibility === "private" && { joinPolicy: "invite" }) })
          }
        />
        {org.visibility === "public" && (
          <ChoiceCards
            label="Who can join"
            choices={JOIN_POLICIES}
            chosen={org.joinPolicy}
            onChoose={(joinPolicy) => change({ joinPolicy })}
          />
        )}
      </fieldset>
      <RulesForm org={org} canEdit={canEdit} />
    </Card>
  );
}

/**
 * Edits a copy of the rules through useOrgDraft, which is told how to read the text from the
 * community and how to save it.
 */
function RulesForm({ org, canEdit }: AccessRulesCardProps) {
  const engine = useEngine();
  const draft = useOrgDraft({
    org,
    // A text field needs a string, so missing rules are read as an empty text.
    read: ({ rules }) => ({ rules: rules ?? "" }),
    save: async (value) => {
      // The same trimmed value is sent and returned, so the draft is told what was really saved
      // and not what was typed with its blanks.
      const rules = trimToNull(value.rules);
      await updateOrg(engine, org.id, { rules });
      return { rules };
    },
  });
  const field = (
    <TextArea
      label="Rules"
      hint="Shown before someone joins, and on the community's home. Not end-to-end encrypted."
      rows={4}
      maxLength={LONGEST_RULES}
      placeholder="Be kind. No spam."
      disabled={!canEdit}
      value={draft.value.rules}
      onValue={(text) => draft.change({ rules: text })}
    />
  );
  // Readers get the disabled field alone, without the form and its save button. This stands after
  // the hooks, which must run in both cases.
  if (!canEdit) return field;
  // Blanks around the text are no change.
  const problem = trimToNull(draft.value.rules) === trimToNull(org.rules ?? "") ? "" : null;
  return (
    <DraftForm draft={draft} names={{ rules: "Rules" }} problem={problem} words={{ save: "Save rules" }}>
      {field}
    </DraftForm>
  );
}
