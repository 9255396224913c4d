/** The reactions under a message, one chip for each emoji. */
import { SmilePlus } from "lucide-react";
import { type PointerEvent, type SyntheticEvent, useEffect, useId, useRef, useState } from "react";
import { parseLoneShortcode } from "../../../../contract/messages/expression-rules";
import { react } from "../../../application/engine/messages/own-changes";
import type { LocalMessage } from "../../../application/messages/local-message";
import { useEngine } from "../../../application/state/engine-context";
import { useCommunityMemberDisplay } from "../../../community/members/member-display";
import { ReactionEmoji } from "../../../expressions/emoji/reaction-emoji";
import { useText } from "../../../i18n/text";
import { useMessagePlace } from "../message-place";
import { useLongPress } from "../use-long-press";
import { ReactionsDialog } from "./reactions-dialog";
import { ReactorTooltip } from "./reactor-tooltip";
import { reactorsOf } from "./reactors";
import "./reactions.css";

const SHOW_NAMES_AFTER = 250;

export function ReactionChips({ message }: { message: LocalMessage }) {
  const chips = Object.entries(message.reactions).filter(([, userIds]) => userIds.length > 0);
  return chips.length > 0 ? <ChipRow message={message} chips={chips} /> : null;
}

function ChipRow({ message, chips }: { message: LocalMessage; chips: [string, string[]][] }) {
  const text = useText();
  const { rights, pickReaction } = useMessagePlace();
  const [shownEmoji, setShownEmoji] = useState<string | null>(null);
  return (
    <div className="reactions">
      {chips.map(([emoji, userIds]) => (
        <ReactionChip
          key={emoji}
          message={message}
          emoji={emoji}
          userIds={userIds}
          onShowAll={() => setShownEmoji(emoji)}
        />
      ))}
      {rights.addReactions && !message.deleted && (
        <button
          type="button"
          className="chip"
          aria-label={text("msg_add_reaction")}
          title={text("msg_add_reaction")}
          onClick={({ currentTarget }) => pickReaction(message, currentTarget)}
        >
          <SmilePlus size={14} aria-hidden />
        </button>
      )}
      {shownEmoji && (
        <ReactionsDialog message={message} emoji={shownEmoji} onClose={() => setShownEmoji(null)} />
      )}
    </div>
  );
}

interface ReactionChipProps {
  message: LocalMessage;
  emoji: string;
  userIds: readonly string[];
  onShowAll: () => void;
}

function ReactionChip({ message, emoji, userIds, onShowAll }: ReactionChipProps) {
  const engine = useEngine();
  const text = useText();
  const { rights, orgId } = useMessagePlace();
  const { nicknames } = useCommunityMemberDisplay(orgId);
  const tooltipId = useId();
  const chip = useRef<HTMLButtonElement>(null);
  const { isShown, show, hide, showSoon } = useDelayedTip();
  const showAll = () => {
    hide();
    onShowAll();
  };
  const press = useLongPress(showAll);
  // The message has a menu of its own, which isn't meant here.
  const keep = (event: SyntheticEvent) => event.stopPropagation();
  // As the names are known by now: hundreds of chips in a timeline can't follow everybody.
  const { userId } = engine.device;
  const who = reactorsOf(userIds, userId, engine.state.get().users, nicknames, text)
    .map(({ name }) => name)
    .join(", ");
  const name = parseLoneShortcode(emoji) ?? emoji;
  return (
    <button
      ref={chip}
      type="button"
      className="chip"
      aria-pressed={userIds.includes(userId)}
      // Not "disabled": it still names the people.
      aria-disabled={!rights.react}
      aria-label={text("react_chip_label", { emoji: name, n: userIds.length, who })}
      aria-describedby={isShown ? tooltipId : undefined}
      {...press}
      onPointerDown={(event) => {
        keep(event);
        press.onPointerDown(event);
      }}
      onClick={({ detail }) => {
        if (rights.react && detail < 2) void react(engine, message, emoji);
      }}
      onDoubleClick={keep}
      onContextMenu={(event) => {
        keep(event);
        event.preventDefault();
        showAll();
      }}
      onPointerEnter={({ pointerType }: PointerEvent) => pointerType === "mouse" && showSoon()}
      onPointerLeave={hide}
      onFocus={({ currentTarget }) => currentTarget.matches(":focus-visible") && show()}
      onBlur={hide}
    >
      <span className="reactions-emoji">
        <ReactionEmoji emoji={emoji} orgId={orgId} />
      </span>
      {userIds.length}
      {isShown && chip.current && (
        <ReactorTooltip id={tooltipId} anchor={chip.current} emoji={emoji} userIds={userIds} />
      )}
    </button>
  );
}

function useDelayedTip() {
  const [isShown, setShown] = useState(false);
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined);
  useEffect(() => () => clearTimeout(timer.current), []);
  useEffect(() => {
    if (!isShown) return;
    const hideOnEscape = ({ key }: KeyboardEvent) => key === "Escape" && setShown(false);
    document.addEventListener("keydown", hideOnEscape);
    return () => document.removeEventListener("keydown", hideOnEscape);
  }, [isShown]);
  const change = (shown: boolean) => {
    clearTimeout(timer.current);
    setShown(shown);
  };
  const showSoon = () => {
    clearTimeout(timer.current);
    timer.current = setTimeout(() => setShown(true), SHOW_NAMES_AFTER);
  };
  return { isShown, show: () => change(true), hide: () => change(false), showSoon };
}
