/** What can be changed of the chosen card. */
import { ArrowLeft, ExternalLink } from "lucide-react";
import type { ComponentType } from "react";
import {
  LOBBY_LEADERBOARDS,
  LOBBY_LIMITS,
  type LobbySectionKey,
} from "../../../../contract/communities/lobby-records";
import { TextField } from "../../../application/ui/forms/forms";
import { TextArea } from "../../../application/ui/forms/text-area";
import { SwitchSetting } from "../../../application/ui/settings/setting";
import { cardTitle, LOBBY_SECTIONS, runLobbyAction } from "../cards/lobby-sections";
import { LOBBY_BOARD_LABELS } from "../cards/people-cards";
import { useLobby } from "../lobby-context";
import { toggleListValue, updateLobbySection } from "../lobby-draft";
import { FeedUrlPanel } from "./feed-url-panel";
import { LobbyButtonsEditor, LobbyFaqEditor, LobbyMainChannelsPicker } from "./list-editors";
import { LobbyChoiceField } from "./look-choice";
import type { EditedCard, LobbyEditorState } from "./use-lobby-editor";

interface EditorProps {
  editor: LobbyEditorState;
}

interface LobbyCardEditorProps extends EditorProps {
  card: EditedCard;
}

/**
 * Three cases share this frame. The top card has its own fields and no switch, since it isn't one
 * of the sections. A section with an entry in FIELDS gets its switch and then those fields, and a
 * section without one gets its switch and a hint about where its content comes from. Going back
 * only clears the selection; the draft is left as it is.
 */
export function LobbyCardEditor({ editor, card }: LobbyCardEditorProps) {
  const title = cardTitle(card);
  // "top" is no section key, so it can't be looked up in FIELDS and is told apart first.
  const Fields = card === "top" ? TopFields : FIELDS[card];
  return (
    <>
      <div className="lobby-editor-back">
        <button
          type="button"
          className="icon-button"
          aria-label="Back to all sections"
          onClick={() => editor.show({ selected: null })}
        >
          <ArrowLeft className="turns" size={18} aria-hidden />
        </button>
        <h3>{title}</h3>
      </div>
      <div ref={enterFields} className="lobby-editor-body scroll" tabIndex={-1}>
        {card !== "top" && <CardPlace editor={editor} card={card} />}
        {Fields ? (
          <Fields editor={editor} />
        ) : (
          card !== "top" && <FilledElsewhere editor={editor} card={card} />
        )}
      </div>
    </>
  );
}

/** Who has chosen a card writes on at once. */
function enterFields(body: HTMLElement | null): void {
  // The first input gets the focus, or the body itself if the card has none, which its tabIndex of
  // -1 allows. React calls this when the body appears and, with null, when it goes. It must stay a
  // function outside the component: one made anew in each render would be called each time and
  // pull the focus back to the first field while somebody types in another.
  (body?.querySelector<HTMLElement>(".input") ?? body)?.focus({ preventScroll: true });
}

/**
 * The switch and the column are saved in the section's entry in the settings, apart from the
 * card's content, so hiding a card loses none of it. The column can be chosen only in the
 * "classic" layout.
 */
function CardPlace({ editor, card }: EditorProps & { card: LobbySectionKey }) {
  const { draft, settings } = editor;
  const section = settings.sections.find(({ key }) => key === card);
  // Without an entry there is nothing to switch or to move, so the card's fields stand alone.
  if (!section) return null;
  return (
    <>
      <SwitchSetting
        title="Show this card"
        label={`Show ${cardTitle(card)}`}
        on={section.shown}
        onChange={(shown) => draft.change(updateLobbySection(settings, card, { shown }))}
      />
      {settings.look.layout === "classic" && (
        <LobbyChoiceField
          label="Column"
          choices={[
            { value: "main", label: "Main column" },
            { value: "side", label: "Side column" },
          ]}
          value={section.column}
          onChange={(column) => draft.change(updateLobbySection(settings, card, { column }))}
        />
      )}
    </>
  );
}

