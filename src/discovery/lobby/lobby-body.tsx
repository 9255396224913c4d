/** The front page itself: its head, and its cards in the order and the look that the community has chosen. */
import { ArrowLeft, Paintbrush } from "lucide-react";
import { type ReactNode, useRef } from "react";
import type { LobbySection } from "../../../contract/communities/lobby-records";
import { navigateTo } from "../../application/navigation/routes";
import { useDragReorder } from "../../application/ui/lists/drag-reorder";
import { CommunityAvatar, usePhotoUrl } from "../../application/ui/pictures/user-photos";
import { formatMemberCount } from "../../i18n/numbers";
import { useText } from "../../i18n/text";
import { GuideHomeCard } from "../guide/guide-home-card";
import { LobbySectionCard } from "./cards/section-card";
import { LobbyTopCard } from "./cards/top-card";
import type { EditedCard } from "./editor/use-lobby-editor";
import { useLobby } from "./lobby-context";
import { lobbyLookProps } from "./lobby-look";
import { isLobbyBare, lobbySectionStatus, splitLobbyColumns } from "./lobby-view";
import "./lobby-body.css";

interface LobbyBodyProps {
  /** The editor is on its way. */
  opening: boolean;
  /** It has just been closed, and the keys go on at the button that opens it. */
  wasEdited: boolean;
  /**
   * Called without a card, it opens the editor on the page as a whole.
   */
  onEdit: (selected?: EditedCard) => void;
}

/**
 * Draws the page for members and editors alike. What an editor gets on top depends on three
 * things: whether they may edit, whether the editor is open, and whether the page is in editing
 * mode.
 */
export function LobbyBody({ opening, wasEdited, onEdit }: LobbyBodyProps) {
  // editor and editing are not the same. The editor can be open while editing is false, and then
  // the Customize button, the hints for editing and the setup card are all left out.
  const { view, editor, editing } = useLobby();
  const { community, settings, canEdit } = view;
  // Looked up once here, because both the look of the page and the header use it.
  const banner = usePhotoUrl("banner", community.id, community.bannerRev);
  // Hidden cards are left out for editors too; they can be shown again from the editor's list of
  // sections. Filtering keeps the chosen order.
  const shown = settings.sections.filter((section) => section.shown);
  const isBare = isLobbyBare(view);
  // Stricter than isBare: no shown card may have the status "ok" either. A bare lobby with one
  // such card still offers editors the setup card, but members are not told that it isn't set up.
  const hasNothing = isBare && !shown.some(({ key }) => lobbySectionStatus(key, view) === "ok");
  // With the editor open, this only selects the card in it. Otherwise the parent is asked to open
  // the editor with that card.
  const edit = (card: EditedCard) => (editor ? editor.show({ selected: card }) : onEdit(card));
  return (
    <div {...lobbyLookProps(view, banner)}>
      <div className="lobby-look-backdrop" aria-hidden />
      <LobbyHeader banner={banner}>
        {canEdit && !editor && (
          <button
            type="button"
            className="button small on-picture"
            disabled={opening}
            // biome-ignore lint/a11y/noAutofocus: the editor's button that had the focus has gone
            autoFocus={wasEdited}
            onClick={() => onEdit()}
          >
            <Paintbrush size={14} aria-hidden />
            Customize
          </button>
        )}
      </LobbyHeader>
      {editing && <p className="lobby-body-hint">Drag the cards to move them. Click one to edit it.</p>}
      {isBare && canEdit && (editing || !editor) && <LobbySetupCard onPick={edit} />}
      {hasNothing && !canEdit && (
        <p className="lobby-body-hint">
          This community hasn't set up its lobby yet. Its channels are on the left.
        </p>
      )}
      <LobbyCards sections={shown} />
    </div>
  );
}

/**
 * Gets only the shown cards, but a drop is handed to the editor, which moves the card by key
 * within the full list. Hidden cards therefore stay in the order and are not lost by a drag.
 */
