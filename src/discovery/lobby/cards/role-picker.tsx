/** Newcomers give themselves roles by the community's questions, right on its front page. */
import { Check } from "lucide-react";
import { useState } from "react";
import type { LobbyView } from "../../../../contract/communities/lobby-records";
import { describeWith } from "../../../application/readable-error";
import { useEngine } from "../../../application/state/engine-context";
import { useAction } from "../../../application/ui/data/action";
import { ErrorBanner } from "../../../application/ui/forms/forms";
import { fetchOnboarding, submitOnboardingAnswers } from "../../onboarding/onboarding-api";
import { toggleOnboardingOption } from "../../onboarding/toggle-onboarding-option";
import { useLobby } from "../lobby-context";
import "./role-picker.css";

const describeFailure = describeWith("Couldn't save your roles. Try again.");

type Prompt = LobbyView["pickRoles"]["prompts"][number];

export function OwnRoles() {
  const { prompts = [], answered = [] } = useLobby().view.pickRoles;
  // Other answers than before begin a new choice.
  return <RolePicker key={answered.join()} prompts={prompts} answered={answered} />;
}

interface RolePickerProps {
  prompts: readonly Prompt[];
  answered: readonly string[];
}

function RolePicker({ prompts, answered }: RolePickerProps) {
  const engine = useEngine();
  const { orgId, reload } = useLobby();
  const action = useAction(describeFailure);
  const [picked, setPicked] = useState<ReadonlySet<string>>(() => new Set(answered));
  const offered = prompts.flatMap(({ options }) => options.map(({ id }) => id));
  const isChanged = offered.some((id) => picked.has(id) !== answered.includes(id));
  const save = async () => {
    const { answered: current } = await fetchOnboarding(engine, orgId);
    await submitOnboardingAnswers(engine, orgId, mergeRoleAnswers(current ?? [], offered, picked));
    engine.notice("info", "Your roles are updated.");
    reload();
  };
  return (
    <>
      {prompts.map((prompt) => (
        <fieldset key={prompt.id} className="role-picker">
          <legend dir="auto">{prompt.title}</legend>
          <div>
            {prompt.options.map(({ id, title, emoji }) => (
              <button
                key={id}
                type="button"
                className="chip"
                aria-pressed={picked.has(id)}
                onClick={() => setPicked(toggleOnboardingOption(picked, prompt, id))}
              >
                {picked.has(id) && <Check size={14} aria-hidden />}
                <bdi>{emoji ? `${emoji} ${title}` : title}</bdi>
              </button>
            ))}
          </div>
        </fieldset>
      ))}
      <ErrorBanner text={action.error} />
      {isChanged && (
        <button
          type="button"
          className="button small"
          disabled={action.busy}
          onClick={() => void action.run(save)}
        >
          Save my roles
        </button>
      )}
    </>
  );
}

/** Answers to questions that aren't asked here stay. */
function mergeRoleAnswers(
  earlier: readonly string[],
  offered: readonly string[],
  picked: ReadonlySet<string>,
): string[] {
  return [...earlier.filter((id) => !offered.includes(id)), ...offered.filter((id) => picked.has(id))];
}
