/** One conversation in a list: who or what it is, what was said last, and what is new. */
import { BellOff, Users } from "lucide-react";
import { memo, type ReactNode, useEffect, useState } from "react";
import type { Conversation } from "../../../contract/conversations/conversation-records";
import { isConversationMuted, isDirectConversation } from "../../application/lists/conversation-lists";
import { conversationDisplayName, otherDmMember } from "../../application/lists/conversation-names";
import { type RouteSection, routePath } from "../../application/navigation/routes";
import { usePreferences } from "../../application/preferences/prefs";
import { useAppState, useEngine } from "../../application/state/engine-context";
import { hasCommunityChannels } from "../../application/state/server-features";
import { useOwnDialog } from "../../application/ui/dialogs/own-dialog";
import { contextMenuHandlers, useMenuAnchor } from "../../application/ui/menus/menu";
import { useToday } from "../../application/ui/today";
import { ConversationIcon } from "../../community/channels/conversation-title";
import { formatListTime } from "../../i18n/dates";
import { formatMemberCount } from "../../i18n/numbers";
import { useText } from "../../i18n/text";
import { UserDisplayName } from "../../people/look/user-name";
import { ConversationArrangeMenu } from "../menus/arrange-menu";
import { useShownRoute } from "../shown-route";
import { LiveCallBadge } from "./live-call-badge";
import { MoreButton } from "./more-button";
import { NotSentMark, useIsNotSent } from "./not-sent-mark";
import { UnreadMarker, unreadMarkerFor, wordsForMark } from "./unread-marker";
import "./conversation-row.css";

interface ConversationRowProps {
  id: string;
  twoLine?: boolean;
  /** Draws nothing when there is nothing new, unless the conversation is open or something there wasn't sent. */
  hideRead?: boolean;
  /** Stands among the starred or in a section of the user's own. */
  inPlace?: boolean;
}

/** Drawn for itself: the others stay as they are when one moves to the top. */
export const ConversationRow = memo(function ConversationRow({
  id,
  twoLine = false,
  hideRead = false,
  inPlace = false,
}: ConversationRowProps) {
  const { device } = useEngine();
  const route = useShownRoute();
  // Without a community, the list of people is all there is.
  const isAmongPeople = useAppState((state) => state.orgs.length === 0 && hasCommunityChannels(state));
  const menu = useMenuAnchor();
  const dialog = useOwnDialog();
  const conversation = useAppState((state) => state.conversations[id]);
  const summary = useAppState((state) => state.local[id]);
  const title = useAppState(({ users }) =>
    conversation ? conversationDisplayName(conversation, device.userId, users) : "",
  );
  const muted = useAppState(
    (state) => conversation !== undefined && isConversationMuted(state, conversation),
  );
  const isNotSent = useIsNotSent(id);
  if (!conversation) return null;

  const isOpen = route.conversationId === id;
  const { unread = 0, mentions = 0, draft = "" } = summary ?? {};
  if (hideRead && unread === 0 && !isOpen && !isNotSent) return null;
  const news = { unread, mentions, muted, direct: isDirectConversation(conversation) };
  const classes = ["list-row", "conversation-row", twoLine && "two-line", muted && "muted"];
  if (unreadMarkerFor(news) !== "none") classes.push("unread");
  const signs = (
    <>
      <LiveCallBadge conversationId={id} />
      {muted && <BellOff className="conversation-row-muted" size={14} aria-hidden />}
      <UnreadMarker {...news} />
    </>
  );
  return (
    <div className="conversation-row-place" {...contextMenuHandlers(menu.openAt)}>
      <a
        href={routePath({ section: listSection(route.section, isAmongPeople), conversationId: id })}
        className={classes.filter(Boolean).join(" ")}
        aria-current={isOpen ? "page" : undefined}
      >
        {conversation.type === "CHANNEL" && <span className="visually-hidden">Channel </span>}
        <ConversationIcon id={id} size={twoLine ? 36 : 22} withPresence />
        {twoLine ? (
          <TwoLines conversation={conversation} title={title}>
            {signs}
          </TwoLines>
        ) : (
          <>
            <span className="list-row-name" dir="auto">
              {title}
            </span>
            {isNotSent ? <NotSentMark /> : draft && !isOpen && <DraftMark />}
            {conversation.type === "GROUP" && <Users size={14} aria-hidden />}
            {signs}
          </>
        )}
        <span className="visually-hidden">{wordsForMark(news)}</span>
      </a>
      <MoreButton of={title} menu={menu} className="conversation-row-more" />
      {menu.anchor && (
        <ConversationArrangeMenu
          conversation={conversation}
          title={title}
          inPlace={inPlace}
          menu={menu}
          show={dialog.show}
        />
      )}
      {dialog.ui}
    </div>
  );
});