function LobbyCards({ sections }: { sections: readonly LobbySection[] }) {
  const { orgId, view, editor, editing } = useLobby();
  const cards = useRef<HTMLDivElement>(null);
  // The editor is null while it is closed, hence the wrapper with the optional call. The ref
  // surrounds both columns, so this one hook serves the cards of both.
  useDragReorder(cards, (...drop) => editor?.reorder(...drop), editing);
  // When side comes back empty, its element is not rendered at all, so no empty column remains.
  // The top card and the guide card are placed by hand in the main column, since neither is a
  // section; the guide card is left out during editing.
  const { main, side } = splitLobbyColumns(sections, view.settings.look.layout);
  return (
    <div ref={cards} className="lobby-body-columns">
      <div className="lobby-body-main">
        <LobbyTopCard />
        {!editing && <GuideHomeCard orgId={orgId} />}
        {main.map(({ key }) => (
          <LobbySectionCard key={key} sectionKey={key} />
        ))}
      </div>
      {side.length > 0 && (
        <div className="lobby-body-side">
          {side.map(({ key }) => (
            <LobbySectionCard key={key} sectionKey={key} />
          ))}
        </div>
      )}
    </div>
  );
}

interface LobbyHeaderProps {
  banner: string | null;
  /**
   * Stands inside the banner, over the picture. LobbyBody passes its Customize button, or false,
   * which React renders as nothing.
   */
  children: ReactNode;
}

/**
 * Without a banner address no inline style is set, and the look of that area is left to the
 * stylesheet.
 */
function LobbyHeader({ banner, children }: LobbyHeaderProps) {
  const text = useText();
  const { view } = useLobby();
  const { id, name, photoRev, memberCount, onlineCount } = view.community;
  return (
    <header className="lobby-body-header">
      <div className="lobby-body-banner" style={banner ? { backgroundImage: `url("${banner}")` } : undefined}>
        <button
          type="button"
          className="icon-button on-picture lobby-body-back"
          aria-label="Back to community"
          onClick={() => navigateTo({ section: "home" })}
        >
          <ArrowLeft className="turns" size={18} aria-hidden />
        </button>
        {children}
      </div>
      <div className="lobby-body-identity">
        <CommunityAvatar orgId={id} name={name} photoRev={photoRev} size={72} />
        <div>
          <h1 dir="auto">{name}</h1>
          <p>
            {formatMemberCount(memberCount)} · <span className="lobby-body-online" aria-hidden />
            {text("discover_online", { n: onlineCount })}
          </p>
        </div>
      </div>
    </header>
  );
}

/**
 * The const assertion keeps each card as a literal, so it can be passed on as an EditedCard. The
 * order counts: the first step gets the main button style, the others the secondary one.
 */
const FIRST_STEPS = [
  { card: "about", label: "Write an intro" },
  { card: "main_channels", label: "Pick main channels" },
  { card: "faq", label: "Add a FAQ" },
] as const;

/**
 * A step opens the editor straight on its card, through edit in LobbyBody.
 */
function LobbySetupCard({ onPick }: { onPick: (card: EditedCard) => void }) {
  // Only the wording depends on this. The steps are offered whether or not the lobby is shown to
  // members, so it can be filled before it is switched on.
  const { enabled } = useLobby().view.settings;
  return (
    <section className="lobby-body-setup" aria-label="Set up the lobby">
      <div>
        <h2>Nothing here yet</h2>
        <p>
          {enabled
            ? "This is the first thing new members see."
            : "It's hidden for now. Once you show it, it's the first thing new members see."}{" "}
          Give them a reason to stay.
        </p>
      </div>
      <div className="lobby-body-steps">
        {FIRST_STEPS.map(({ card, label }, place) => (
          <button
            key={card}
            type="button"
            className={place === 0 ? "button small" : "button secondary small"}
            onClick={() => onPick(card)}
          >
            {label}
          </button>
        ))}
      </div>
    </section>
  );
}
