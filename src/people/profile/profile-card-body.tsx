/** What a person's card says of them, from their name to the communities that they share with the user. */
import type { ReactNode } from "react";
import type { UserProfile } from "../../../contract/people/people-records";
import { useServerFeature } from "../../application/state/engine-context";
import { ErrorBanner } from "../../application/ui/forms/forms";
import { SafeLink } from "../../application/ui/links/safe-link";
import { CommunityAvatar } from "../../application/ui/pictures/user-photos";
import { formatTimeAgo, formatterLocale, inText } from "../../i18n/dates";
import { pluralize } from "../../i18n/pluralize";
import { useText } from "../../i18n/text";
import { ArtistDecorationsBox } from "../look/artist-decorations";
import { IdentityGlyph } from "../look/badges";
import { CollectibleBadgeChip } from "../look/collectible-look";
import { LevelRing } from "../look/level-ring";
import { StyledName } from "../look/user-name";
import { presenceText } from "../presence";
import { LinkedAccountsBox } from "./linked-accounts";
import { ProfilePins } from "./profile-pins";
import { useRoles } from "./use-shown-profile";

/**
 * Caps the pictures, not the count: the text beside them still tells the full number.
 */
const MUTUAL_SHOWN = 3;

interface ProfileCardBodyProps {
  profile: UserProfile;
  /**
   * The community in which the card was opened, or null outside of one. It decides which join date
   * and which roles are shown.
   */
  orgId: string | null;
  /** How the last thing that the user did here failed. */
  error: string | null;
  /**
   * Drawn last, below everything that the profile says.
   */
  children: ReactNode;
}

/**
 * Lays the sections out in a fixed order. Most of them decide for themselves whether they have
 * something to show, so this component tests just the plain ones: the text about the person, the
 * links, the linked accounts and the artist's decorations.
 */
export function ProfileCardBody({ profile, orgId, error, children }: ProfileCardBodyProps) {
  const { id, displayName, aboutMe, links } = profile;
  // The profile may carry linked accounts whatever the server offers; without this feature they
  // aren't drawn.
  const hasLinkedAccounts = useServerFeature("connections-v2");
  return (
    <div className="profile-pop-body">
      <Names profile={profile} />
      <Status profile={profile} />
      <CollectibleBadgeChip style={profile.profileStyle} />
      <Honours profile={profile} />
      {aboutMe && (
        <section>
          <h3>About me</h3>
          <p className="profile-pop-about" dir="auto">
            {aboutMe}
          </p>
        </section>
      )}
      {links.length > 0 && (
        <section className="profile-pop-links">
          <h3>Links</h3>
          {links.map(({ label, url }) => (
            <SafeLink key={url + label} href={url}>
              {label}
            </SafeLink>
          ))}
        </section>
      )}
      {hasLinkedAccounts && <LinkedAccountsBox list={profile.connections} />}
      <ErrorBanner text={error} />
      <NowBox profile={profile} />
      <MemberSinceBox profile={profile} orgId={orgId} />
      {profile.decorationArtist && <ArtistDecorationsBox userId={id} name={displayName} />}
      <RolesBox profile={profile} orgId={orgId} />
      <MutualCommunities communities={profile.mutualCommunities ?? []} />
      {children}
    </div>
  );
}

function Names({ profile }: { profile: UserProfile }) {
  const { displayName, username, pronouns, profileStyle, tag, bot, level } = profile;
  // The ring needs both the feature and a level. The level is compared with null and not tested
  // for truth, so level 0 gets its ring.
  const hasLevels = useServerFeature("points");
  return (
    <div>
      <h2>
        <StyledName name={displayName} style={profileStyle} tag={tag} bot={bot} hideBadge />
        {hasLevels && level !== null && <LevelRing level={level} size={24} />}
      </h2>
      <p className="profile-pop-line faint">
        <bdi>@{username}</bdi>
        {pronouns && (
          <span className="tag" dir="auto">
            {pronouns}
          </span>
        )}
      </p>
    </div>
  );
}

function Status({ profile: { statusEmoji, statusText } }: { profile: UserProfile }) {
  // A missing emoji or text is dropped before joining, so "🌱" with "Sowing" reads "🌱 Sowing" and
  // one part alone has no space around it.
  const status = [statusEmoji, statusText].filter(Boolean).join(" ");
  return status ? <p dir="auto">{status}</p> : null;
}

