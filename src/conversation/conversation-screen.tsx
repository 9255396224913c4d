/** An open conversation: its head, what needs attention, what was said, and the field to say more. */
import { useEffect } from "react";
import type { Conversation } from "../../contract/conversations/conversation-records";
import { whenLive } from "../application/engine/messages/live-message";
import { loadLatest, loadOlder } from "../application/engine/messages/windows";
import { setReadingLatest } from "../application/engine/reading/reading";
import { otherDmMember } from "../application/lists/conversation-names";
import type { LocalMessage } from "../application/messages/local-message";
import { senderNameOf } from "../application/messages/sender-name";
import { showFirstCall } from "../application/navigation/jump-to-message";
import { navigateTo, onHere, type Route } from "../application/navigation/routes";
import { useShellDialogs } from "../application/navigation/shell-dialogs";
import { markStartupMilestone } from "../application/splash";
import { useAppState, useEngine } from "../application/state/engine-context";
import { goThere, speakIn } from "../application/ui/keys/message-boxes";
import { stringHash } from "../application/ui/pictures/avatar";
import { GroupAvatar } from "../application/ui/pictures/user-photos";
import { BotRepliesList } from "../bots/slash/bot-replies-list";
import { VoiceRoomPage } from "../calls/ui/voice-room-page";
import { useMemberDisplayIn } from "../community/members/member-display";
import { FirstStepsGate } from "../discovery/onboarding/first-steps-gate";
import { useRulesChannel } from "../discovery/rules/rules-api";
import { RulesConversationStart } from "../discovery/rules/rules-conversation-start";
import { UserAvatar } from "../people/look/user-avatar";
import { MessageRequestBar } from "../people/requests/message-request-bar";
import { Composer } from "./composer/composer";
import { DropHint, type FileDrop, useFileDrop } from "./composer/files/file-drop";
import { useAnsweredMessage } from "./composer/writing";
import { ConversationBanners } from "./conversation-banners";
import { ConversationHead, useConversationTitle } from "./conversation-head";
import { ForumView } from "./forum-view";
import { isInSight } from "./in-sight";
import { LostConversation } from "./lost-conversation";
import type { MessageRights } from "./message/message-place";
import { MessagesSkeleton } from "./messages-skeleton";
import { useMessageRights } from "./panels/message-rights";
import { ConversationStart } from "./timeline/conversation-start";
import { MessageList } from "./timeline/message-list";
import "./conversation-screen.css";

interface ConversationScreenProps {
  conversationId: string;
  route: Route;
}

interface PlaceProps {
  conversation: Conversation;
  route: Route;
}

export default function ConversationScreen({ conversationId, route }: ConversationScreenProps) {
  const conversation = useAppState((state) => state.conversations[conversationId]);
  const isSignedIn = useAppState((state) => state.me !== null);
  if (!conversation) return <LostConversation conversationId={conversationId} route={route} />;
  return isSignedIn && <OpenConversation conversation={conversation} route={route} />;
}

function OpenConversation({ conversation, route }: PlaceProps) {
  const title = useConversationTitle(conversation);
  const [replyTo, setReplyTo] = useAnsweredMessage(conversation.id);
  const isForum = conversation.type === "CHANNEL" && conversation.format === "forum";
  const { orgId, canPost, voice, format } = conversation;
  const rights = useMessageRights(conversation);
  const drop = useFileDrop(rights.postNow && !voice && !isForum && format !== "unknown");
  const reply = (message: LocalMessage) => {
    setReplyTo(message);
    speakIn({ conversationId: conversation.id, threadRoot: null });
  };
  return (
    <main className="conversation-screen" aria-label={`Conversation: ${title}`} {...drop.handlers}>
      <ConversationHead conversation={conversation} route={route} />
      <ConversationBanners conversation={conversation} />
      {conversation.voice ? (
        <VoiceRoomPage channel={conversation} />
      ) : isForum ? (
        <>
          <ForumView conversation={conversation} section={route.section} />
          <FirstStepsGate orgId={canPost ? orgId : null} />
        </>
      ) : (
        <>
          <Timeline conversation={conversation} route={route} title={title} rights={rights} onReply={reply} />
          <Foot
            conversation={conversation}
            title={title}
            replyTo={replyTo}
            onCancelReply={() => setReplyTo(null)}
            drop={drop}
          />
        </>
      )}
      {drop.over && <DropHint title={title} />}
    </main>
  );
}

interface TimelineProps extends PlaceProps {
  title: string;
  rights: MessageRights;
  onReply: (message: LocalMessage) => void;
}

