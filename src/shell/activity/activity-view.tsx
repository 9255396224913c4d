/** What needs the user's attention, and what has changed in their community. */
import { Phone, Video } from "lucide-react";
import { type ComponentType, useState } from "react";
import { DAY_MS } from "../../../contract/time/durations";
import { syncRecentCalls } from "../../application/engine/call-log";
import { threadActivity } from "../../application/engine/messages/threads";
import { markRead } from "../../application/engine/reading/reading";
import { callsIn } from "../../application/engine/reading/thread-calls";
import {
  conversationsWithMentions,
  groupUnreadConversations,
  sectionOf,
  unreadCount,
} from "../../application/lists/conversation-lists";
import { quotedWords } from "../../application/messages/message-preview";
import { goToMessage } from "../../application/navigation/jump-to-message";
import { navigateTo } from "../../application/navigation/routes";
import type { ScreenProps } from "../../application/navigation/screens";
import type { AppState } from "../../application/state/app-state";
import { shallowEqual, useAppState, useEngine } from "../../application/state/engine-context";
import { serviceCache } from "../../application/state/service-cache";
import { keepUnchanged } from "../../application/state/unchanged";
import { useServed } from "../../application/state/use-served";
import { CountMark } from "../../application/ui/count-mark";
import { useAsyncData } from "../../application/ui/data/async-data";
import { FailedState } from "../../application/ui/empty-state";
import { Facts } from "../../application/ui/facts";
import { StillList } from "../../application/ui/lists/still-list";
import { MascotArt } from "../../application/ui/pictures/mascot-art";
import { SkeletonRows } from "../../application/ui/skeleton";
import { Tabs } from "../../application/ui/tabs";
import {
  ConversationIcon,
  communityName,
  conversationTitle,
  TitleInCommunity,
} from "../../community/channels/conversation-title";
import { formatTimeAgo } from "../../i18n/dates";
import { pluralize } from "../../i18n/pluralize";
import { useText } from "../../i18n/text";
import { markAllRead } from "../menus/reading";
import { ActivityCard, ActivityRow } from "./activity-card";
import { CommunityActivityCard } from "./community-activity-card";
import "./activity-view.css";

/** The answers stand in the state, with the calls that have come since. Whatever follows an absence changes this, too. */
const recentCalls = serviceCache({ load: syncRecentCalls, follows: "connectionsRev" });

const MISSED_CALL_WINDOW_MS = 7 * DAY_MS;
const MOST_MISSED_CALLS = 20;

type Filter = "all" | "mentions" | "unreads" | "threads" | "calls";

const CARDS: readonly [Filter, ComponentType<{ isAlone: boolean }>][] = [
  ["unreads", UnreadsCard],
  ["mentions", MentionsCard],
  ["calls", MissedCallsCard],
  ["threads", ThreadRepliesCard],
];

export default function ActivityView({ community }: ScreenProps) {
  const text = useText();
  const [filter, setFilter] = useState<Filter>("all");
  // Under "all" the unread conversations would only repeat the sidebar.
  const shown = CARDS.filter(([id]) => id === filter || (filter === "all" && id !== "unreads"));
  return (
    <main className="activity-view scroll" aria-label={text("nav_activity")}>
      <header>
        <h1>{text("nav_activity")}</h1>
        <button
          type="button"
          className="button secondary small"
          onClick={() => navigateTo({ section: "settings", settingsPage: "notifications" })}
        >
          {text("bell_label")}
        </button>
        <p className="muted">Mentions of you, and what changed in {community?.name ?? "your community"}.</p>
      </header>
      <Tabs<Filter>
        label="Show"
        tabs={[
          { id: "all", label: text("ap_all") },
          { id: "mentions", label: text("side_mentions") },
          { id: "unreads", label: text("side_unreads") },
          { id: "threads", label: "Threads" },
          { id: "calls", label: "Calls" },
        ]}
        chosen={filter}
        onChoose={setFilter}
      />
      {shown.map(([id, Card]) => (
        <Card key={id} isAlone={filter === id} />
      ))}
      {filter === "all" && community && <CommunityActivityCard key={community.id} orgId={community.id} />}
    </main>
  );
}

const openHere = (conversationId: string) => navigateTo({ section: "activity", conversationId });

function MentionsCard() {
  const ids = useAppState(
    (state) => conversationsWithMentions(state, null).map(({ id }) => id),
    shallowEqual,
  );
  return (
    <ActivityCard title="Unread mentions">
      <StillList className="plain-list" empty={<NoMentions />}>
        {ids.map((id) => (
          <MentionRow key={id} id={id} />
        ))}
      </StillList>
    </ActivityCard>
  );
}

function NoMentions() {
  return (
    <div className="activity-view-empty">
      <MascotArt pose="all-set" size={96} />
      <p>Nobody has mentioned you since you last read. You're all caught up.</p>
    </div>
  );
}

function MentionRow({ id }: { id: string }) {
  const engine = useEngine();
  const { device } = engine;
  const title = useAppState((state) => conversationTitle(state, id, device.userId));
  const community = useAppState((state) => communityName(state, id));
  const summary = useAppState((state) => state.local[id]);
  // A device that is new here knows only how many there are.
  const first = callsIn(engine, id).at(-1);
  const messageId = first?.messageId;
  const { data: message } = useAsyncData(
    async () => (messageId ? engine.store.message(messageId) : null),
    [engine, messageId],
  );
  const open = () => {
    if (first) void goToMessage(engine, id, first.messageId, { section: "activity" });
    else openHere(id);
  };
  return (
    <ActivityRow
      icon={<ConversationIcon id={id} />}
      title={<TitleInCommunity title={title} community={community} />}
      line={message ? quotedWords(message) : summary?.lastPreview}
      end={
        <>
          <small>{formatTimeAgo(first?.at ?? summary?.lastActivityAt ?? 0)}</small>
          <CountMark count={summary?.mentions ?? 0} kind="mention" />
        </>
      }
      onOpen={open}
    />
  );
}

