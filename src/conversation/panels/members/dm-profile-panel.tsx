/** The other person of a direct conversation, beside it. */
import { ArrowLeft, X } from "lucide-react";
import { useRef } from "react";
import type { UserSummary } from "../../../../contract/people/people-records";
import { otherDmMember } from "../../../application/lists/conversation-names";
import { useAppState, useEngine } from "../../../application/state/engine-context";
import { useFocusReturn } from "../../../application/ui/keys/focus";
import { avatarAccentColor, PresenceDot } from "../../../application/ui/pictures/avatar";
import { formatTimeAgo } from "../../../i18n/dates";
import { useText } from "../../../i18n/text";
import { themeBackground, themeColorsOf } from "../../../people/look/profile-theme";
import { StyledAvatar } from "../../../people/look/user-avatar";
import { StyledName } from "../../../people/look/user-name";
import { presenceText } from "../../../people/presence";
import { openProfileCard } from "../../../people/profile/open-profile";
import { ProfilePins } from "../../../people/profile/profile-pins";
import { useShownProfile } from "../../../people/profile/use-shown-profile";
import type { PanelProps } from "../panel-place";
import { MEMBER_PANEL_ID } from "./member-panel-place";
import "./dm-profile-panel.css";

export function DmProfilePanel({ conversation, onClose }: PanelProps) {
  const member = otherDmMember(conversation, useEngine().device.userId);
  return member && <PersonPanel key={member.id} member={member} onClose={onClose} />;
}

interface PersonPanelProps {
  member: UserSummary;
  onClose: () => void;
}

function PersonPanel({ member, onClose }: PersonPanelProps) {
  const text = useText();
  const panel = useRef<HTMLElement>(null);
  useFocusReturn(panel);
  const { profile } = useShownProfile(member.id, null);
  const known = useAppState(({ users }) => users[member.id]) ?? profile ?? member;
  const { id, displayName, username, avatarColor, photoRev, presence, online } = known;
  const style = known.profileStyle ?? profile?.profileStyle;
  const pronouns = known.pronouns ?? profile?.pronouns;
  const status = [known.statusEmoji, known.statusText].filter(Boolean).join(" ");
  const theme = themeColorsOf(style);
  const background = theme ? themeBackground(theme) : avatarAccentColor(avatarColor);
  const now = presenceText(text, presence, online);
  return (
    <aside ref={panel} id={MEMBER_PANEL_ID} className="panel docked" aria-label={`${displayName}'s profile`}>
      <div className="dm-profile-panel-banner" style={{ background }}>
        <button
          type="button"
          className="icon-button panel-close"
          aria-label={text("people_hide_profile")}
          onClick={onClose}
        >
          <X size={18} aria-hidden />
          <ArrowLeft className="turns" size={18} aria-hidden />
        </button>
        <span className="dm-profile-panel-avatar">
          <StyledAvatar
            userId={id}
            name={displayName}
            colorIndex={avatarColor}
            photoRev={photoRev}
            media={known.avatarMedia ?? profile?.avatarMedia}
            decoration={style?.decoration}
            collectibles={style?.collectibles}
            online={online}
            presence={presence}
            size={84}
          />
        </span>
      </div>
      <div className="dm-profile-panel-body">
        <h2>
          <StyledName name={displayName} style={style} tag={known.tag ?? profile?.tag} bot={known.bot} />
        </h2>
        <p className="faint" dir="auto">
          {[`@${username}`, pronouns].filter(Boolean).join(" · ")}
        </p>
        {status && <p dir="auto">{status}</p>}
        {profile && <ProfilePins pins={profile.pins} />}
        <dl className="dm-profile-panel-card">
          <dt>{text(now ? "people_now" : "people_last_seen")}</dt>
          <dd>
            {now ? (
              <>
                <PresenceDot online={online ?? true} presence={presence ?? undefined} /> {now}
              </>
            ) : (
              <LastSeen at={profile?.lastSeenAt ?? null} />
            )}
          </dd>
        </dl>
        <button
          type="button"
          className="button secondary wide"
          onClick={(event) => openProfileCard(id, displayName, { anchor: event.currentTarget })}
        >
          {text("people_full_profile")}
        </button>
      </div>
    </aside>
  );
}

function LastSeen({ at }: { at: number | null }) {
  const text = useText();
  return at === null ? text("people_not_shared") : <time>{formatTimeAgo(at)}</time>;
}
