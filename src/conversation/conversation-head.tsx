/** The head of a conversation: what it is, and the tools for it. */
import { ArrowLeft, Pin, Search } from "lucide-react";
import type { ReactNode } from "react";
import type { Conversation } from "../../contract/conversations/conversation-records";
import { conversationDisplayName, otherDmMember } from "../application/lists/conversation-names";
import { navigateTo, type Route } from "../application/navigation/routes";
import { useShellDialogs } from "../application/navigation/shell-dialogs";
import { usePreferences } from "../application/preferences/prefs";
import { shortcutCombo, spokenCombo } from "../application/preferences/shortcuts";
import type { KnownUser } from "../application/state/app-state";
import { useAppState, useEngine } from "../application/state/engine-context";
import { Facts } from "../application/ui/facts";
import { GroupAvatar } from "../application/ui/pictures/user-photos";
import { ChannelKindIcon } from "../community/channels/channel-kinds";
import { formatMemberCount } from "../i18n/numbers";
import { type Translate, useText } from "../i18n/text";
import { UserAvatar } from "../people/look/user-avatar";
import { UserDisplayName } from "../people/look/user-name";
import { presenceText } from "../people/presence";
import { CallButtons } from "./call-buttons";
import { ChannelTools, PanelTools } from "./panels/head-tools";
import "./conversation-head.css";

interface HeadProps {
  conversation: Conversation;
  route: Route;
}

export function useConversationTitle(conversation: Conversation): string {
  const { userId } = useEngine().device;
  return useAppState((state) => conversationDisplayName(conversation, userId, state.users));
}

export function ConversationHead({ conversation, route }: HeadProps) {
  const text = useText();
  const { section } = route;
  return (
    <header className="conversation-head">
      <button
        type="button"
        className="icon-button conversation-head-back"
        aria-label={text("conv_back")}
        onClick={() => navigateTo({ section })}
      >
        <ArrowLeft className="turns" size={18} aria-hidden />
      </button>
      <Title conversation={conversation} route={route} />
      <CallTools conversation={conversation} />
      <ChannelTools conversation={conversation} />
      <PinsButton conversation={conversation} route={route} />
      <PanelTools conversation={conversation} route={route} />
      <HeaderSearchButton conversation={conversation} />
    </header>
  );
}

function Title({ conversation, route }: HeadProps) {
  const title = useConversationTitle(conversation);
  const { id, type } = conversation;
  const isChannel = type === "CHANNEL";
  const isOpen = route.panel === "details";
  return (
    <button
      type="button"
      className="conversation-head-title"
      aria-expanded={isOpen}
      onClick={() => togglePanel(route, id, "details")}
    >
      {isChannel && <ChannelTitle conversation={conversation} title={title} />}
      {type === "GROUP" && (
        <>
          <GroupAvatar conversationId={id} name={title} photoRev={conversation.photoRev} size={34} />
          <span className="two-lines">
            <TitleLine conversation={conversation}>{title}</TitleLine>
            <small>{formatMemberCount(conversation.memberCount)}</small>
          </span>
        </>
      )}
      {type === "DM" && <PersonTitle conversation={conversation} title={title} />}
      <span className="visually-hidden">Details</span>
    </button>
  );
}

function togglePanel({ section, panel }: Route, conversationId: string, wanted: "details" | "pinned"): void {
  navigateTo({ section, conversationId, panel: panel === wanted ? null : wanted });
}

interface TitleLineProps {
  conversation: Conversation;
  children: ReactNode;
}

function TitleLine({ conversation, children }: TitleLineProps) {
  return (
    <span className="conversation-head-name">
      <h1 dir="auto">{children}</h1>
      {conversation.archived && <span className="tag">Archived</span>}
    </span>
  );
}

function ChannelTitle({ conversation, title }: { conversation: Conversation; title: string }) {
  const { id, orgId, topic } = conversation;
  const isRules = useAppState(
    ({ orgs }) => orgs.find((org) => org.id === orgId)?.rulesChannel?.channelId === id,
  );
  return (
    <>
      <ChannelKindIcon {...conversation} rules={isRules} size={18} />
      <TitleLine conversation={conversation}>{title}</TitleLine>
      {topic && (
        <span className="conversation-head-topic" dir="auto">
          {topic}
        </span>
      )}
    </>
  );
}

/** Without another person it is the user's own notes. */
function PersonTitle({ conversation, title }: { conversation: Conversation; title: string }) {
  const text = useText();
  const { userId } = useEngine().device;
  const member = otherDmMember(conversation, userId);
  const user = useAppState((state) => (member ? (state.users[member.id] ?? member) : null));
  if (!user) return <TitleLine conversation={conversation}>{title}</TitleLine>;
  const { id, avatarColor, photoRev, online, presence } = user;
  return (
    <>
      <UserAvatar
        userId={id}
        name={title}
        colorIndex={avatarColor}
        photoRev={photoRev}
        size={34}
        online={online}
        presence={presence}
      />
      <span className="two-lines">
        <TitleLine conversation={conversation}>
          <UserDisplayName userId={id} name={title} />
        </TitleLine>
        <small>
          <Facts of={factsOf(text, user)} />
        </small>
      </span>
    </>
  );
}

function factsOf(text: Translate, person: KnownUser) {
  const { username, pronouns, presence, online, statusEmoji, statusText } = person;
  const status = [statusEmoji, statusText].filter(Boolean).join(" ");
  const present = presenceText(text, presence, online)?.toLowerCase();
  return [`@${username}`, pronouns, present, status];
}

function CallTools({ conversation }: Pick<HeadProps, "conversation">) {
  return conversation.type === "CHANNEL" || conversation.request ? null : (
    <CallButtons conversation={conversation} />
  );
}

function PinsButton({ conversation, route }: HeadProps) {
  const text = useText();
  if (conversation.voice) return null;
  return (
    <button
      type="button"
      className="icon-button conversation-head-wide"
      aria-label={text("conv_pins")}
      title={text("conv_pins")}
      aria-pressed={route.panel === "pinned"}
      onClick={() => togglePanel(route, conversation.id, "pinned")}
    >
      <Pin size={18} aria-hidden />
    </button>
  );
}

function HeaderSearchButton({ conversation }: Pick<HeadProps, "conversation">) {
  const text = useText();
  const dialogs = useShellDialogs();
  const { keybinds } = usePreferences();
  const name = useAppState(({ orgs }) => orgs.find(({ id }) => id === conversation.orgId)?.name);
  const label = name ? text("conv_search_in", { name }) : text("search_short");
  return (
    <button
      type="button"
      className="conversation-head-search conversation-head-wide"
      aria-label={label}
      aria-keyshortcuts={spokenCombo(shortcutCombo(keybinds, "search"))}
      onClick={() => dialogs.open({ kind: "search" })}
    >
      <Search size={16} aria-hidden />
      <span dir="auto">{label}</span>
    </button>
  );
}