function Timeline({ conversation, route, title, rights, onReply }: TimelineProps) {
  const engine = useEngine();
  const dialogs = useShellDialogs();
  const { id, orgId } = conversation;
  const messages = useAppState((state) => state.messages[id]);
  const isRules = useRulesChannel(orgId)?.channelId === id;
  const isShown =
    messages?.historyReady === true ||
    // What was shown last does until the service answers. Replies stand in their threads: of them alone, nothing would be
    // seen.
    messages?.items.some(({ threadRootId }) => threadRootId === null) === true;
  useEffect(() => {
    if (isShown) markStartupMilestone("view");
  }, [isShown]);
  const { opening, historyReady = false } = messages ?? {};
  useEffect(() => {
    if (opening === undefined || !historyReady) return;
    void showFirstCall(engine, id);
    return onHere(() => void showFirstCall(engine, id, true));
  }, [engine, id, opening, historyReady]);
  // Drawn before it is opened, it would be drawn twice.
  if (!isShown || opening === undefined) return <MessagesSkeleton />;

  const openThread = (message: LocalMessage) =>
    goThere(async (goTo) => {
      const live = await whenLive(engine, message);
      if (!live) return false;
      goTo({ section: route.section, conversationId: id, panel: "thread", threadRoot: live.id });
    });
  const review = () => {
    const [alert] = engine.state.get().identityAlerts;
    if (alert) dialogs.open({ kind: "identity", userId: alert.userId });
  };
  const { items, detached, unreadAfter, hasMore } = messages;
  return (
    <MessageList
      // Every opening of a conversation begins anew.
      key={opening}
      conversationId={id}
      items={items}
      detached={detached}
      unreadAfter={unreadAfter}
      historyReady={historyReady}
      hasMore={historyReady && hasMore}
      onLoadLatest={() => loadLatest(engine, id)}
      onReading={(isAtLatest) => setReadingLatest(engine, id, isAtLatest, isInSight)}
      onLoadOlder={() => loadOlder(engine, id)}
      rights={rights}
      onReply={onReply}
      onThread={(message) => void openThread(message)}
      onReview={review}
      start={
        isRules && orgId !== null ? (
          <RulesConversationStart orgId={orgId} />
        ) : (
          <Start conversation={conversation} route={route} title={title} />
        )
      }
    />
  );
}

function Start({ conversation, route, title }: PlaceProps & { title: string }) {
  const { userId } = useEngine().device;
  const { id, type, kind, closed, topic, photoRev, canManage } = conversation;
  const member = otherDmMember(conversation, userId);
  const user = useAppState((state) => (member ? (state.users[member.id] ?? member) : null));
  const color = user?.avatarColor ?? stringHash(id);
  const avatar =
    type === "GROUP" ? (
      <GroupAvatar conversationId={id} name={title} photoRev={photoRev} size={52} />
    ) : (
      user && (
        <UserAvatar userId={user.id} name={title} colorIndex={color} photoRev={user.photoRev} size={52} />
      )
    );
  const openDetails = () => navigateTo({ section: route.section, conversationId: id, panel: "details" });
  return (
    <ConversationStart
      type={type}
      kind={kind}
      closed={closed}
      topic={topic}
      title={title}
      color={color}
      avatar={avatar ?? undefined}
      onManage={type === "CHANNEL" && canManage ? openDetails : undefined}
    />
  );
}

interface FootProps {
  conversation: Conversation;
  title: string;
  replyTo: LocalMessage | null;
  onCancelReply: () => void;
  drop: FileDrop;
}

function Foot({ conversation, title, replyTo, onCancelReply, drop }: FootProps) {
  const { nicknames } = useMemberDisplayIn(conversation.id);
  const sender = useAppState(({ users }) => replyTo && senderNameOf(replyTo, users, nicknames)) || "Unknown";
  if (conversation.format === "unknown") {
    return (
      <p className="banner conversation-screen-unknown" role="status">
        This channel is of a kind this version of Vantro Web can't post in yet. Its messages are shown above.
      </p>
    );
  }
  if (conversation.request?.incoming) return <MessageRequestBar conversation={conversation} name={title} />;
  return (
    <>
      <BotRepliesList conversationId={conversation.id} />
      <Composer
        conversation={conversation}
        title={title}
        replyTo={replyTo}
        replyName={replyTo?.outgoing ? "yourself" : sender}
        onCancelReply={onCancelReply}
        dropped={drop.dropped}
        onDroppedTaken={drop.take}
      />
    </>
  );
}
