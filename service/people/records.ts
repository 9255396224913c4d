/** What people say of themselves, as the service keeps it. Times are milliseconds since the epoch. */
import type {
  AvatarMedia,
  ProfileBanner,
  ProfileLink,
  ProfileStyle,
} from "../../contract/people/people-records";
import { DEFAULT_PROFILE_STYLE } from "../../contract/people/profile-style";
import type { Service } from "../service";

/** Whom people can show things of theirs; "contacts" are explained in contacts.ts. */
export const AUDIENCES = ["everyone", "contacts", "nobody"] as const;
export type Audience = (typeof AUDIENCES)[number];

export const PRIVACY_FIELDS = [
  "photo",
  "bio",
  "name",
  "birthday",
  "phone",
  "lastSeen",
  "findByPhone",
  "findByUsername",
] as const;
export type PrivacyField = (typeof PRIVACY_FIELDS)[number];

export interface ProfileRecord {
  /** The user's. */
  id: string;
  statusText: string | null;
  statusEmoji: string | null;
  statusExpiresAt: number | null;
  /** The bio, while a status that ends stands in its place. */
  lastingStatus?: { text: string | null; emoji: string | null };
  notificationsPausedUntil: number | null;
  firstName: string | null;
  lastName: string | null;
  birthday: string | null;
  /** A plus sign and digits. */
  phone: string | null;
  pronouns: string | null;
  aboutMe: string | null;
  links: ProfileLink[];
  photoRev: number | null;
  avatarMedia: AvatarMedia | null;
  profileBanner: ProfileBanner | null;
  style: ProfileStyle;
  privacy: Record<PrivacyField, Audience>;
  /** Grow with each change, so that a device learns when another one was faster. */
  profileRev: number;
  styleRev: number;
  usernameChangedAt: number | null;
  /** The service's staff has confirmed a bug that this person found. */
  isBugHunter?: boolean;
}

const NEW_PROFILE: Omit<ProfileRecord, "id"> = {
  statusText: null,
  statusEmoji: null,
  statusExpiresAt: null,
  notificationsPausedUntil: null,
  firstName: null,
  lastName: null,
  birthday: null,
  phone: null,
  pronouns: null,
  aboutMe: null,
  links: [],
  photoRev: null,
  avatarMedia: null,
  profileBanner: null,
  style: DEFAULT_PROFILE_STYLE,
  privacy: {
    photo: "everyone",
    bio: "everyone",
    name: "everyone",
    birthday: "contacts",
    phone: "nobody",
    lastSeen: "everyone",
    findByPhone: "nobody",
    findByUsername: "everyone",
  },
  profileRev: 1,
  styleRev: 1,
  usernameChangedAt: null,
};

export function profileTable({ store }: Service) {
  return store.table<ProfileRecord>("profiles");
}

export function profileOf(service: Service, userId: string): ProfileRecord {
  return profileTable(service).get(userId) ?? { id: userId, ...NEW_PROFILE };
}

export function changeProfile(
  service: Service,
  userId: string,
  change: Partial<Omit<ProfileRecord, "id">>,
): ProfileRecord {
  return profileTable(service).put({ ...profileOf(service, userId), ...change });
}
