/** Friendships: the lists of both sides' wishes, and inviting somebody to a community. */
import * as v from "valibot";
import type { Org } from "../../contract/communities/community-records";
import { type UserProfile, UserSummary } from "../../contract/people/people-records";
import { integer, record } from "../../contract/reading/record";
import type { ApiOwner } from "../application/api/api";
import { path } from "../application/api/path";
import type { Engine } from "../application/engine/engine";
import { sendText } from "../application/engine/messages/compose";
import { buildInviteLink } from "../application/navigation/links";
import { createInvite } from "../community/invitations/invitations-api";

const INVITE_LINK_HOURS = 168;
const LONGEST_USERNAME = 64;

const ConnectionRequest = record({ user: UserSummary, at: v.number() });
export type ConnectionRequest = v.InferOutput<typeof ConnectionRequest>;

export const ConnectionList = record({
  connected: v.array(UserSummary),
  incoming: v.array(ConnectionRequest),
  outgoing: v.array(ConnectionRequest),
});
export type ConnectionList = v.InferOutput<typeof ConnectionList>;

const RequestAnswer = record({ state: v.picklist(["pending", "accepted"]) });

const SuggestedPerson = record({ user: UserSummary, sharedCommunities: integer });
export type SuggestedPerson = v.InferOutput<typeof SuggestedPerson>;
const SuggestionsAnswer = record({ people: v.array(SuggestedPerson) });

export function fetchConnections({ api }: ApiOwner): Promise<ConnectionList> {
  return api.json("GET", "/v1/connections", ConnectionList, { isLarge: true });
}

/** "accepted" when the other had asked already. */
export async function requestConnection(
  { api }: ApiOwner,
  target: { username: string } | { userId: string },
): Promise<"pending" | "accepted"> {
  return (await api.json("POST", "/v1/connections", RequestAnswer, { body: target })).state;
}

export async function acceptConnection({ api }: ApiOwner, userId: string): Promise<void> {
  await api.call("POST", path`/v1/connections/${userId}/accept`);
}

/** Declines, takes back or ends, whichever there is to do. */
export async function removeConnection({ api }: ApiOwner, userId: string): Promise<void> {
  await api.call("DELETE", path`/v1/connections/${userId}`);
}

export async function fetchSuggestedPeople({ api }: ApiOwner): Promise<SuggestedPerson[]> {
  return (await api.json("GET", "/v2/people/suggested", SuggestionsAnswer)).people;
}

export type ConnectionState = "connected" | "received" | "sent" | "none";

export function connectionStateWith(list: ConnectionList | null, userId: string): ConnectionState {
  if (!list) return "none";
  if (list.connected.some(({ id }) => id === userId)) return "connected";
  const isWith = ({ user }: ConnectionRequest) => user.id === userId;
  if (list.incoming.some(isWith)) return "received";
  return list.outgoing.some(isWith) ? "sent" : "none";
}

/** Null for what can't be a username. */
export function normalizeUsernameInput(text: string): string | null {
  const name = text.trim().replace(/^@/, "").trim();
  return name && name.length <= LONGEST_USERNAME ? name : null;
}

export function invitableCommunities(orgs: readonly Org[]): Org[] {
  return orgs
    .filter(({ myRole }) => myRole && myRole !== "GUEST")
    .sort((one, other) => one.name.toLowerCase().localeCompare(other.name.toLowerCase()));
}

/** Those that the person doesn't belong to yet. */
export function communitiesToOffer(orgs: readonly Org[], person: UserProfile | null): Org[] {
  const shared = new Set(person?.mutualCommunities?.map(({ id }) => id));
  return invitableCommunities(orgs).filter(({ id }) => !shared.has(id));
}

/** Sends a link that works once. */
export async function sendCommunityInvite(
  engine: Engine,
  orgId: string,
  orgName: string,
  conversationId: string,
): Promise<void> {
  const terms = { role: "MEMBER", branchId: null, teamId: null, maxUses: 1 };
  const { code } = await createInvite(engine, orgId, { ...terms, expiresInHours: INVITE_LINK_HOURS });
  await sendText(engine, conversationId, `${orgName}: ${buildInviteLink(code)}`);
}
