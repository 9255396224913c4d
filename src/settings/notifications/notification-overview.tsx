/** Where notifications stand for the whole account, for each community and for each conversation. */
import { useMemo, useState } from "react";
import type { Conversation } from "../../../contract/conversations/conversation-records";
import { communityMutedUntil, effectiveNotifyLevel } from "../../../contract/conversations/notify-rules";
import { textFinder } from "../../../contract/text/searching";
import { HOUR_MS } from "../../../contract/time/durations";
import { navigateTo } from "../../application/navigation/routes";
import { useShellDialogs } from "../../application/navigation/shell-dialogs";
import { workspaceIdFor } from "../../application/preferences/arrangement";
import { NOTIFY_LEVEL_LABELS } from "../../application/preferences/notify-levels";
import { shallowEqual, useAppState, useEngine } from "../../application/state/engine-context";
import { useAction } from "../../application/ui/data/action";
import { ErrorBanner } from "../../application/ui/forms/forms";
import { SearchField } from "../../application/ui/forms/search-field";
import { LongList } from "../../application/ui/lists/long-list";
import { useRedrawAt } from "../../application/ui/redraw-at";
import { PageSection } from "../../application/ui/settings/page-frame";
import { ButtonSetting, Setting } from "../../application/ui/settings/setting";
import { Card } from "../../application/ui/settings/settings-card";
import { conversationTitle, TitleInCommunity } from "../../community/channels/conversation-title";
import { formatFullDate } from "../../i18n/dates";
import { pauseNotificationsUntil } from "../../people/presence";
import { ruleSource } from "./rule-source";
import "./notification-overview.css";

const LONGEST_SEARCH = 80;

/**
 * Works out the account pause once and hands it down, so that the card at the top and the rows of
 * the finder agree on it.
 */
export function NotificationOverview() {
  // No signed-in user and no pause both become 0, which lies in the past and so counts as not
  // paused.
  const pausedUntil = useAppState(({ me }) => me?.notificationsPausedUntil ?? 0);
  // The end of a pause changes nothing in the state, so a redraw has to be arranged for that
  // moment. Without it, the page would go on saying "Paused until" until something else redrew it.
  useRedrawAt(pausedUntil);
  // A time that has passed may still be stored. It counts as no pause, and AccountPause then gets
  // null in its place.
  const isPaused = pausedUntil > Date.now();
  return (
    <PageSection
      title="Notification overview"
      text="Account pause applies on every device. Conversation rules follow channel → category → community. A direct @mention can still notify in a muted conversation; account pause silences message notifications."
    >
      <AccountPause pausedUntil={isPaused ? pausedUntil : null} />
      <CommunityRules />
      <RuleFinder isPaused={isPaused} />
    </PageSection>
  );
}

/**
 * Expects null or a time still to come; the caller has already sorted out pauses that are over.
 * Both buttons share one action, so neither can be pressed while the other's request is running.
 */
function AccountPause({ pausedUntil }: { pausedUntil: number | null }) {
  const engine = useEngine();
  const action = useAction();
  // Takes a point in time, not a length, and null ends the pause. Pausing at 10:00 gives 11:00;
  // pressing again at 10:30 gives 11:30, not 12:00, because the hour is counted from the click.
  const pause = (until: number | null) => void action.run(() => pauseNotificationsUntil(engine, until));
  return (
    <>
      <Card>
        <Setting
          title={
            pausedUntil === null
              ? "Account notifications active"
              : `Paused until ${formatFullDate(pausedUntil)}`
          }
        >
          <button
            type="button"
            className="button secondary small"
            disabled={action.busy}
            onClick={() => pause(Date.now() + HOUR_MS)}
          >
            Pause all for 1 hour
          </button>
          {pausedUntil !== null && (
            <button
              type="button"
              className="button secondary small"
              disabled={action.busy}
              onClick={() => pause(null)}
            >
              Resume all
            </button>
          )}
        </Setting>
      </Card>
      <ErrorBanner text={action.error} />
    </>
  );
}

/**
 * A mute is named before the level: while communityMutedUntil gives a time, the row says
 * "Temporarily muted" whatever level is set. A community without an entry in nav, or without a
 * level of its own, is shown with the label for "all".
 */
