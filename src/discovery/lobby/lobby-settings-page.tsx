/** The words of the front page as a plain form. Everything else about it is changed where it shows. */
import { BookOpen, ChevronRight, Paintbrush } from "lucide-react";
import { LOBBY_LIMITS, type LobbySettingsDocument } from "../../../contract/communities/lobby-records";
import { fetchLobbySettings, saveLobbySettings } from "../../application/api/lobby-api";
import { navigateTo } from "../../application/navigation/routes";
import { useEngine, useServerFeature } from "../../application/state/engine-context";
import { serviceCache } from "../../application/state/service-cache";
import { useServed } from "../../application/state/use-served";
import { Loaded } from "../../application/ui/data/loaded";
import { useServedData } from "../../application/ui/data/served-data";
import { ErrorBanner } from "../../application/ui/forms/forms";
import { DraftForm } from "../../application/ui/settings/draft-form";
import { PageFrame } from "../../application/ui/settings/page-frame";
import { ButtonSetting, SwitchSetting } from "../../application/ui/settings/setting";
import { Card } from "../../application/ui/settings/settings-card";
import { useDraft } from "../../application/ui/settings/use-draft";
import { channelLists } from "../../community/channels/channel-lists";
import type { OrgDetail } from "../../community/org-records";
import { LobbyFaqEditor, LobbyMainChannelsPicker } from "./editor/list-editors";
import { requestLobbyEditor } from "./editor-requests";
import { useLobbyChannels } from "./lobby-channels";
import {
  buildLobbyPatch,
  draftOf,
  LOBBY_FIELD_NAMES,
  listLobbyChanges,
  updateLobbySection,
  validateLobbyDraft,
} from "./lobby-draft";

/**
 * Held at module level, so mounts of the page share one cache, which is looked up by community id.
 * `follows` ties what is held to `communitiesRev`.
 */
const knownSettings = serviceCache({ load: fetchLobbySettings, follows: "communitiesRev" });

interface LobbySettingsPageProps {
  title: string;
  detail: OrgDetail;
}

/**
 * Only the form waits for the settings. The way to the live editor and the guide card stand
 * outside `Loaded`, so they are drawn whatever state the document is in. `LobbyWords` is mounted
 * with the document in hand and never has to deal with a missing one.
 */
export default function LobbySettingsPage({ title, detail }: LobbySettingsPageProps) {
  const orgId = detail.org.id;
  const hasGuide = useServerFeature("community-guide");
  // The request goes out before the navigation, so it already stands when the lobby section comes
  // up; the other way round, the lobby could be drawn before its editor had been asked for.
  const openEditor = () => {
    requestLobbyEditor(orgId);
    navigateTo({ section: "lobby" });
  };
  return (
    <PageFrame
      title={title}
      lead="The community's front page: new members land here the first time they open the community."
    >
      <Card>
        <ButtonSetting
          icon={<Paintbrush size={18} aria-hidden />}
          title="Open the live editor"
          hint="Layouts, colours, fonts, backgrounds, buttons, templates and the order of the cards, right on the lobby."
          onClick={openEditor}
        >
          <ChevronRight className="turns" size={18} aria-hidden />
        </ButtonSetting>
      </Card>
      <Loaded from={useServedData(knownSettings, orgId)}>
        {(document) => <LobbyWords orgId={orgId} document={document} />}
      </Loaded>
      {hasGuide && (
        <Card>
          <ButtonSetting
            icon={<BookOpen size={18} aria-hidden />}
            title="Community guide"
            hint="A welcome, first tasks and resources; shown in the lobby as its own card."
            onClick={() => navigateTo({ section: "workspace", workspacePage: "guide" })}
          >
            <ChevronRight className="turns" size={18} aria-hidden />
          </ButtonSetting>
        </Card>
      )}
    </PageFrame>
  );
}

/**
 * One reading of the document for three uses: the draft's starting point, the base of the patch
 * and the check for changes. If one of them read it differently, untouched fields could show up as
 * changes.
 */
const readDraft = ({ settings }: LobbySettingsDocument) => draftOf(settings);

function LobbyWords({ orgId, document }: { orgId: string; document: LobbySettingsDocument }) {
  const engine = useEngine();
  const channels = useLobbyChannels(orgId);
  // Taken only for its error, which the banner shows while there are no channels at all; a failed
  // reload over a list that is already there stays silent. The count includes voice channels, so a
  // community with nothing but those gets an empty picker and no error.
  const { error: channelsError } = useServed(channelLists, orgId);
  const draft = useDraft({
    stored: document,
    read: readDraft,
    // Asks the server afresh instead of reading `knownSettings`, so the draft gets what is stored
    // at that moment.
    load: () => fetchLobbySettings(engine, orgId),
    save: async (value, base) => {
      // The patch is the difference between the document the draft was based on and the edited
      // value, and it carries that document's `rev`. Built from the `document` prop instead, it
      // could pair the edits with a revision they were not made against. A failed call throws
      // before the notice, so "Lobby saved." appears only after a save.
      const saved = await saveLobbySettings(engine, orgId, buildLobbyPatch(readDraft(base), value, base.rev));
      engine.notice("info", "Lobby saved.");
      return saved;
    },
  });
  const { value, change } = draft;
  // The textarea and its counter need a string, so a missing text shows as empty and counts 0.
  // Typing and then deleting hands the draft an empty string, even where null stood before.
  const about = value.about ?? "";
  // Dirty takes two things: the draft says so, and `listLobbyChanges` finds at least one
  // difference from the stored document. An edit that comes to nothing by that list therefore
  // doesn't count as unsaved.
  return (
    <DraftForm
      draft={{ ...draft, isDirty: draft.isDirty && listLobbyChanges(readDraft(document), value).length > 0 }}
      names={LOBBY_FIELD_NAMES}
      problem={validateLobbyDraft(value)}
      words={{ discard: "Cancel" }}
    >
      <Card>
        <SwitchSetting
          title="Show the lobby to members"
          hint="Off: only people who can edit the community see it."
          on={value.enabled}
          onChange={(enabled) => change({ enabled })}
        />
      </Card>
      <Card title="About">
        <textarea
          className="input text-area"
          dir="auto"
          aria-label="About"
          rows={6}
          placeholder="What's this place about? Markdown works: **bold**, *italic*, - lists, [links](https://…)"
          maxLength={LOBBY_LIMITS.about}
          value={about}
          onChange={(event) => change({ about: event.target.value })}
        />
        <p className="field-hint">{`${about.length}/${LOBBY_LIMITS.about}`}</p>
      </Card>
      <Card
        title="Main channels"
        sub={`Up to ${LOBBY_LIMITS.mainChannels}, in the order people should open them. People only see the ones they can open.`}
      >
        <ErrorBanner text={channels.length === 0 ? channelsError : null} />
        <LobbyMainChannelsPicker
          ids={value.mainChannelIds}
          onChange={(mainChannelIds) => change({ mainChannelIds })}
          channels={channels.filter(({ voice }) => !voice)}
        />
      </Card>
      <Card title="FAQ">
        <LobbyFaqEditor faq={value.faq} onChange={(faq) => change({ faq })} />
      </Card>
      <Card>
        <SwitchSetting
          title="Show who runs it"
          hint="The owner, and people whose roles let them edit or moderate the community."
          on={value.showWhoRunsIt}
          onChange={(shown) => change(updateLobbySection(value, "who_runs_it", { shown }))}
        />
      </Card>
    </DraftForm>
  );
}
