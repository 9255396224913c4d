/** How loudly a channel calls the user: muted for a while or for good, or at a level of its own. */
import { Bell, BellOff } from "lucide-react";
import type { Conversation } from "../../../../contract/conversations/conversation-records";
import {
  categoryNotifyLevel,
  chosenNotifyLevel,
  conversationMutedUntil,
} from "../../../../contract/conversations/notify-rules";
import {
  NOTIFY_LEVELS,
  type NotifyLevel,
  type WorkspacePrefs,
} from "../../../../contract/conversations/workspace-prefs";
import { workspaceIdFor } from "../../../application/preferences/arrangement";
import type { PrefOp } from "../../../application/preferences/workspace-prefs-changes";
import { arrange } from "../../../application/preferences/workspace-prefs-sync";
import { errorMessageOr } from "../../../application/readable-error";
import { useAppState, useEngine, useServerFeature } from "../../../application/state/engine-context";
import { type MenuGroup, menuChoices } from "../../../application/ui/menus/menu";
import { MenuButton } from "../../../application/ui/menus/menu-button";
import { useRedrawAt } from "../../../application/ui/redraw-at";
import { MUTE_DURATIONS } from "../../../community/channels/waits";
import type { TextKey } from "../../../i18n/catalog/keys";
import { formatClockTime, formatDayLabel, isSameDay } from "../../../i18n/dates";
import { useText } from "../../../i18n/text";

/**
 * Typed so that a new level without a text fails to compile.
 */
const LEVEL_TEXTS = {
  all: "bell_all",
  mentions: "bell_mentions",
  none: "bell_nothing",
} as const satisfies Record<NotifyLevel, TextKey>;

/** In the order of the durations. */
const DURATION_TEXTS = ["bell_15m", "bell_1h", "bell_3h", "bell_8h", "bell_24h", "bell_until_on"] as const;

/**
 * Names the day only when it isn't today: eight hours from 22:00 end at 6:00 tomorrow, and a bare
 * clock time would mislead.
 */
function formatMutedUntil(time: number): string {
  const clock = formatClockTime(time);
  return isSameDay(time, Date.now()) ? clock : `${formatDayLabel(time)} ${clock}`;
}

/**
 * The button and both parts of its menu read the same preferences, so a change made in the menu
 * comes back through the app's state and redraws them all.
 */
export function ChannelNotificationBell({ channel }: { channel: Conversation }) {
  const text = useText();
  const prefs = useAppState(({ nav }) => nav[workspaceIdFor(channel)]);
  const mutedUntil = conversationMutedUntil(prefs, channel.id);
  // Nothing in the state changes when a timed mute runs out, so a redraw is asked for at that
  // moment; otherwise the bell would stay crossed out.
  useRedrawAt(mutedUntil);
  // There are two ways to be muted: an end time, or the channel's own level "none". The second has
  // no end, so the label then names no time.
  const isMuted = mutedUntil !== null || chosenNotifyLevel(prefs, channel.id) === "none";
  const label =
    mutedUntil === null
      ? text(isMuted ? "bell_label_muted" : "bell_label")
      : text("bell_label_muted_until", { when: formatMutedUntil(mutedUntil) });
  const muting = useMuteChoices(channel, isMuted, mutedUntil);
  const levels = useLevelChoices(channel, prefs);
  return (
    <MenuButton
      label={text("bell_menu")}
      buttonLabel={label}
      title={label}
      entries={[muting, "separator", levels]}
    >
      {isMuted ? <BellOff size={18} aria-hidden /> : <Bell size={18} aria-hidden />}
    </MenuButton>
  );
}

/**
 * Nobody waits for the change; a failure is caught here and shown as a notice.
 */
function useChange({ id }: Conversation): (op: PrefOp) => void {
  const engine = useEngine();
  const text = useText();
  return (op) =>
    void arrange(engine, id, op).catch((error) =>
      engine.notice("error", errorMessageOr(error, text("bell_failed"))),
    );
}

/**
 * A muted channel gets a heading and one way out; any other gets the choice of durations.
 */
function useMuteChoices(channel: Conversation, isMuted: boolean, mutedUntil: number | null): MenuGroup {
  const text = useText();
  const change = useChange(channel);
  const canTime = useServerFeature("channel-preferences");
  const { id: conversationId, categoryId } = channel;
  if (isMuted) {
    // Undoes whichever kind of mute is shown. A timed one loses only its end time and keeps the
    // channel's level; a lasting one loses its level and falls back to the category's.
    const unmute = () =>
      change(
        mutedUntil === null
          ? { op: "notifyReset", conversationId }
          : { op: "muteUntil", conversationId, until: null },
      );
    const heading =
      mutedUntil === null
        ? text("bell_muted_on")
        : text("bell_muted_until", { when: formatMutedUntil(mutedUntil) });
    return [{ heading }, { label: text("bell_unmute"), onSelect: unmute }];
  }
  // A mute without an end is stored as the level "none", the same change that picking that level
  // below makes. Three hours become the present time plus 10,800,000 ms.
  const mute = (ms: number | null) =>
    change(
      ms === null
        ? { op: "notify", conversationId, level: "none", categoryId }
        : { op: "muteUntil", conversationId, until: Date.now() + ms },
    );
  // Texts and durations are matched by position, so both lists must keep the same order. Without
  // the server's feature the timed entries turn into false, and only the one without an end
  // remains.
  return [
    { heading: text("bell_mute") },
    MUTE_DURATIONS.map(
      ({ ms }, at) =>
        (canTime || ms === null) && {
          label: text(DURATION_TEXTS[at] ?? "bell_until_on"),
          onSelect: () => mute(ms),
        },
    ),
  ];
}

function useLevelChoices(channel: Conversation, prefs: WorkspacePrefs | undefined): MenuGroup {
  const text = useText();
  const change = useChange(channel);
  const { id: conversationId, categoryId } = channel;
  // Null when the channel has no level of its own, which ticks the default entry and none of the
  // levels.
  const own = chosenNotifyLevel(prefs, conversationId) ?? null;
  const usual = text(LEVEL_TEXTS[categoryNotifyLevel(prefs, categoryId)]);
  return [
    { heading: text("bell_notifications") },
    {
      label: text("bell_default", { level: usual }),
      checked: own === null,
      // Removes the channel's own level instead of copying the category's, so later changes to the
      // category still reach it.
      onSelect: () => change({ op: "notifyReset", conversationId }),
    },
    menuChoices(
      NOTIFY_LEVELS,
      own,
      (level) => text(LEVEL_TEXTS[level]),
      (level) => change({ op: "notify", conversationId, level, categoryId }),
    ),
  ];
}
