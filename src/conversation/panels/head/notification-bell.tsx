/** How loudly a channel calls the user: muted for a while or for good, or at a level of its own. */
import { Bell, BellOff } from "lucide-react";
import {
  categoryNotifyLevel,
  conversationMutedUntil,
  NOTIFY_LEVELS,
  type NotifyLevel,
  workspaceIdFor,
} from "../../../application/preferences/workspace-prefs";
import type { PrefOp } from "../../../application/preferences/workspace-prefs-changes";
import { arrange } from "../../../application/preferences/workspace-prefs-sync";
import { errorMessageOr } from "../../../application/readable-error";
import type { Conversation } from "../../../application/records/conversations";
import { useAppState, useEngine, useServerFeature } from "../../../application/state/engine-context";
import { type MenuEntry, PopupMenu, useMenuAnchor } from "../../../application/ui/menu";
import { useRedrawAt } from "../../../application/ui/redraw-at";
import { MUTE_DURATIONS } from "../../../community/channels/waits";
import type { TextKey } from "../../../i18n/catalog/keys";
import { formatClockTime, formatDayLabel, isSameDay } from "../../../i18n/dates";
import { useText } from "../../../i18n/text";

const LEVEL_TEXTS = {
  all: "bell_all",
  mentions: "bell_mentions",
  none: "bell_nothing",
} as const satisfies Record<NotifyLevel, TextKey>;

/** In the order of the durations. */
const DURATION_TEXTS = ["bell_15m", "bell_1h", "bell_3h", "bell_8h", "bell_24h", "bell_until_on"] as const;

function formatMutedUntil(time: number): string {
  const clock = formatClockTime(time);
  return isSameDay(time, Date.now()) ? clock : `${formatDayLabel(time)} ${clock}`;
}

export function ChannelNotificationBell({ channel }: { channel: Conversation }) {
  const engine = useEngine();
  const text = useText();
  const menu = useMenuAnchor();
  const canTime = useServerFeature("channel-preferences");
  const { id: conversationId, categoryId } = channel;
  const prefs = useAppState(({ nav }) => nav[workspaceIdFor(channel)]);
  const own = prefs?.notify[conversationId] ?? null;
  const mutedUntil = conversationMutedUntil(prefs, conversationId);
  useRedrawAt(mutedUntil);
  const when = mutedUntil === null ? "" : formatMutedUntil(mutedUntil);
  const isMuted = mutedUntil !== null || own === "none";

  const change = (op: PrefOp) =>
    arrange(engine, conversationId, op).catch((error) =>
      engine.notice("error", errorMessageOr(error, text("bell_failed"))),
    );
  const entry = (label: string, op: () => PrefOp, checked?: boolean): MenuEntry => ({
    label,
    checked,
    onSelect: () => void change(op()),
  });
  const setLevel = (level: NotifyLevel) => ({ op: "notify", conversationId, level, categoryId }) as const;
  const reset = { op: "notifyReset", conversationId } as const;
  const end = { op: "muteUntil", conversationId, until: null } as const;

  const muting = isMuted
    ? [
        { heading: mutedUntil === null ? text("bell_muted_on") : text("bell_muted_until", { when }) },
        entry(text("bell_unmute"), () => (mutedUntil === null ? reset : end)),
      ]
    : [
        { heading: text("bell_mute") },
        ...MUTE_DURATIONS.flatMap(({ ms }, at) => {
          const label = text(DURATION_TEXTS[at] ?? "bell_until_on");
          if (ms === null) return [entry(label, () => setLevel("none"))];
          const until = () => ({ op: "muteUntil", conversationId, until: Date.now() + ms }) as const;
          return canTime ? [entry(label, until)] : [];
        }),
      ];
  const usual = text(LEVEL_TEXTS[categoryNotifyLevel(prefs, categoryId)]);
  const label =
    mutedUntil === null
      ? text(isMuted ? "bell_label_muted" : "bell_label")
      : text("bell_label_muted_until", { when });
  return (
    <>
      <button
        type="button"
        className="icon-button"
        aria-label={label}
        title={label}
        aria-haspopup="menu"
        aria-expanded={menu.anchor !== null}
        onClick={(event) => menu.open(event.currentTarget)}
      >
        {isMuted ? <BellOff size={18} aria-hidden /> : <Bell size={18} aria-hidden />}
      </button>
      {menu.anchor && (
        <PopupMenu
          anchor={menu.anchor}
          align="end"
          label={text("bell_menu")}
          entries={[
            ...muting,
            "separator",
            { heading: text("bell_notifications") },
            entry(text("bell_default", { level: usual }), () => reset, own === null),
            ...NOTIFY_LEVELS.map((level) =>
              entry(text(LEVEL_TEXTS[level]), () => setLevel(level), own === level),
            ),
          ]}
          onClose={menu.close}
          onDone={menu.close}
        />
      )}
    </>
  );
}