/** The pins that somebody was given, or where there are none yet, the badges that they earned. */
function Honours({ profile: { pins, badges, decorationArtist } }: { profile: UserProfile }) {
  // The feature decides, not the number of pins: where the server has it, even an empty list goes
  // to `ProfilePins` and the badges below are never reached.
  const hasPins = useServerFeature("profile-pins");
  if (hasPins) return <ProfilePins pins={pins} />;
  const isHunter = badges.includes("bug-hunter");
  // Avoids an empty paragraph when neither badge applies.
  if (!isHunter && !decorationArtist) return null;
  return (
    <p className="profile-pop-line">
      {isHunter && (
        <span className="profile-pop-badge" title="Found a bug Vantro confirmed">
          <IdentityGlyph kind="bug-hunter" size={18} />
          Bug Hunter
        </span>
      )}
      {decorationArtist && (
        <span className="profile-pop-badge" title="Made a profile decoration Vantro approved">
          <IdentityGlyph kind="artist" size={18} />
          Artist
        </span>
      )}
    </p>
  );
}

/**
 * Tells the present state if `presenceText` gives one, and otherwise when the person was last
 * seen. A null `lastSeenAt` reads "Not shown" instead of a made-up time.
 */
function NowBox({ profile: { presence, online, lastSeenAt } }: { profile: UserProfile }) {
  const now = presenceText(useText(), presence, online);
  // Only these two states add a class to the dot. For others the name would end in a space, as in
  // "dot ", which `trimEnd` removes.
  const away = presence === "idle" || presence === "dnd" ? presence : "";
  return (
    <section>
      <h3>Now</h3>
      {now ? (
        <p className="profile-pop-line">
          <span className={`dot ${away}`.trimEnd()} aria-hidden />
          {now}
        </p>
      ) : (
        <p>{lastSeenAt === null ? "Not shown" : `Last seen ${inText(formatTimeAgo(lastSeenAt))}`}</p>
      )}
    </section>
  );
}

/**
 * Takes milliseconds since 1970 and formats them in the device's time zone, since none is set.
 * Midnight UTC on 4 March 2025 therefore reads as 3 March west of Greenwich.
 */
function formatDay(time: number): string {
  const day: Intl.DateTimeFormatOptions = { day: "numeric", month: "short", year: "numeric" };
  return new Intl.DateTimeFormat(formatterLocale(), day).format(time);
}

/**
 * Shows up to two dates side by side: when the account began, and when the person joined the
 * community in which the card was opened. The dot between them appears only with both.
 */
function MemberSinceBox({ profile, orgId }: { profile: UserProfile; orgId: string | null }) {
  const { memberSince, mutualCommunities } = profile;
  // A null `orgId` equals no community's id, so outside a community `here` stays undefined. The
  // same happens when the list is missing or the community isn't in it.
  const here = mutualCommunities?.find(({ id }) => id === orgId);
  if (!memberSince && !here) return null;
  return (
    <section>
      <h3>Member since</h3>
      <p className="profile-pop-line">
        {memberSince && (
          <span className="profile-pop-line" title="Joined Vantro">
            <img src="/pipkin-96.webp" width={20} height={20} alt="Vantro" />
            <time>{formatDay(memberSince)}</time>
          </span>
        )}
        {memberSince && here && <span aria-hidden>·</span>}
        {here && (
          <span className="profile-pop-line" title={`Joined ${here.name}`}>
            <CommunityAvatar orgId={here.id} name={here.name} photoRev={here.photoRev} size={20} />
            <time>{formatDay(here.joinedAt)}</time>
          </span>
        )}
      </p>
    </section>
  );
}

function RolesBox({ profile, orgId }: { profile: UserProfile; orgId: string | null }) {
  // The hook comes before the early return, because hooks must run in the same order on every
  // render.
  const roles = useRoles(profile, orgId);
  if (roles.length === 0) return null;
  return (
    <section>
      <h3>Roles</h3>
      <p className="profile-pop-line">
        {roles.map(({ id, name, color }) => (
          <span key={id} className="profile-pop-role" dir="auto">
            <span className="dot" style={{ background: color ?? "var(--text-quiet)" }} aria-hidden />
            {name}
          </span>
        ))}
      </p>
    </section>
  );
}

/**
 * Shows a few pictures and the whole count: with five communities there are three pictures, "5
 * mutual communities" as text, and all five names in the tooltip.
 */
function MutualCommunities({ communities }: { communities: NonNullable<UserProfile["mutualCommunities"]> }) {
  const count = communities.length;
  if (count === 0) return null;
  return (
    <p className="profile-pop-line faint" title={communities.map(({ name }) => name).join(", ")}>
      {communities.slice(0, MUTUAL_SHOWN).map(({ id, name, photoRev }) => (
        <CommunityAvatar key={id} orgId={id} name={name} photoRev={photoRev} size={26} />
      ))}
      {pluralize(count, "mutual community", "mutual communities")}
    </p>
  );
}
