/** How the members of a community are shown in it: by nickname, in the colours of their roles, with a mark for bots. */
import { freshAmong } from "../../application/engine/conversation-members";
import type { Engine } from "../../application/engine/engine";
import { isCommunityChannel } from "../../application/messages/posting-rules";
import { useAppState } from "../../application/state/engine-context";
import { serviceCache } from "../../application/state/service-cache";
import { useServed } from "../../application/state/use-served";
import type { MemberRecord, MemberRole } from "../org-records";
import { memberLists } from "./member-lists";

export interface MemberDisplayInfo {
  /** By user, like the nicknames. */
  roles: ReadonlyMap<string, readonly MemberRole[]>;
  nicknames: ReadonlyMap<string, string>;
  bots: readonly MemberRecord[];
}

const NOTHING_KNOWN: MemberDisplayInfo = { roles: new Map(), nicknames: new Map(), bots: [] };

function memberDisplayInfo(members: readonly MemberRecord[]): MemberDisplayInfo {
  const named = members.filter(({ nickname }) => nickname?.trim());
  return {
    roles: new Map(members.map(({ id, customRoles }) => [id, customRoles])),
    nicknames: new Map(named.map(({ id, nickname }) => [id, nickname ?? ""])),
    bots: members.filter(({ bot }) => bot),
  };
}

const displays = serviceCache<MemberDisplayInfo>({
  load: async (engine, orgId) => memberDisplayInfo(await memberLists(engine).fetch(orgId)),
  follows: "communitiesRev",
  freshMs: ({ roles }) => freshAmong(roles.size),
});

/** Without an answer people go by their own names. */
export function useCommunityMemberDisplay(orgId: string | null): MemberDisplayInfo {
  return useServed(displays, orgId).value ?? NOTHING_KNOWN;
}

/** The same for a conversation. Outside communities nobody has another name. */
export function useMemberDisplayIn(conversationId: string): MemberDisplayInfo {
  const orgId = useAppState(({ conversations }) => {
    const conversation = conversations[conversationId];
    return conversation && isCommunityChannel(conversation) ? conversation.orgId : null;
  });
  return useCommunityMemberDisplay(orgId);
}

/** After somebody in it has changed. The lists that are open show it as soon as the answer is in. */
export function invalidateMemberDisplay(engine: Engine, orgId: string): void {
  memberLists(engine).markStale(orgId);
  void displays(engine).refresh(orgId);
}