function CommunityRules() {
  const dialogs = useShellDialogs();
  // The selector builds a new object on each call, so it needs shallowEqual to compare orgs and
  // nav one by one. Compared by identity, the result would look changed every time.
  const { orgs, nav } = useAppState((state) => ({ orgs: state.orgs, nav: state.nav }), shallowEqual);
  if (orgs.length === 0) return null;
  return (
    <Card>
      {orgs.map(({ id, name }) => (
        <ButtonSetting
          key={id}
          title={name}
          onClick={() => dialogs.open({ kind: "communityNotifications", orgId: id, name })}
        >
          <span className="faint">
            {communityMutedUntil(nav[id]) === null
              ? NOTIFY_LEVEL_LABELS[nav[id]?.community?.level ?? "all"]
              : "Temporarily muted"}
          </span>
        </ButtonSetting>
      ))}
    </Card>
  );
}

/**
 * Keeps the title beside its conversation, so that searching and drawing use the same one without
 * working it out twice.
 */
interface FoundConversation {
  conversation: Conversation;
  title: string;
}

/**
 * Goes from all conversations to titled ones and then to those found. The two steps are memoised
 * apart, so typing repeats only the filtering, while a change to conversations or users works out
 * the titles again.
 */
function RuleFinder({ isPaused }: { isPaused: boolean }) {
  const { device } = useEngine();
  const [query, setQuery] = useState("");
  const conversations = useAppState((state) => state.conversations);
  const users = useAppState((state) => state.users);
  // Sorted by id, so the rows keep their order when a title changes. The sort works in place, but
  // on the new array that map made, so the state isn't touched.
  const titled = useMemo(
    () =>
      Object.values(conversations)
        .map((conversation) => ({
          conversation,
          title: conversationTitle({ conversations, users }, conversation.id, device.userId),
        }))
        .sort((one, other) => (one.conversation.id < other.conversation.id ? -1 : 1)),
    [conversations, users, device],
  );
  // The finder is built once for each query and then applied to every title.
  const found = useMemo(() => {
    const isFound = textFinder(query);
    return titled.filter(({ title }) => isFound(title));
  }, [titled, query]);
  // An empty result has two meanings, told apart by the query: with something typed, nothing
  // matched; with an empty field, there are no conversations to list.
  return (
    <Card>
      <div className="notification-overview-finder">
        <span className="field-label">Find a conversation’s notification rules</span>
        <SearchField
          label="Find notification rules"
          maxLength={LONGEST_SEARCH}
          value={query}
          onValue={setQuery}
        />
      </div>
      {found.length === 0 ? (
        <p className="faint notification-overview-none">
          {query ? "No matching conversations." : "No conversations yet."}
        </p>
      ) : (
        <div className="notification-overview-found scroll">
          <LongList
            label="Conversations"
            items={found}
            keyOf={idOf}
            nameOf={titleOf}
            row={(item) => <ConversationRule {...item} isPaused={isPaused} />}
          />
        </div>
      )}
    </Card>
  );
}

/**
 * These two stand outside the component so that LongList gets the same functions on each redraw.
 * Being constants declared below RuleFinder, they may be used only while it draws, not while the
 * module loads.
 */
const idOf = ({ conversation }: FoundConversation) => conversation.id;
const titleOf = ({ title }: FoundConversation) => title;

/**
 * Shows the level in force on the right and where it comes from under the title. An account pause
 * only adds "· Account paused" to the source; the level stays on show, so users can see what will
 * apply once the pause is over.
 */
function ConversationRule({ conversation, title, isPaused }: FoundConversation & { isPaused: boolean }) {
  const { id, categoryId } = conversation;
  // May be undefined when nav has no entry for the workspace. Both ruleSource and
  // effectiveNotifyLevel are handed it as it is.
  const prefs = useAppState(({ nav }) => nav[workspaceIdFor(conversation)]);
  // Picks out only the name, which is undefined when no community in orgs matches the
  // conversation's orgId.
  const community = useAppState(({ orgs }) => orgs.find((org) => org.id === conversation.orgId)?.name);
  return (
    <button
      type="button"
      className="person-row"
      onClick={() => navigateTo({ section: "activity", conversationId: id })}
    >
      <span className="two-lines">
        <strong dir="auto">
          <TitleInCommunity title={title} community={community} />
        </strong>
        <small>
          {ruleSource(prefs, conversation)}
          {isPaused && " · Account paused"}
        </small>
      </span>
      <small className="faint">{NOTIFY_LEVEL_LABELS[effectiveNotifyLevel(prefs, id, categoryId)]}</small>
    </button>
  );
}
