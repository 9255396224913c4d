/** Somebody in the list of members, in the colours of their role, with what can be done from there. */
import { AtSign, Bot, Hash, MessageCircle, UserRound } from "lucide-react";
import { memo, useState } from "react";
import type { Engine } from "../../../application/engine/engine";
import { usePreferences } from "../../../application/preferences/prefs";
import { describeFailure, errorMessageOr } from "../../../application/readable-error";
import { useEngine } from "../../../application/state/engine-context";
import { keepUnchanged } from "../../../application/state/unchanged";
import { copyAndTell } from "../../../application/ui/clipboard";
import { type ShowDialog, useOwnDialog } from "../../../application/ui/dialogs/own-dialog";
import {
  AnchoredMenu,
  contextMenuHandlers,
  type MenuAnchor,
  type MenuGroup,
  useMenuAnchor,
} from "../../../application/ui/menus/menu";
import { nameToneClass } from "../../../application/ui/pictures/avatar";
import { useMemberEntries } from "../../../community/members/member-entries";
import { BadgeMark, IdentityGlyph } from "../../../people/look/badges";
import { StyledAvatar } from "../../../people/look/user-avatar";
import { StyledName } from "../../../people/look/user-name";
import { BotDetailsDialog } from "../../../people/profile/bot-details-dialog";
import { openProfileCard } from "../../../people/profile/open-profile";
import { writeTo } from "../../../people/write-to";
import { isOnline, type Member } from "./member-groups";
import "./member-row.css";

interface MemberRowProps {
  member: Member;
  /** Of their highest role that has any. */
  colors: readonly string[];
  /** Null outside communities. */
  orgId: string | null;
}

/** Each time somebody comes or goes, everybody is described anew, and nearly all as before. */
export const MemberRow = memo(DrawnMemberRow, (shown, next) => keepUnchanged(shown, next) === shown);

function DrawnMemberRow({ member, colors, orgId }: MemberRowProps) {
  const menu = useMenuAnchor();
  const dialog = useOwnDialog();
  const [isBotOpen, setBotOpen] = useState(false);
  const { id, displayName, avatarColor, photoRev, avatarMedia, profileStyle, tag, bot = false } = member;
  const isHere = isOnline(member);
  const isAway = !bot && !isHere;
  const isOwner = orgId !== null && member.orgRole === "OWNER";
  const status = [member.statusEmoji, member.statusText].filter(Boolean).join(" ");
  const open = (anchor: Element | null) => {
    if (bot) setBotOpen(true);
    else openProfileCard(id, displayName, { orgId, anchor });
  };
  const shown = [displayName, bot && "BOT", tag?.text, status].filter(Boolean);
  const marks = [isOwner && ", community owner", !isHere && ", offline"].filter(Boolean);
  return (
    <>
      <button
        type="button"
        className={isAway ? "person-row away" : "person-row"}
        aria-label={`${shown.join(" ")}: ${bot ? "bot details" : "profile"}${marks.join("")}`}
        onClick={(event) => open(event.currentTarget)}
        {...contextMenuHandlers(menu.openAt)}
      >
        <StyledAvatar
          userId={id}
          name={displayName}
          colorIndex={avatarColor}
          photoRev={photoRev}
          media={avatarMedia}
          decoration={profileStyle?.decoration}
          collectibles={profileStyle?.collectibles}
          online={isAway ? null : isHere}
          presence={member.presence}
          size={40}
        />
        <span className="two-lines">
          <strong className={isAway ? "member-row-name" : `member-row-name ${nameToneClass(avatarColor)}`}>
            <StyledName
              name={displayName}
              style={profileStyle}
              tag={tag}
              bot={bot}
              roleColor={colors[0]}
              roleColor2={colors[1]}
              className="ellipsis"
            />
            {isOwner && <CommunityOwnerBadge />}
          </strong>{" "}
          {status && <small dir="auto">{status}</small>}
        </span>
      </button>
      {menu.anchor && (
        <MemberMenu {...{ member, orgId, menu }} show={dialog.show} onOpen={() => open(menu.anchor)} />
      )}
      {dialog.ui}
      {isBotOpen && <BotDetailsDialog bot={member} onClose={() => setBotOpen(false)} />}
    </>
  );
}

export function CommunityOwnerBadge() {
  return (
    <BadgeMark name="Community owner" description="Created and owns this community.">
      <IdentityGlyph kind="owner" />
    </BadgeMark>
  );
}

interface MemberMenuProps extends Pick<MemberRowProps, "member" | "orgId"> {
  menu: MenuAnchor;
  show: ShowDialog;
  onOpen: () => void;
}

function MemberMenu({ member, orgId, menu, show, onOpen }: MemberMenuProps) {
  const engine = useEngine();
  const act = (step: () => Promise<unknown>) => void actAndTell(engine, step);
  const inCommunity = useMemberEntries(orgId, member.id, { show, act });
  const { builderMode } = usePreferences();
  const { id, displayName, username, bot } = member;
  const entries: MenuGroup = [
    bot
      ? { label: "View bot details", icon: Bot, onSelect: onOpen }
      : { label: "View profile", icon: UserRound, onSelect: onOpen },
    id !== engine.device.userId && {
      label: `Message ${displayName}`,
      icon: MessageCircle,
      onSelect: () => void writeOrTell(engine, id),
    },
    {
      label: "Copy username",
      icon: AtSign,
      onSelect: () => void copyAndTell(engine, `@${username}`, "Username copied."),
    },
    builderMode && {
      label: "Copy user ID",
      icon: Hash,
      onSelect: () => void copyAndTell(engine, id, "User ID copied."),
    },
    "separator",
    inCommunity,
  ];
  return <AnchoredMenu menu={menu} label={displayName} entries={entries} />;
}

/** The list has no place for what went wrong. */
async function actAndTell(engine: Engine, step: () => Promise<unknown>): Promise<void> {
  try {
    await step();
  } catch (error) {
    engine.notice("error", describeFailure(error));
  }
}

export async function writeOrTell(engine: Engine, userId: string): Promise<void> {
  try {
    await writeTo(engine, userId);
  } catch (error) {
    engine.notice("error", errorMessageOr(error, "Couldn't open the conversation."));
  }
}
