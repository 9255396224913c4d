/*
 * Lets those who may edit a community write its onboarding questions, as one draft together with
 * the switch that turns them on. Stored settings become rows through questionsDraft, and each edit
 * replaces the list of questions in the draft. Saving sends only the finished rows and then reads
 * the settings back, after which unfinishedQuestions brings back the rows that weren't sent.
 */
import {
  ONBOARDING_LIMITS,
  type OnboardingSettings,
} from "../../../contract/communities/onboarding-settings";
import { useEngine } from "../../application/state/engine-context";
import { Loaded } from "../../application/ui/data/loaded";
import { useServedData } from "../../application/ui/data/served-data";
import { AddButton } from "../../application/ui/forms/add-button";
import { DraftForm } from "../../application/ui/settings/draft-form";
import { useRowKeys } from "../../application/ui/settings/row-keys";
import { SwitchSetting } from "../../application/ui/settings/setting";
import { Card } from "../../application/ui/settings/settings-card";
import { useDraft } from "../../application/ui/settings/use-draft";
import type { ChannelRow } from "../../community/channels/channel-tree";
import { useChannels } from "../../community/pickers/channel-choice";
import { rolesGroup } from "../../community/pickers/role-choice";
import { knownRoles, useGivableRoleChoices } from "../../community/roles/known-roles";
import { fetchOnboarding, saveOnboarding } from "./onboarding-api";
import { QuestionEditor } from "./question-editor";
import { newQuestion, questionsDraft, unfinishedQuestions, writtenPrompts } from "./question-rows";

interface QuestionsFormProps {
  orgId: string;
  settings: OnboardingSettings;
}

/**
 * Keyed by the fields of the draft for DraftForm, and used again as the titles of the switch and
 * the card.
 */
const NAMES = { enabled: "Ask new members", questions: "Onboarding questions" };

/**
 * Defined outside the component, so each render passes the same function on.
 */
const isPublic = ({ kind }: ChannelRow) => kind === "PUBLIC";

export function QuestionsForm({ orgId, settings }: QuestionsFormProps) {
  const engine = useEngine();
  const channels = useChannels(orgId, isPublic);
  // Only holds the question editors back until the roles are there. The choices they get come from
  // the hook below.
  const roles = useServedData(knownRoles, orgId);
  const draft = useDraft({
    stored: settings,
    read: questionsDraft,
    load: () => fetchOnboarding(engine, orgId),
    looksFirst: true,
    // The fetch waits for the save, so the draft goes on from what the server then holds and not
    // from the typed rows. If saving fails, nothing is fetched. The rev is sent along with the
    // questions.
    save: async ({ enabled, questions }, { rev }) => {
      await saveOnboarding(engine, orgId, enabled, writtenPrompts(questions), rev);
      return fetchOnboarding(engine, orgId);
    },
    keepUnfinished: unfinishedQuestions,
  });
  const { enabled, questions } = draft.value;
  // New questions have no id yet, so keys are taken by place here as well.
  const keys = useRowKeys(questions);
  // Gathers the roles chosen in all answers of the draft, including unsaved ones. Repeats stay in:
  // two answers giving r1 yield ["r1", "r1"].
  const chosen = questions.flatMap(({ options }) => options.flatMap(({ roleIds }) => roleIds));
  const given = rolesGroup(useGivableRoleChoices(orgId, chosen));
  return (
    <DraftForm draft={draft} names={NAMES}>
      <Card
        title={NAMES.questions}
        sub="New members answer these when they join. Answers can give roles without administrative permissions and open public channels."
      >
        <SwitchSetting
          title={NAMES.enabled}
          hint={enabled ? "On" : "Off"}
          on={enabled}
          onChange={(on) => draft.change({ enabled: on })}
        />
        <Loaded from={roles}>
          {() =>
            questions.map((question, place) => (
              <QuestionEditor
                key={keys[place]}
                number={place + 1}
                question={question}
                roles={given}
                channels={channels}
                onChange={(next) => draft.change({ questions: questions.with(place, next) })}
                onRemove={() => draft.change({ questions: questions.toSpliced(place, 1) })}
              />
            ))
          }
        </Loaded>
        {questions.length > 0 && (
          <p className="field-hint">A question is saved once it has a title and an answer.</p>
        )}
        {questions.length < ONBOARDING_LIMITS.prompts && (
          <AddButton
            label="Add a question"
            onClick={() => draft.change({ questions: [...questions, newQuestion()] })}
          />
        )}
      </Card>
    </DraftForm>
  );
}
