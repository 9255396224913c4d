/** What was found, as rows that can be opened. */

import { Building2, Compass, File as FileIcon, Pin } from "lucide-react";
import type { ReactNode } from "react";
import type { Conversation } from "../../../contract/conversations/conversation-records";
import { shortened } from "../../../contract/text/cutting";
import { textFinder } from "../../../contract/text/searching";
import { openDirectConversation } from "../../application/engine/conversations";
import type { Engine } from "../../application/engine/engine";
import { byRecentActivity } from "../../application/lists/conversation-lists";
import { conversationDisplayName } from "../../application/lists/conversation-names";
import { parseSearchQuery } from "../../application/lists/message-search";
import type { LocalMessage } from "../../application/messages/local-message";
import { messagePreviewText } from "../../application/messages/message-preview";
import { senderNameOf } from "../../application/messages/sender-name";
import { openAtMessage } from "../../application/navigation/jump-to-message";
import type { AppState } from "../../application/state/app-state";
import { Facts } from "../../application/ui/facts";
import type { GoTo } from "../../application/ui/keys/message-boxes";
import { ChannelKindIcon } from "../../community/channels/channel-kinds";
import { joinCommunityChannel } from "../../community/channels/channels-api";
import { ConversationIcon } from "../../community/channels/conversation-title";
import { openCommunity } from "../../community/open-community";
import { excerptAround } from "../../conversation/panels/search/excerpt";
import { formatListTime } from "../../i18n/dates";
import { pluralize } from "../../i18n/pluralize";
import { currentTexts } from "../../i18n/text";
import { UserAvatar } from "../../people/look/user-avatar";
import { PersonAvatar } from "../../people/person-summary";
import type { FoundChannel, FoundPerson, FoundWorkspace } from "./directory-search";
import { type Found, fileFinder, type SearchTab } from "./use-search";

const LONGEST_TEXT = 90;
const MOST_CONVERSATIONS = 100;

export interface SearchRow {
  key: string;
  icon: ReactNode;
  title: string;
  subtitle: ReactNode;
  open: (goTo: GoTo) => unknown;
}

export interface SearchSection {
  id: "conversations" | "channels" | "workspaces" | "groups" | "people" | "messages" | "files" | "pinned";
  title: string;
  rows: SearchRow[];
}

export function searchSections(
  engine: Engine,
  state: AppState,
  query: string,
  found: Found,
  tab: SearchTab,
): SearchSection[] {
  const { directory, messages, files, pinned } = found;
  // Only together with the other kinds do the user's own conversations have a section of their own.
  const talks = tab === "all" ? findConversations(engine, state, query) : [];
  const channels = tab === "channels" && query ? findConversations(engine, state, query, "CHANNEL") : [];
  const known = new Set([...talks, ...channels].map(({ id }) => id));
  const communities = query ? findCommunities(state, query) : [];
  const isOther = ({ id }: FoundWorkspace) => communities.every((community) => community.id !== id);
  const others = (conversations: readonly Conversation[]) => conversations.filter(({ id }) => !known.has(id));
  const conversationRows = (items: readonly Conversation[]) =>
    items.map((conversation) => conversationRow(engine, state, conversation));
  const sections: SearchSection[] = [
    { id: "conversations", title: "Conversations", rows: conversationRows(talks) },
    {
      id: "channels",
      title: "Channels",
      rows: conversationRows([...channels, ...others(directory.channels?.items ?? [])]),
    },
    {
      id: "workspaces",
      title: "Communities",
      rows: [
        ...[...communities, ...(directory.workspaces?.items ?? []).filter(isOther)].map(workspaceRow),
        ...discoverRows(query),
      ],
    },
    { id: "groups", title: "Groups", rows: conversationRows(others(directory.groups?.items ?? [])) },
    {
      id: "people",
      title: "People",
      rows: (directory.people?.items ?? []).map((person) => personRow(engine, person)),
    },
    { id: "messages", title: "Messages", rows: messageRows(engine, state, messages, query) },
    { id: "files", title: "Files", rows: fileRows(engine, state, files, query) },
    { id: "pinned", title: "Pinned", rows: messageRows(engine, state, pinned, query, true) },
  ];
  return sections;
}

/** The user's own, which are there before the service has answered. */
function findConversations(
  engine: Engine,
  state: AppState,
  query: string,
  type?: Conversation["type"],
): Conversation[] {
  const isFound = textFinder(query);
  return Object.values(state.conversations)
    .filter((conversation) => !type || conversation.type === type)
    .filter((conversation) => isFound(titleOf(engine, state, conversation)))
    .sort(byRecentActivity(state))
    .slice(0, MOST_CONVERSATIONS);
}

function findCommunities({ orgs }: AppState, query: string): FoundWorkspace[] {
  const isFound = textFinder(query);
  return orgs.filter(({ name }) => isFound(name));
}

function titleOf({ device }: Engine, { users }: AppState, conversation: Conversation): string {
  const name = conversationDisplayName(conversation, device.userId, users);
  return conversation.type === "CHANNEL" ? `#${name}` : name;
}