/** Opening a conversation keeps the list that it was opened from. */
function listSection(section: RouteSection, isAmongPeople: boolean): RouteSection {
  if (isAmongPeople || section === "dms" || section === "friends" || section === "discover") return "dms";
  return section === "activity" ? section : "home";
}

function DraftMark() {
  const text = useText();
  return <small>{text("row_draft")}</small>;
}

interface TwoLinesProps {
  conversation: Conversation;
  title: string;
  children: ReactNode;
}

function TwoLines({ conversation, title, children }: TwoLinesProps) {
  const { device } = useEngine();
  const other = otherDmMember(conversation, device.userId);
  const lastActivityAt = useAppState((state) => state.local[conversation.id]?.lastActivityAt ?? 0);
  const today = useToday();
  const typer = useTyper(conversation.id);
  const isNotSent = useIsNotSent(conversation.id);
  const preview = isNotSent ? <NotSentLine /> : <Preview conversation={conversation} />;
  return (
    <span className="conversation-row-lines">
      <span>
        <strong className="list-row-name" dir="auto">
          {other ? <UserDisplayName userId={other.id} name={title} hideBadge /> : title}
        </strong>
        {lastActivityAt > 0 && <small dir="ltr">{formatListTime(lastActivityAt, today)}</small>}
      </span>
      <span>
        {typer === null ? preview : <TyperLine name={typer} />}
        {children}
      </span>
    </span>
  );
}

function NotSentLine() {
  return (
    <span className="list-row-name">
      <NotSentMark />
    </span>
  );
}

/** The name of who is writing, empty when it isn't known; null when nobody is. */
function useTyper(conversationId: string): string | null {
  const { device } = useEngine();
  const [now, setNow] = useState(Date.now);
  const [typerId, until] = useAppState(
    ({ typing }) =>
      Object.entries(typing[conversationId] ?? {}).find(
        ([userId, end]) => userId !== device.userId && end > now,
      ) ?? NOBODY,
    (one, other) => one[0] === other[0] && one[1] === other[1],
  );
  const name = useAppState(({ users }) => users[typerId]?.displayName ?? "");
  useEffect(() => {
    if (until === 0) return;
    const timer = setTimeout(() => setNow(Date.now()), Math.max(0, until - Date.now()));
    return () => clearTimeout(timer);
  }, [until]);
  return until > Date.now() ? name : null;
}

const NOBODY: [string, number] = ["", 0];

function TyperLine({ name }: { name: string }) {
  const text = useText();
  return (
    <span className="list-row-name conversation-row-typing" dir="auto">
      <span aria-hidden>
        {name ? (
          <>
            <bdi>{name}</bdi> {text("pipkin_one")}
          </>
        ) : (
          text("typing_pipkin")
        )}
        …
      </span>
      <span className="visually-hidden">{text("row_typing")}</span>
    </span>
  );
}

function Preview({ conversation }: { conversation: Conversation }) {
  const text = useText();
  const { listPreview } = usePreferences();
  const summary = useAppState((state) => state.local[conversation.id]);
  const isShown = listPreview === "all" || (listPreview === "unread" && (summary?.unread ?? 0) > 0);
  const { lastPreview, lastSenderName } = summary ?? {};
  let words: ReactNode = text("row_no_messages");
  if (conversation.type === "GROUP") words = formatMemberCount(conversation.memberCount);
  if (lastPreview) {
    const isNamed = lastSenderName && (conversation.type !== "DM" || lastSenderName === "You");
    // What was said gives the line its direction.
    words = (
      <>
        {isNamed && <bdi>{lastSenderName}</bdi>}
        {isNamed && ": "}
        {lastPreview}
      </>
    );
  }
  return (
    <span className="list-row-name" dir="auto">
      {isShown && words}
    </span>
  );
}