function UnreadsCard() {
  const engine = useEngine();
  const groups = useAppState(groupUnreadConversations, (one, other) => keepUnchanged(one, other) === one);
  const readAll = () =>
    markAllRead(
      engine,
      groups.flatMap((group) => group.ids),
    );
  return (
    <ActivityCard
      title="Unreads"
      action={
        groups.length > 0 && (
          <button type="button" className="button secondary small" onClick={readAll}>
            Mark all read
          </button>
        )
      }
    >
      {groups.length === 0 && <p>All caught up.</p>}
      {groups.map(({ orgId, title, ids }) => (
        <section key={orgId}>
          <h3 className="group-heading">{title}</h3>
          <StillList className="plain-list">
            {ids.map((id) => (
              <UnreadRow key={id} id={id} />
            ))}
          </StillList>
        </section>
      ))}
    </ActivityCard>
  );
}

function UnreadRow({ id }: { id: string }) {
  const engine = useEngine();
  const title = useAppState((state) => conversationTitle(state, id, engine.device.userId));
  const preview = useAppState((state) => state.local[id]?.lastPreview);
  const unread = useAppState((state) => unreadCount(state, id));
  const section = useAppState(({ conversations }) => sectionOf(conversations[id]));
  return (
    <div className="activity-view-unread">
      <button
        type="button"
        className="person-row"
        onClick={() => navigateTo({ section, conversationId: id })}
      >
        <span className="two-lines">
          <strong dir="auto">{title}</strong>
          <small dir="auto">{preview}</small>
        </span>
        <CountMark count={unread} />
      </button>
      <button type="button" className="button secondary small" onClick={() => void markRead(engine, id)}>
        Mark as read
      </button>
    </div>
  );
}

function missedCalls({ callLog, conversations }: AppState) {
  const since = Date.now() - MISSED_CALL_WINDOW_MS;
  return callLog
    .filter(
      ({ outcome, at, conversationId }) =>
        outcome === "missed" && at > since && conversationId in conversations,
    )
    .slice(0, MOST_MISSED_CALLS);
}

function MissedCallsCard({ isAlone }: { isAlone: boolean }) {
  const { device } = useEngine();
  useServed(recentCalls, device.userId);
  const calls = useAppState(missedCalls, shallowEqual);
  const state = useAppState(({ conversations, users }) => ({ conversations, users }), shallowEqual);
  if (calls.length === 0 && !isAlone) return null;
  return (
    <ActivityCard title="Missed calls">
      {calls.length === 0 && <p>No missed calls in the last week.</p>}
      <StillList className="plain-list">
        {calls.map(({ callId, conversationId, video, at, startedBy, group }) => {
          const caller = state.users[startedBy]?.displayName ?? "Someone";
          const kind = `${group ? "group " : ""}${video ? "video" : "voice"}`;
          const Icon = video ? Video : Phone;
          return (
            <ActivityRow
              key={callId}
              icon={
                <span className="activity-row-icon missed">
                  <Icon size={18} aria-hidden />
                </span>
              }
              title={group ? conversationTitle(state, conversationId, device.userId) : caller}
              line={`Missed ${kind} call${group ? ` · started by ${caller}` : ""}`}
              end={<small>{formatTimeAgo(at)}</small>}
              onOpen={() => openHere(conversationId)}
            />
          );
        })}
      </StillList>
    </ActivityCard>
  );
}

function ThreadRepliesCard() {
  const engine = useEngine();
  const revision = useAppState(({ threadRev }) => threadRev);
  const { data, error, reload } = useAsyncData(() => threadActivity(engine), [engine, revision]);
  const state = useAppState(
    ({ conversations, orgs, users }) => ({ conversations, orgs, users }),
    shallowEqual,
  );
  return (
    <ActivityCard title="Thread replies">
      {!data && (error ? <FailedState onRetry={reload} /> : <SkeletonRows count={1} />)}
      {data?.length === 0 && <p>Replies in threads you started or joined show up here.</p>}
      <StillList className="plain-list">
        {(data ?? []).map(({ rootId, conversationId, root, replies, unseen, lastReplyAt, lastReplierId }) => {
          const title = root && !root.deleted ? quotedWords(root) || "Attachment" : "A thread";
          const line = [
            conversationId in state.conversations &&
              conversationTitle(state, conversationId, engine.device.userId),
            communityName(state, conversationId),
            pluralize(replies, "reply", "replies"),
            `last from ${state.users[lastReplierId]?.displayName ?? "someone"}`,
          ];
          return (
            <ActivityRow
              key={rootId}
              icon={<ConversationIcon id={conversationId} />}
              title={title}
              line={<Facts of={line} />}
              end={
                <>
                  <small>{formatTimeAgo(lastReplyAt)}</small>
                  <CountMark count={unseen} />
                </>
              }
              onOpen={() =>
                navigateTo({ section: "activity", conversationId, panel: "thread", threadRoot: rootId })
              }
            />
          );
        })}
      </StillList>
    </ActivityCard>
  );
}
