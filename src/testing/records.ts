/** People, conversations and communities for tests, which name only what they are about. */
import * as v from "valibot";
import { Org } from "../../contract/communities/community-records";
import { Conversation } from "../../contract/conversations/conversation-records";
import { UserSummary } from "../../contract/people/people-records";
import type { KnownUser } from "../application/state/app-state";

export function makeUser(id: string, given: Partial<UserSummary> = {}): UserSummary {
  const displayName = id.charAt(0).toUpperCase() + id.slice(1);
  return { ...v.parse(UserSummary, { id, username: id, displayName }), ...given };
}

export function makeConversation(id: string, given: Partial<Conversation> = {}): Conversation {
  const plain = {
    id,
    type: "DM",
    archived: false,
    createdAt: 1,
    updatedAt: 1,
    memberCount: 2,
    joined: true,
    canPost: true,
    canManage: false,
  };
  return { ...v.parse(Conversation, plain), ...given };
}

export function makeOrg(id: string, given: Partial<Org> = {}): Org {
  const plain = { id, name: `Community ${id}`, memberCount: 3, createdAt: 1, kind: "community" };
  return { ...v.parse(Org, plain), ...given };
}

/** The form in which the state holds records. */
export function byId<Item extends { id: string }>(...items: Item[]): Record<string, Item> {
  return Object.fromEntries(items.map((item) => [item.id, item]));
}

export function knownUsers(...users: UserSummary[]): Record<string, KnownUser> {
  return byId(...users);
}