function TopFields({ editor }: EditorProps) {
  // The channels are handed on whole, because LobbyButtonsEditor leaves out the voice channels
  // itself.
  const { channels } = useLobby();
  const { draft, settings } = editor;
  // A missing tagline becomes an empty string, which keeps the field controlled and its count at
  // 0. The hint counts like `maxLength` does, so "Night owls" counts as 10.
  const tagline = settings.tagline ?? "";
  return (
    <>
      <TextField
        label="Tagline"
        hint={`${tagline.length}/${LOBBY_LIMITS.tagline}`}
        dir="auto"
        placeholder="Where night owls build games together"
        maxLength={LOBBY_LIMITS.tagline}
        value={tagline}
        onValue={(typed) => draft.change({ tagline: typed })}
      />
      <section className="lobby-editor-group">
        <h4>Buttons</h4>
        <p className="faint">The first one stands out.</p>
        <LobbyButtonsEditor
          buttons={settings.buttons}
          onChange={(buttons) => draft.change({ buttons })}
          channels={channels}
        />
      </section>
    </>
  );
}

/** The other cards are filled by what happens in the community, or on a page of its settings. */
const FIELDS: Readonly<Partial<Record<LobbySectionKey, ComponentType<EditorProps>>>> = {
  about: AboutFields,
  main_channels: MainChannelFields,
  // The components in this table are made once, when the module loads. Made within LobbyCardEditor
  // they would be new types in each render, and React would rebuild the fields and lose the focus
  // at each key press.
  faq: ({ editor: { draft, settings } }) => (
    <LobbyFaqEditor faq={settings.faq} onChange={(faq) => draft.change({ faq })} />
  ),
  leaderboard: BoardFields,
  feed: FeedUrlPanel,
  // Nothing can be changed here, so the editor isn't used. The entry is there for its own
  // explanation, which takes the place of the text and button in FilledElsewhere.
  who_runs_it: () => (
    <p className="faint">
      The owner, admins, and people whose roles let them edit the community or moderate it.
    </p>
  ),
};

function AboutFields({ editor: { draft, settings } }: EditorProps) {
  const about = settings.about ?? "";
  // Shown behind the count in the hint, so the marks stay in sight after the placeholder has gone.
  const marks = "Markdown: **bold**, *italic*, # headings, - lists, [links](https://…)";
  return (
    <TextArea
      label="About"
      hint={`${about.length}/${LOBBY_LIMITS.about} · ${marks}`}
      rows={9}
      placeholder={
        "What's this place about? Who's it for?\n\n**Bold**, *italic*, lists with - and [links](https://…) work."
      }
      maxLength={LOBBY_LIMITS.about}
      value={about}
      onValue={(typed) => draft.change({ about: typed })}
    />
  );
}

/**
 * Voice channels aren't offered as main channels. The picked ids pass through as they are, in the
 * order in which the lobby's settings keep them.
 */
function MainChannelFields({ editor: { draft, settings } }: EditorProps) {
  const { channels } = useLobby();
  return (
    <LobbyMainChannelsPicker
      ids={settings.mainChannelIds}
      onChange={(mainChannelIds) => draft.change({ mainChannelIds })}
      channels={channels.filter(({ voice }) => !voice)}
    />
  );
}

/**
 * The boxes stand in the fixed order of LOBBY_LEADERBOARDS, whatever the order in the settings.
 * Each click puts a board into the list or takes it out, and nothing here stops somebody from
 * clearing them all.
 */
function BoardFields({ editor: { draft, settings } }: EditorProps) {
  const { leaderboards } = settings;
  return (
    <fieldset className="lobby-editor-group">
      <legend className="field-label">Boards (several show as tabs)</legend>
      {LOBBY_LEADERBOARDS.map((board) => (
        <label key={board} className="check">
          <input
            type="checkbox"
            checked={leaderboards.includes(board)}
            onChange={() => draft.change({ leaderboards: toggleListValue(leaderboards, board) })}
          />
          {LOBBY_BOARD_LABELS[board]}
        </label>
      ))}
      <p className="faint">Levels fill in once a levels bot is running.</p>
    </fieldset>
  );
}

/**
 * Takes the sections without an entry in FIELDS, such as giveaways or rules. It shows the
 * section's text for the empty state even when the card has content, for that text also tells how
 * the card gets filled.
 */
function FilledElsewhere({ editor, card }: EditorProps & { card: LobbySectionKey }) {
  const { emptyText, call } = LOBBY_SECTIONS[card];
  return (
    <>
      <p className="faint">{emptyText}</p>
      {call && (
        <button type="button" className="button secondary small" onClick={() => runLobbyAction(card, editor)}>
          {call.label}
          <ExternalLink size={14} aria-hidden />
        </button>
      )}
    </>
  );
}
