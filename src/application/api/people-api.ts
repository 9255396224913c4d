/** Looking people up. */
import * as v from "valibot";
import { UserProfile, UserSummary } from "../../../contract/people/people-records";
import { record, text } from "../../../contract/reading/record";
import type { ServerInfo } from "../../../contract/server-info";
import { cutText } from "../../../contract/text/cutting";
import type { ApiOwner } from "./api";
import { path } from "./path";

const LONGEST_SEARCH = 40;

const PeopleAnswer = record({ users: v.array(UserSummary) });
const PersonAnswer = record({ user: UserSummary });
const ProfileAnswer = record({ user: UserProfile });
const AddressAnswer = record({ address: text(300) });

export async function searchUsers({ api }: ApiOwner, query: string): Promise<UserSummary[]> {
  // By characters: half an emoji is no text that a path could hold.
  const words = cutText(query.trim(), LONGEST_SEARCH);
  if (!words) return [];
  return (await api.json("GET", path`/v1/users/search?q=${words}`, PeopleAnswer)).users;
}

/** Finds a person of any connected server by an address like name@server. */
export async function resolveFederatedAddress({ api }: ApiOwner, address: string): Promise<UserSummary> {
  const place = path`/v1/federation/resolve?address=${address.trim()}`;
  return (await api.json("GET", place, PersonAnswer)).user;
}

/** The user's own address for people of other servers; null when this server knows no others. */
export async function fetchFederationAddress(
  engine: ApiOwner & { state: { get(): { server: ServerInfo | null } } },
): Promise<string | null> {
  if (!engine.state.get().server?.federation) return null;
  return (await engine.api.json("GET", "/v1/federation/info", AddressAnswer)).address;
}

export async function fetchUserProfile({ api }: ApiOwner, userId: string): Promise<UserProfile> {
  return (await api.json("GET", path`/v1/users/${userId}`, ProfileAnswer)).user;
}
