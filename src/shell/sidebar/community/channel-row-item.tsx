/** One channel of a community, joined or not, with who is in its voice room. */

import { BellOff } from "lucide-react";
import { type MouseEvent, memo } from "react";
import { routePath } from "../../../application/navigation/routes";
import { errorMessageOr } from "../../../application/readable-error";
import { shallowEqual, useAppState, useEngine } from "../../../application/state/engine-context";
import { keepUnchanged } from "../../../application/state/unchanged";
import { useAction } from "../../../application/ui/data/action";
import { goThere } from "../../../application/ui/keys/message-boxes";
import { contextMenuHandlers, useMenuAnchor } from "../../../application/ui/menus/menu";
import { ChannelKindIcon } from "../../../community/channels/channel-kinds";
import type { ChannelRow } from "../../../community/channels/channel-tree";
import { joinCommunityChannel } from "../../../community/channels/channels-api";
import { useCommunityMemberDisplay } from "../../../community/members/member-display";
import { useText } from "../../../i18n/text";
import { UserAvatar } from "../../../people/look/user-avatar";
import { ChannelMenu } from "../../menus/channel-menu";
import { LiveCallBadge, useLiveCall } from "../live-call-badge";
import { MoreButton } from "../more-button";
import { NotSentMark, useIsNotSent } from "../not-sent-mark";
import { UnreadMarker, unreadMarkerFor, wordsForMark } from "../unread-marker";
import type { PanelPlace } from "./place";

const SHOWN_PEOPLE = 8;

interface ChannelRowItemProps {
  row: ChannelRow;
  place: PanelPlace;
  isOpen: boolean;
  /** The community's rules stand there. */
  isRules: boolean;
}

/** Drawn for itself: with a message in one channel, hundreds of others stay as they are. */
export const ChannelRowItem = memo(DrawnChannelRow, (shown, next) => keepUnchanged(shown, next) === shown);

function DrawnChannelRow({ row, place, isOpen, isRules }: ChannelRowItemProps) {
  const engine = useEngine();
  const menu = useMenuAnchor();
  const joining = useAction();
  const isNotSent = useIsNotSent(row.id);
  const { id, name, joined, muted, voice } = row;
  const classes = ["list-row", muted && "muted", !joined && "channel-panel-unjoined"];
  if (unreadMarkerFor(row) !== "none") classes.push("unread");
  if (row.liveCall) classes.push("channel-panel-live");
  const openUnjoined = (event: MouseEvent) => {
    if (joined) return;
    event.preventDefault();
    void joining.run(async () => {
      try {
        await goThere(async (goTo) => {
          await joinCommunityChannel(engine, id);
          goTo({ section: "home", conversationId: id });
        });
      } catch (error) {
        engine.notice("error", errorMessageOr(error, "Couldn't open that channel."));
      }
    });
  };
  return (
    <li
      data-drag={id}
      data-drag-kind="channel"
      data-drag-group={row.categoryId ?? ""}
      {...contextMenuHandlers(menu.openAt)}
    >
      <div className="conversation-row-place">
        <a
          className={classes.filter(Boolean).join(" ")}
          href={routePath({ section: "home", conversationId: id })}
          aria-current={isOpen ? "page" : undefined}
          aria-busy={joining.busy || undefined}
          onClick={openUnjoined}
        >
          <span className="visually-hidden">{voice ? "Voice channel " : "Channel "}</span>
          <ChannelKindIcon {...row} rules={isRules} size={18} />
          <span className="list-row-name" dir="auto">
            {name}
          </span>
          {!joined && <span className="visually-hidden">, not joined yet</span>}
          {isNotSent && <NotSentMark />}
          {row.liveCall && <LiveCallBadge conversationId={id} />}
          {muted && <BellOff className="conversation-row-muted" size={14} aria-hidden />}
          <UnreadMarker {...row} />
          <span className="visually-hidden">{wordsForMark(row)}</span>
        </a>
        <MoreButton of={name} menu={menu} className="conversation-row-more" />
      </div>
      {menu.anchor && <ChannelMenu row={row} place={place} menu={menu} />}
      {voice && row.liveCall && <VoicePeople id={id} name={name} orgId={place.orgId} />}
    </li>
  );
}

interface VoicePeopleProps {
  id: string;
  name: string;
  orgId: string;
}

function VoicePeople({ id, name, orgId }: VoicePeopleProps) {
  const text = useText();
  const { nicknames } = useCommunityMemberDisplay(orgId);
  const { people = [], sharing = [] } = useLiveCall(id) ?? {};
  const shownIds = people.slice(0, SHOWN_PEOPLE);
  const users = useAppState((state) => shownIds.map((userId) => state.users[userId]), shallowEqual);
  if (people.length === 0) return null;
  return (
    <ul className="channel-panel-voice" aria-label={`${people.length} in ${name}`}>
      {shownIds.map((userId, at) => {
        const user = users[at];
        const shown = nicknames.get(userId) ?? user?.displayName ?? "Someone";
        return (
          <li key={userId}>
            <UserAvatar
              userId={userId}
              name={shown}
              colorIndex={user?.avatarColor ?? 0}
              photoRev={user?.photoRev}
              size={18}
            />
            <span className="list-row-name" dir="auto">
              {shown}
            </span>
            {sharing.includes(userId) && <span className="tag live">{text("live_sharing_short")}</span>}
          </li>
        );
      })}
    </ul>
  );
}
