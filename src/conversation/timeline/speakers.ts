/**
 * The people of a timeline, as its rows draw them. Whoever is drawn as before stays the same record, so that somebody's
 * presence draws no row and a new name only their own.
 */
import { useMemo, useState } from "react";
import type { LocalMessage } from "../../application/messages/local-message";
import type { AppState } from "../../application/state/app-state";
import { shallowEqual, useAppState, useEngine } from "../../application/state/engine-context";
import { selector } from "../../application/state/selector";
import { type MemberDisplayInfo, useMemberDisplayIn } from "../../community/members/member-display";
import type { UserLook } from "../../people/look/user-look";
import { roleColors } from "../panels/members/member-groups";
import { commonStart } from "./common-start";

export interface Speaker extends UserLook {
  id: string;
  name: string;
  username: string | null;
  colorIndex: number;
  /** Of their highest role that has any. */
  roleColor: string | null;
  roleColor2: string | null;
  photoRev: number | null;
}

export type Speakers = ReadonlyMap<string, Speaker>;

/**
 * Adding a message or changing the display makes a new selector, while what `cast` has collected
 * outlives both. A state change alone runs the present selector again without reading the
 * messages.
 */
export function useSpeakers(conversationId: string, messages: readonly LocalMessage[]): Speakers {
  const ownId = useEngine().device.userId;
  const display = useMemberDisplayIn(conversationId);
  // React calls `createCast` once and keeps the function it answers. Called anew on each render,
  // it would forget who is known and hand out new records.
  const [cast] = useState(createCast);
  const select = useMemo(() => cast(ownId, messages, display), [cast, ownId, messages, display]);
  return useAppState(select);
}

/**
 * The returned function works in two steps: it collects ids from the messages at once, and
 * describes those people whenever the selector runs.
 */
function createCast() {
  /** Everybody who has turned up so far. */
  const userIds = new Set<string>();
  /** What webhooks call themselves, by the ids under which they speak. */
  const webhooks = new Map<string, string>();
  // The list read last, so that the next one is read only from where the two part. After one
  // message is added, that one alone is looked at.
  let seen: readonly LocalMessage[] = [];
  let known: Speakers = new Map();
  return (ownId: string, messages: readonly LocalMessage[], display: MemberDisplayInfo) => {
    // Ids are only ever added, so whoever was mentioned in a message that is gone stays in the
    // map. A later webhook name replaces an earlier one under the same id.
    for (const { senderUserId, mentions, rich } of messages.slice(commonStart(seen, messages))) {
      userIds.add(senderUserId);
      if (rich?.webhook) webhooks.set(senderUserId, rich.webhook.name);
      for (const id of mentions) userIds.add(id);
    }
    seen = messages;
    return selector(["users", "me"], (state): Speakers => {
      const speakers = new Map<string, Speaker>();
      for (const id of userIds) {
        const speaker = describe(state, ownId, id, display, webhooks.get(id));
        const before = known.get(id);
        // The new record is thrown away when all its fields equal the old one's, which is what
        // lets rows compare speakers by identity.
        speakers.set(id, before && shallowEqual(before, speaker) ? before : speaker);
      }
      // Identity is enough here, since unchanged people were given their old records above. Then
      // the old map is answered too, and the hook's result stays the same.
      const isSame =
        speakers.size === known.size && [...speakers].every(([id, speaker]) => known.get(id) === speaker);
      if (!isSame) known = speakers;
      return known;
    });
  };
}

/**
 * A webhook's name goes before a nickname, and that before the display name; an empty one is
 * passed over like a missing one.
 */
function describe(
  { users, me }: Pick<AppState, "users" | "me">,
  ownId: string,
  id: string,
  { nicknames, roles }: MemberDisplayInfo,
  webhookName: string | undefined,
): Speaker {
  const user = users[id];
  // The user's own name, username and colour come from `me` once it is there; photo, style, tag
  // and bot mark come from `users` even for them.
  const person = id === ownId && me ? me : user;
  const [roleColor = null, roleColor2 = null] = roleColors(roles.get(id) ?? []);
  return {
    id,
    name: webhookName || nicknames.get(id) || person?.displayName || "Unknown",
    username: person?.username ?? null,
    colorIndex: person?.avatarColor ?? 0,
    roleColor,
    roleColor2,
    photoRev: user?.photoRev ?? null,
    avatarMedia: user?.avatarMedia ?? null,
    profileStyle: user?.profileStyle ?? null,
    tag: user?.tag ?? null,
    bot: user?.bot === true,
  };
}