function conversationRow(
  engine: Engine,
  state: AppState,
  conversation: Conversation & Partial<FoundChannel>,
): SearchRow {
  const { id, type, orgId, joined, memberCount } = conversation;
  const title = titleOf(engine, state, conversation);
  const open = (goTo: GoTo) => goTo({ section: type === "CHANNEL" ? "home" : "dms", conversationId: id });
  if (type === "CHANNEL") {
    const org = conversation.orgName ?? state.orgs.find((known) => known.id === orgId)?.name ?? "Channel";
    return {
      key: id,
      icon: <ChannelKindIcon {...conversation} size={18} />,
      title,
      subtitle: <Facts of={[org, !joined && "not joined: opens and joins"]} />,
      open: async (goTo) => {
        if (!joined) await joinCommunityChannel(engine, id);
        open(goTo);
      },
    };
  }
  const icon = <ConversationIcon id={id} size={28} />;
  const members = pluralize(memberCount, "member");
  return { key: id, icon, title, subtitle: type === "GROUP" ? `Group · ${members}` : "Direct message", open };
}

function workspaceRow({ id, name, myRole }: FoundWorkspace): SearchRow {
  return {
    key: id,
    icon: <Building2 size={18} aria-hidden />,
    title: name,
    subtitle: myRole ? `Community · ${myRole.toLowerCase()}` : "Community",
    open: (goTo) => openCommunity(id, goTo),
  };
}

/** The way to communities that the user isn't in, for who looks for it by its name. */
function discoverRows(query: string): SearchRow[] {
  const text = currentTexts();
  const title = text("rail_discover");
  if (!textFinder(query)(title)) return [];
  const open = (goTo: GoTo) => goTo({ section: "discover" });
  const icon = <Compass size={18} aria-hidden />;
  return [{ key: "discover", icon, title, subtitle: text("discover_heading"), open }];
}

function personRow(engine: Engine, person: FoundPerson): SearchRow {
  const { id, displayName, username, nickname } = person;
  const title = nickname ?? displayName;
  return {
    key: id,
    icon: <PersonAvatar person={{ ...person, displayName: title }} size={28} />,
    title,
    subtitle: <Facts of={[nickname && displayName, `@${username}`]} />,
    open: async (goTo) => goTo({ section: "dms", conversationId: await openDirectConversation(engine, id) }),
  };
}

/** Of the conversations that the user is still in. */
function inKnown({ conversations }: AppState, messages: readonly LocalMessage[]) {
  return messages.flatMap((message) => {
    const conversation = conversations[message.conversationId];
    return conversation ? { message, conversation } : [];
  });
}

function messageRows(
  engine: Engine,
  state: AppState,
  messages: readonly LocalMessage[],
  query: string,
  isPinned = false,
): SearchRow[] {
  const words = parseSearchQuery(query).text;
  return inKnown(state, messages).map(({ message, conversation }) => {
    const { id, conversationId, senderUserId } = message;
    const { lead, match, rest } = excerptAround(message.text || messagePreviewText(message), words);
    const sender = state.users[senderUserId];
    const who = isPinned ? "Pinned" : senderName(message, state);
    return {
      key: id,
      icon: isPinned ? (
        <Pin size={18} aria-hidden />
      ) : (
        <UserAvatar
          userId={senderUserId}
          name={senderNameOf(message, state.users) ?? "Someone"}
          colorIndex={sender?.avatarColor ?? 0}
          photoRev={sender?.photoRev}
          size={28}
        />
      ),
      title: shortened(lead + match + rest, LONGEST_TEXT),
      subtitle: (
        <Facts of={[inPlace(who, titleOf(engine, state, conversation)), formatListTime(message.sortTs)]} />
      ),
      open: (goTo) => openAtMessage(engine, goTo, conversationId, id),
    };
  });
}

/** A message may have other files beside those that are sought. */
function fileRows(
  engine: Engine,
  state: AppState,
  messages: readonly LocalMessage[],
  query: string,
): SearchRow[] {
  const isFound = fileFinder(query);
  return inKnown(state, messages).flatMap(({ message, conversation }) => {
    const { conversationId, attachments } = message;
    const place = titleOf(engine, state, conversation);
    return attachments.filter(isFound).map(({ id, name }) => ({
      key: `${message.id} ${id}`,
      icon: <FileIcon size={18} aria-hidden />,
      title: name,
      subtitle: <Facts of={[inPlace(senderName(message, state), place), formatListTime(message.sortTs)]} />,
      open: (goTo) => openAtMessage(engine, goTo, conversationId, message.id),
    }));
  });
}

/** What the other one has written in a direct message stands under their name alone. */
function inPlace(who: string, place: string): ReactNode {
  if (who === place) return who;
  return (
    <>
      <bdi>{who}</bdi> in <bdi>{place}</bdi>
    </>
  );
}

function senderName(message: LocalMessage, { users }: AppState): string {
  return message.outgoing ? "You" : (senderNameOf(message, users) ?? "Someone");
}
