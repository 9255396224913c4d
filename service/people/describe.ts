/** How people are described: in short for lists, as a profile, and to themselves. */
import { pairingFingerprint } from "../../contract/crypto/pairing";
import { freshStartFrom } from "../accounts/fresh-start";
import type { UserRecord } from "../accounts/records";
import { orgMemberId } from "../rights/standing";
import { orgTables } from "../rights/tables";
import type { Service } from "../service";
import { shownAccounts } from "./linked-account-records";
import { isArtist } from "./look/decoration-records";
import { describePins } from "./pin-records";
import { chosenPresence, invisibleSince, presenceOf } from "./presence";
import { type ProfileRecord, profileOf } from "./records";
import { type Sight, sightOf } from "./sight";

const AWAY = { online: false, presence: "offline" };
/** Bots answer for as long as the service does. */
const HERE = { online: true, presence: "online" };
const MOST_COMMUNITIES = 200;
const MOST_PINS = 100;

/** The short form that lists carry, as this viewer sees it; without one, as everybody does. */
export function describePerson(service: Service, user: UserRecord, viewerId: string | null = null) {
  return summaryOf(service, user, sightOf(service, user.id, viewerId));
}

/** The same for whoever describes thousands and has looked up how they see them. */
export function summaryOf(service: Service, user: UserRecord, { isBlocked, sees }: Sight) {
  const { id, username, displayName, avatarColor } = user;
  const profile = profileOf(service, id);
  const { statusText, statusEmoji, notificationsPausedUntil, photoRev, avatarMedia, pronouns, style } =
    profile;
  const showsPresence = sees("lastSeen");
  const { online, presence } = user.isBot ? HERE : showsPresence ? presenceOf(service, id) : AWAY;
  return {
    id,
    username,
    displayName,
    avatarColor,
    statusText: sees("bio") ? statusText : null,
    statusEmoji: sees("bio") ? statusEmoji : null,
    online,
    presence,
    notificationsPaused: showsPresence && notificationsPausedUntil !== null,
    photoRev: sees("photo") ? photoRev : null,
    avatarMedia: sees("photo") ? avatarMedia : null,
    pronouns: isBlocked ? null : pronouns,
    profileStyle: isBlocked ? null : style,
    tag: isBlocked ? null : tagOf(service, profile),
    bot: user.isBot,
  };
}

/** Worn for as long as the person belongs to the community. */
function tagOf(service: Service, { id, style }: ProfileRecord) {
  if (style.tagOrgId === null) return null;
  const { orgs, members } = orgTables(service);
  const org = orgs.get(style.tagOrgId);
  if (!org?.tag || !members.get(orgMemberId(org.id, id))) return null;
  return { orgId: org.id, text: org.tag, color: org.accent };
}

export async function describeProfile(service: Service, user: UserRecord, viewerId: string) {
  const sight = sightOf(service, user.id, viewerId);
  const { isBlocked, sees } = sight;
  const { firstName, lastName, aboutMe, links, profileBanner, isBugHunter } = profileOf(service, user.id);
  return {
    ...summaryOf(service, user, sight),
    identityKey: user.identityKey,
    fingerprint: await pairingFingerprint(user.identityKey),
    profileBanner: sees("photo") ? profileBanner : null,
    firstName: sees("name") ? firstName : null,
    lastName: sees("name") ? lastName : null,
    aboutMe: sees("bio") ? aboutMe : null,
    links: sees("bio") ? links : [],
    connections: sees("bio") ? shownAccounts(service, user.id) : [],
    lastSeenAt: sees("lastSeen") ? lastSeenAt(service, user.id) : null,
    memberSince: isBlocked ? null : user.createdAt,
    mutualCommunities: isBlocked || viewerId === user.id ? [] : sharedCommunities(service, user.id, viewerId),
    decorationArtist: !isBlocked && isArtist(service, user.id),
    badges: isBugHunter && !isBlocked ? ["bug-hunter"] : [],
    ...(isBlocked ? { level: null, pins: [] } : honoursOf(service, user.id, viewerId)),
  };
}

/** The pins that the service itself gives come before those of communities. */
function honoursOf(service: Service, userId: string, viewerId: string) {
  const honours = service.areas.flatMap((area) => area.honour?.(service, userId) ?? []);
  const badges = honours.flatMap((honour) => honour.badges ?? []);
  const pins = [
    ...badges.map((badge) => ({ ...badge, kind: "vantro", animated: false, community: null })),
    ...describePins(service, userId, viewerId),
  ];
  return { level: Math.max(1, ...honours.map(({ level = 1 }) => level)), pins: pins.slice(0, MOST_PINS) };
}

/** With what only the person themselves is shown. */
export async function describeOwn(service: Service, user: UserRecord) {
  const profile = profileOf(service, user.id);
  const { statusExpiresAt, notificationsPausedUntil, birthday, phone, privacy } = profile;
  return {
    ...(await describeProfile(service, user, user.id)),
    ...chosenPresence(service, user.id),
    statusExpiresAt,
    notificationsPausedUntil,
    freshStartFrom: freshStartFrom(service, user.id),
    birthday,
    phone,
    privacy,
    profileRevision: String(profile.profileRev),
    styleRevision: String(profile.styleRev),
  };
}

function lastSeenAt(service: Service, userId: string): number | null {
  const hiddenSince = invisibleSince(service, userId);
  if (hiddenSince !== null) return hiddenSince;
  const devices = service.devices.listBy("userId", userId);
  return Math.max(0, ...devices.map((device) => device.lastSeenAt ?? 0)) || null;
}

/** With the day on which the person joined each. */
export function sharedCommunities(service: Service, userId: string, viewerId: string) {
  const { orgs, orgsOf, members } = orgTables(service);
  return orgsOf
    .list({ userId })
    .flatMap(({ orgId, joinedAt }) => {
      const org = members.get(orgMemberId(orgId, viewerId)) && orgs.get(orgId);
      return org ? [{ id: org.id, name: org.name, photoRev: org.photoRev, joinedAt }] : [];
    })
    .slice(0, MOST_COMMUNITIES);
}
