import { Plus } from "lucide-react";
import { useEngine } from "../../application/state/engine-context";
import { Loaded } from "../../application/ui/loaded";
import { useOnlineData } from "../../application/ui/online-data";
import { DraftForm } from "../../application/ui/settings/draft-form";
import { SwitchSetting } from "../../application/ui/settings/setting";
import { Card } from "../../application/ui/settings/settings-card";
import { useDraft } from "../../application/ui/settings/use-draft";
import type { ChannelRow } from "../../community/channels/channel-tree";
import { useChannels } from "../../community/pickers/channel-choice";
import { rolesGroup } from "../../community/pickers/role-choice";
import { fetchCommunityRoles } from "../../community/roles/roles-api";
import { fetchOnboarding, saveOnboarding } from "./onboarding-api";
import { ONBOARDING_LIMITS, type OnboardingSettings } from "./onboarding-settings";
import { QuestionEditor } from "./question-editor";
import { newQuestion, questionsDraft, writtenPrompts } from "./question-rows";
import "./questions-form.css";

interface QuestionsFormProps {
  orgId: string;
  settings: OnboardingSettings;
}

const NAMES = { enabled: "Ask new members", questions: "Onboarding questions" };

const isPublic = ({ kind }: ChannelRow) => kind === "PUBLIC";

export function QuestionsForm({ orgId, settings }: QuestionsFormProps) {
  const engine = useEngine();
  const channels = useChannels(orgId, isPublic);
  const roles = useOnlineData(async () => {
    const { roles: all } = await fetchCommunityRoles(engine, orgId);
    const active = all.filter(({ archived }) => !archived);
    return rolesGroup(active.map(({ id, name, color = null }) => ({ id, name, color })));
  }, [engine, orgId]);
  const draft = useDraft({
    stored: settings,
    read: questionsDraft,
    load: () => fetchOnboarding(engine, orgId),
    save: async ({ enabled, questions }) => {
      await saveOnboarding(engine, orgId, enabled, writtenPrompts(questions));
      return fetchOnboarding(engine, orgId);
    },
  });
  const { enabled, questions } = draft.value;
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
          {(known) =>
            questions.map((question, place) => (
              <QuestionEditor
                // biome-ignore lint/suspicious/noArrayIndexKey: a new question is only its place in the list
                key={place}
                number={place + 1}
                question={question}
                roles={known}
                channels={channels}
                onChange={(next) => draft.change({ questions: questions.with(place, next) })}
                onRemove={() => draft.change({ questions: questions.toSpliced(place, 1) })}
              />
            ))
          }
        </Loaded>
        {questions.length < ONBOARDING_LIMITS.prompts && (
          <button
            type="button"
            className="button secondary small questions-form-add"
            onClick={() => draft.change({ questions: [...questions, newQuestion()] })}
          >
            <Plus size={14} aria-hidden />
            Add a question
          </button>
        )}
      </Card>
    </DraftForm>
  );
}
