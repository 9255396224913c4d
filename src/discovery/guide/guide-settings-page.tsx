/** Where the guide of a community is written. */
import { GUIDE_LIMITS } from "../../../contract/communities/guide-limits";
import { useEngine } from "../../application/state/engine-context";
import { useAction } from "../../application/ui/data/action";
import { useQuestion } from "../../application/ui/dialogs/question";
import { ErrorBanner } from "../../application/ui/forms/forms";
import { DraftForm } from "../../application/ui/settings/draft-form";
import { PageFrame } from "../../application/ui/settings/page-frame";
import { Card } from "../../application/ui/settings/settings-card";
import type { ChannelRow } from "../../community/channels/channel-tree";
import { fetchOrgDetail } from "../../community/org-api";
import type { OrgDetail } from "../../community/org-records";
import { useChannels } from "../../community/pickers/channel-choice";
import { useNewestOrg } from "../../community/settings/newest-org";
import { useOrgDraft } from "../../community/settings/org-draft";
import { saveCommunityGuide } from "./guide-api";
import { guideDraft, unfinishedGuide, writtenGuide } from "./guide-rows";
import { GuideRows } from "./guide-rows-editor";
import "./guide-settings-page.css";

/**
 * The keys are those of the draft's value. The form gets the whole table, while each card takes
 * its title from it, and the welcome field its label too, so a part has one name throughout the
 * page.
 */
const NAMES = { welcome: "Welcome", tasks: "Get started tasks", resources: "Resources" };

/**
 * Leaves voice channels out of what tasks and resources can point to. Declared outside the
 * component, it stays the same function from render to render.
 */
const isForReading = ({ voice }: ChannelRow) => !voice;

/**
 * One draft holds all three parts. Each card hands `draft.change` only its own field, and both row
 * editors choose from the one list of channels. Removing the guide goes past the draft, straight
 * to the service.
 */
export default function GuideSettingsPage({ title, detail }: { title: string; detail: OrgDetail }) {
  const engine = useEngine();
  const org = useNewestOrg(detail.org);
  const channels = useChannels(org.id, isForReading);
  const removal = useAction();
  const question = useQuestion();
  const draft = useOrgDraft({
    org,
    read: ({ guide }) => guideDraft(guide),
    // `writtenGuide` needs the stored guide beside the edited value, because it carries over
    // fields that this page doesn't show. The revision of the guide list goes along with the
    // write.
    save: async (value, { guide, listRevs }) => {
      await saveCommunityGuide(engine, org.id, writtenGuide(guide, value), listRevs?.guide);
      // The service has given ids to what is new.
      return { guide: (await fetchOrgDetail(engine, org.id)).org.guide };
    },
    keepUnfinished: unfinishedGuide,
  });
  const { welcome, tasks, resources } = draft.value;
  // `follow` comes after the save, so a failed removal throws before the draft is touched, and its
  // text shows up through `removal.error`. Unlike a normal save, this one writes null in the
  // guide's place and passes no revision.
  const remove = async () => {
    await saveCommunityGuide(engine, org.id, null);
    draft.follow();
  };
  // Nothing is deleted here. `removal.run` sits in the callback given to the question, and the
  // button that leads here is there only while the community has a guide.
  const askToRemove = () => {
    const text = "Its welcome, tasks and resources are deleted for everyone.";
    question.ask({ title: `Remove the guide of ${org.name}?`, text, confirm: "Remove", danger: true }, () => {
      void removal.run(remove);
    });
  };
  return (
    <PageFrame
      title={title}
      lead="Shown on the community's home. Each task opens a channel and is ticked once someone opens it, on their own device."
    >
      <DraftForm
        draft={draft}
        names={NAMES}
        actions={
          org.guide && (
            <button
              type="button"
              className="button plain small"
              disabled={removal.busy || draft.busy}
              onClick={askToRemove}
            >
              Remove the guide
            </button>
          )
        }
      >
        <ErrorBanner text={removal.error} />
        <Card title={NAMES.welcome}>
          <textarea
            className="input guide-settings-page-welcome"
            dir="auto"
            rows={3}
            aria-label={NAMES.welcome}
            maxLength={GUIDE_LIMITS.welcome}
            value={welcome}
            onChange={(event) => draft.change({ welcome: event.target.value })}
          />
        </Card>
        <Card title={NAMES.tasks}>
          <GuideRows
            kind="task"
            placeholder="Read the welcome"
            rows={tasks}
            channels={channels}
            onRows={(rows) => draft.change({ tasks: rows })}
          />
        </Card>
        <Card title={NAMES.resources}>
          <GuideRows
            kind="resource"
            placeholder="Rules and FAQ"
            rows={resources}
            channels={channels}
            onRows={(rows) => draft.change({ resources: rows })}
          />
        </Card>
      </DraftForm>
      {question.ui}
    </PageFrame>
  );
}
