/** Somebody in the list of members, in the colours of their role, with what can be done from there. */
import { AtSign, Bot, Hash, MessageCircle, UserRound } from "lucide-react";
import { useState } from "react";
import { openDirectConversation } from "../../../application/engine/conversations";
import type { Engine } from "../../../application/engine/engine";
import { navigateTo } from "../../../application/navigation/routes";
import { usePreferences } from "../../../application/preferences/prefs";
import { errorMessageOr } from "../../../application/readable-error";
import { useEngine } from "../../../application/state/engine-context";
import { nameToneClass } from "../../../application/ui/avatar";
import { contextMenuHandlers, type MenuEntry, PopupMenu, useMenuAnchor } from "../../../application/ui/menu";
import { BadgeMark, IdentityGlyph } from "../../../people/look/badges";
import { StyledAvatar } from "../../../people/look/user-avatar";
import { StyledName } from "../../../people/look/user-name";
import { BotDetailsDialog } from "../../../people/profile/bot-details-dialog";
import { openProfileCard } from "../../../people/profile/open-profile";
import { isOnline, type Member } from "./member-groups";
import "./member-row.css";

interface MemberRowProps {
  member: Member;
  /** Of their highest role that has any. */
  colors: readonly string[];
  /** Null outside communities. */
  orgId: string | null;
}

export function MemberRow({ member, colors, orgId }: MemberRowProps) {
  const menu = useMenuAnchor();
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
  const marks = [isOwner && ", community owner", bot && ", bot", !isHere && ", offline"].filter(Boolean);
  return (
    <>
      <button
        type="button"
        className={isAway ? "person-row away" : "person-row"}
        aria-label={`${displayName}${marks.join("")}: ${bot ? "bot details" : "profile"}`}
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
          </strong>
          {status && <small dir="auto">{status}</small>}
        </span>
      </button>
      {menu.anchor && (
        <MemberMenu
          member={member}
          anchor={menu.anchor}
          point={menu.point}
          onOpen={() => open(menu.anchor)}
          onClose={menu.close}
        />
      )}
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

interface MemberMenuProps {
  member: Member;
  anchor: HTMLElement;
  point: { x: number; y: number } | null;
  onOpen: () => void;
  onClose: () => void;
}

function MemberMenu({ member, anchor, point, onOpen, onClose }: MemberMenuProps) {
  const engine = useEngine();
  const { builderMode } = usePreferences();
  const { id, displayName, username, bot } = member;
  const entries: MenuEntry[] = [
    bot
      ? { label: "View bot details", icon: <Bot size={18} />, onSelect: onOpen }
      : { label: "View profile", icon: <UserRound size={18} />, onSelect: onOpen },
  ];
  if (id !== engine.device.userId) {
    entries.push({
      label: `Message ${displayName}`,
      icon: <MessageCircle size={18} />,
      onSelect: () => void writeTo(engine, id),
    });
  }
  entries.push({
    label: "Copy username",
    icon: <AtSign size={18} />,
    onSelect: () => void copy(engine, `@${username}`, "Username copied."),
  });
  if (builderMode) {
    entries.push({
      label: "Copy user ID",
      icon: <Hash size={18} />,
      onSelect: () => void copy(engine, id, "User ID copied."),
    });
  }
  return (
    <PopupMenu
      anchor={anchor}
      point={point}
      label={displayName}
      entries={entries}
      onClose={onClose}
      onDone={onClose}
    />
  );
}

export async function writeTo(engine: Engine, userId: string): Promise<void> {
  try {
    navigateTo({ section: "dms", conversationId: await openDirectConversation(engine, userId) });
  } catch (error) {
    engine.notice("error", errorMessageOr(error, "Couldn't open the conversation."));
  }
}

/** Nobody is told that something was copied when it wasn't. */
async function copy(engine: Engine, text: string, done: string): Promise<void> {
  try {
    await navigator.clipboard.writeText(text);
    engine.notice("info", done);
  } catch {
    engine.notice("error", "Couldn't copy that.");
  }
}
