/** Finding people, and looking at somebody's profile. */
import * as v from "valibot";
import { bareUsername } from "../../contract/accounts/name-rules";
import { textFinder } from "../../contract/text/searching";
import { HOUR_MS } from "../../contract/time/durations";
import type { UserRecord } from "../accounts/records";
import { signedInUser } from "../accounts/sessions";
import { ApiFailure } from "../failure";
import type { Routes } from "../router";
import type { Service } from "../service";
import { inTurns } from "../turns";
import { onlookersOf } from "./contacts";
import { describePerson, describeProfile } from "./describe";
import { describeDevices } from "./devices";
import { describeGone, isGone } from "./gone";
import { nicknamesSeenBy } from "./nicknames";
import { profileTable } from "./records";
import { sightOf } from "./sight";

const MOST_FOUND = 20;
const MOST_ASKED = 200;
/** Numbers can be guessed one after the other. */
const PHONE_SEARCHES = { times: 30, withinMs: HOUR_MS };

export function findingRoutes(service: Service): Routes {
  return {
    "GET /v1/users/search": async (call) => {
      const { user } = signedInUser(service, call);
      const words = bareUsername(call.url.searchParams.get("q") ?? "");
      if (words === "") return { users: [] };
      const found = await findPeople(service, user.id, words, MOST_FOUND);
      return { users: found.map(({ person }) => describePerson(service, person, user.id)) };
    },

    "GET /v1/users/by-phone": (call) => {
      const { user } = signedInUser(service, call);
      service.limits.attempt(`find by phone ${user.id}`, PHONE_SEARCHES);
      const phone = (call.url.searchParams.get("phone") ?? "").replace(/[^+\d]/g, "");
      // Nobody has to prove a number, so several people may have given the same.
      const profile = profileTable(service).find(
        (other) =>
          other.phone === phone &&
          other.id !== user.id &&
          sightOf(service, other.id, user.id).sees("findByPhone"),
      );
      const found = profile && service.users.get(profile.id);
      return { user: found ? describePerson(service, found, user.id) : null };
    },

    "GET /v1/users/:id": async (call) => {
      const viewer = signedInUser(service, call).user;
      const id = call.param("id");
      const user = service.users.get(id);
      if (isGone(service, id)) return { user: describeGone(id) };
      if (!user) throw new ApiFailure(404, "not_found", "This profile isn't available to you.");
      return { user: await describeProfile(service, user, viewer.id) };
    },

    "POST /v1/users/devices": async (call) => {
      const { userIds } = await call.json(
        v.object({ userIds: v.pipe(v.array(v.string()), v.maxLength(MOST_ASKED)) }),
      );
      signedInUser(service, call);
      return { users: userIds.flatMap((id) => describeDevices(service, id) ?? []) };
    },
  };
}

interface FoundPerson {
  person: UserRecord;
  /** In a community, if only that has led to them. */
  nickname: string | null;
}

/** Strangers are found by their whole username alone. The words are in lower case, without an "@" before them. */
export async function findPeople(
  service: Service,
  viewerId: string,
  words: string,
  most: number,
): Promise<FoundPerson[]> {
  const isKnown = onlookersOf(service, viewerId);
  const isFound = ({ id, username }: UserRecord) =>
    (username === words || isKnown(id)) && sightOf(service, id, viewerId).sees("findByUsername");
  const isNamed = textFinder(words);
  const nicknames = nicknamesSeenBy(service, viewerId, isNamed);
  const hasOwnName = ({ username, displayName }: UserRecord) => isNamed(username, displayName);
  const named = service.users.filter(
    (user) => user.id !== viewerId && (hasOwnName(user) || nicknames.has(user.id)),
  );
  const found: FoundPerson[] = [];
  // Whether two people know each other takes far longer to find out than what they are called.
  for await (const person of inTurns(named)) {
    if (found.length === most) break;
    if (!isFound(person)) continue;
    found.push({ person, nickname: hasOwnName(person) ? null : (nicknames.get(person.id) ?? null) });
  }
  return found;
}

export function findByUsername(service: Service, viewerId: string, username: string): UserRecord | undefined {
  const user = service.users.find((other) => other.username === username);
  return user && sightOf(service, user.id, viewerId).sees("findByUsername") ? user : undefined;
}
