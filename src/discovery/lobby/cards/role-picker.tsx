/** Newcomers give themselves roles by the community's questions, right on its front page. */
import { Check } from "lucide-react";
import { useState } from "react";
import type { LobbyView } from "../../../../contract/communities/lobby-records";
import { describeWith } from "../../../application/readable-error";
import { useEngine } from "../../../application/state/engine-context";
import { useAction } from "../../../application/ui/data/action";
import { UnsavedChanges } from "../../../application/ui/dialogs/unsaved-changes";
import { ErrorBanner } from "../../../application/ui/forms/forms";
import { fetchOnboarding, submitOnboardingAnswers } from "../../onboarding/onboarding-api";
import { toggleOnboardingOption } from "../../onboarding/toggle-onboarding-option";
import { useLobby } from "../lobby-context";
import "./role-picker.css";

const describeFailure = describeWith("Couldn't save your roles. Try again.");

type Prompt = LobbyView["pickRoles"]["prompts"][number];

/**
 * The ids of the options in all the given questions, in one flat list.
 */
const optionIds = (prompts: readonly Prompt[]) =>
  prompts.flatMap(({ options }) => options.map(({ id }) => id));

/** Only the questions that are being answered anew are held here: what others change meanwhile shows in the rest. */
export function OwnRoles() {
  const engine = useEngine();
  const { orgId, reload, view } = useLobby();
  const { prompts = [], answered = [] } = view.pickRoles;
  const action = useAction(describeFailure);
  // Maps a question's id to the full set of options picked for it, not to the difference. A
  // question without an entry shows the known answers.
  const [picks, setPicks] = useState<ReadonlyMap<string, ReadonlySet<string>>>(new Map());
  /** Until the page has been loaded again, it still tells of the answers before. */
  const [sent, setSent] = useState({ over: answered, answers: answered });
  // The arrays are compared by identity on purpose. `sent.over` is the very array that the page
  // held when the answers were saved, so they count only until a reload brings another array; from
  // then on the page's own answers hold.
  const known = new Set(sent.over === answered ? sent.answers : answered);
  // A question counts as changed when at least one of its options differs from the known answers.
  // Picking an option and taking it back leaves nothing to save.
  const changed = prompts.filter(({ id, options }) => {
    const own = picks.get(id);
    return own && options.some((option) => own.has(option.id) !== known.has(option.id));
  });
  // Entries that no longer differ are dropped while rendering, and React then renders again at
  // once. The size check ends this: after the pruning there are as many picks as changed
  // questions. An option picked and unpicked again leaves 0 changed against 1 pick, so that entry
  // goes.
  if (changed.length < picks.size) {
    setPicks(new Map([...picks].filter(([id]) => changed.some((prompt) => prompt.id === id))));
  }
  const save = async () => {
    // The current answers are fetched right before saving, because the list that is sent holds the
    // answers to the other questions too. Those on the page may be out of date by now.
    const { answered: current } = await fetchOnboarding(engine, orgId);
    // All options of a changed question are taken out first, then its picks are added. With the
    // current answers a1 and b1, and the first question changed to a2, b1 and a2 are sent.
    const others = (current ?? []).filter((id) => !optionIds(changed).includes(id));
    const answers = [...others, ...changed.flatMap(({ id }) => [...(picks.get(id) ?? [])])];
    await submitOnboardingAnswers(engine, orgId, answers);
    // If a request above throws, this isn't reached, and the picks stay for another try. Once it
    // is set, the picks equal the known answers, so they are pruned and the save button goes
    // without waiting for the reload.
    setSent({ over: answered, answers });
    engine.notice("info", "Your roles are updated.");
    reload();
  };
  return (
    <>
      {prompts.map((prompt) => (
        <Question
          key={prompt.id}
          prompt={prompt}
          picked={picks.get(prompt.id) ?? known}
          onPick={(options) => setPicks(new Map([...picks, [prompt.id, options]]))}
        />
      ))}
      <ErrorBanner text={action.error} />
      <UnsavedChanges active={changed.length > 0} />
      {changed.length > 0 && (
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

interface QuestionProps {
  prompt: Prompt;
  picked: ReadonlySet<string>;
  onPick: (options: ReadonlySet<string>) => void;
}

function Question({ prompt, picked, onPick }: QuestionProps) {
  // `picked` may be the known answers to all the questions. They are narrowed to this one's
  // options, so that what goes to `onPick` holds no ids of other questions.
  const own = new Set(optionIds([prompt]).filter((id) => picked.has(id)));
  return (
    <fieldset className="role-picker">
      <legend dir="auto">{prompt.title}</legend>
      <div>
        {prompt.options.map(({ id, title, emoji }) => (
          <button
            key={id}
            type="button"
            className="chip"
            aria-pressed={own.has(id)}
            onClick={() => onPick(toggleOnboardingOption(own, prompt, id))}
          >
            {own.has(id) && <Check size={14} aria-hidden />}
            <bdi>{emoji ? `${emoji} ${title}` : title}</bdi>
          </button>
        ))}
      </div>
    </fieldset>
  );
}
