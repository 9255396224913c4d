/** Changes the front page beside it. Everything shows there at once, and stands in a draft until it is saved. */
import { Monitor, ScanEye, Smartphone, X } from "lucide-react";
import { useEffect, useId, useRef } from "react";
import { afterAsking } from "../../../application/navigation/leaving";
import { OneTimeSecretBox } from "../../../application/ui/copy";
import { useQuestion } from "../../../application/ui/dialogs/question";
import { DraftForm } from "../../../application/ui/settings/draft-form";
import { SwitchSetting } from "../../../application/ui/settings/setting";
import { Tabs } from "../../../application/ui/tabs";
import { pluralize } from "../../../i18n/pluralize";
import { LOBBY_FIELD_NAMES } from "../lobby-draft";
import { LobbyCardEditor } from "./card-editor";
import { LobbyLookEditor } from "./look-editor";
import { LobbySectionOrder } from "./section-order";
import { LobbyTemplatePicker } from "./template-picker";
import type { LobbyEditorState } from "./use-lobby-editor";
import "./lobby-editor.css";

/**
 * The order here is the order of the tabs, and the first entry is also what EditorTabs falls back
 * to. The const assertion keeps the ids as literals, so the id of a chosen tab fits the tab field
 * that show accepts. Each Panel is given the editor and nothing else.
 */
const TABS = [
  { id: "templates", label: "Templates", Panel: LobbyTemplatePicker },
  { id: "look", label: "Look", Panel: LobbyLookEditor },
  { id: "sections", label: "Sections", Panel: LobbySectionOrder },
] as const;

interface LobbyEditorProps {
  editor: LobbyEditorState;
  /**
   * LobbyEditor is handed the plain callback and passes it on to EditorHead wrapped in
   * afterAsking.
   */
  onClose: () => void;
}

/**
 * Puts one shared editor state around whatever is being edited. The selected card decides the
 * lower half: with a card it is that card's fields, with null it is the tabs. The key on
 * LobbyCardEditor makes React build it anew for another card, so no local state of the first card
 * carries over to the second.
 */
export function LobbyEditor({ editor, onClose }: LobbyEditorProps) {
  // count, not the draft's own isDirty, tells the form whether there is something to save, so the
  // save controls and the number shown agree. feedUrl is kept in the editor state and not in a
  // card, so it outlives a change of card and goes when onDone sets it to null.
  const { draft, settings, selected, count, problem, feedUrl, setFeedUrl } = editor;
  const changes = pluralize(count, "change");
  const question = useQuestion();
  const leaving = `Discard ${changes}?`;
  // This replaces draft.discard in the form, so cancelling there asks first. The discard that runs
  // after the answer also deselects the card, which brings the tabs back. The question appears
  // only because question.ui is rendered at the end of the section.
  const discard = () => question.ask({ title: leaving, confirm: "Discard", danger: true }, draft.discard);
  const place = useRef<HTMLElement>(null);
  // Whoever opens it, also from afar, goes on in it; in a card's fields they are already.
  useEffect(() => {
    if (place.current?.contains(document.activeElement)) return;
    // The chosen tab is found by its aria-selected mark. If nothing matches, the optional call
    // does nothing and the focus stays where it was. preventScroll keeps the page from jumping
    // when the editor appears beside it.
    place.current?.querySelector<HTMLElement>('[aria-selected="true"]')?.focus({ preventScroll: true });
  }, []);
  return (
    <section ref={place} className="lobby-editor" aria-label="Customize lobby">
      <EditorHead editor={editor} onClose={afterAsking(onClose)} />
      <DraftForm
        draft={{ ...draft, isDirty: count > 0, discard }}
        names={LOBBY_FIELD_NAMES}
        problem={problem}
        words={{
          unsaved: changes,
          discard: "Cancel",
          leaving,
          overtaken: "Someone else changed the lobby while you were editing. Your changes are kept.",
          takeTheirs: "Use theirs",
        }}
        actions={count === 0 && <span className="lobby-editor-calm">No changes yet</span>}
      >
        <SwitchSetting
          title="Show the lobby to members"
          hint="New members land here the first time they open the community."
          on={settings.enabled}
          onChange={(enabled) => draft.change({ enabled })}
        />
        {/* Whoever goes on to another card still has it before them. */}
        {feedUrl && <OneTimeSecretBox title="Feed URL" secret={feedUrl} onDone={() => setFeedUrl(null)} />}
        {selected ? (
          <LobbyCardEditor key={selected} editor={editor} card={selected} />
        ) : (
          <EditorTabs editor={editor} />
        )}
      </DraftForm>
      {question.ui}
    </section>
  );
}

/**
 * These buttons change only how the page is shown. They go through show and not through the draft,
 * so they never add to the count of changes. Width is one boolean behind two buttons: Desktop is
 * pressed while phone is false, Phone while it is true.
 */
function EditorHead({ editor, onClose }: LobbyEditorProps) {
  // show merges what it is given into the current place, so switching to the phone width leaves
  // preview as it was, and the other way round.
  const { phone, preview, show } = editor;
  return (
    <header className="lobby-editor-head">
      <h2>Customize lobby</h2>
      <fieldset className="lobby-editor-widths" aria-label="Preview width">
        <button
          type="button"
          className="icon-button"
          aria-label="Desktop"
          aria-pressed={!phone}
          onClick={() => show({ phone: false })}
        >
          <Monitor size={18} aria-hidden />
        </button>
        <button
          type="button"
          className="icon-button"
          aria-label="Phone"
          aria-pressed={phone}
          onClick={() => show({ phone: true })}
        >
          <Smartphone size={18} aria-hidden />
        </button>
      </fieldset>
      <button
        type="button"
        className="icon-button"
        aria-label={preview ? "Back to editing" : "Preview as a member"}
        aria-pressed={preview}
        onClick={() => show({ preview: !preview })}
      >
        <ScanEye size={18} aria-hidden />
      </button>
      <button type="button" className="icon-button" aria-label="Close the editor" onClick={onClose}>
        <X size={18} aria-hidden />
      </button>
    </header>
  );
}

/**
 * Switching tabs swaps one panel component for another, so a panel's own state is lost when it is
 * left. Edits survive, since they are held in the editor's draft.
 */
function EditorTabs({ editor }: { editor: LobbyEditorState }) {
  // One generated id goes both to Tabs and to the panel element, which lets assistive technology
  // connect the two.
  const panel = useId();
  // With the tab "look" this picks LobbyLookEditor. The capital letter matters, because JSX takes
  // a lowercase tag for an HTML element.
  const { Panel } = TABS.find(({ id }) => id === editor.tab) ?? TABS[0];
  return (
    <>
      <Tabs
        label="Editor"
        tabs={TABS}
        chosen={editor.tab}
        onChoose={(tab) => editor.show({ tab })}
        panelId={panel}
      />
      <div id={panel} className="lobby-editor-body scroll" role="tabpanel">
        <Panel editor={editor} />
      </div>
    </>
  );
}
