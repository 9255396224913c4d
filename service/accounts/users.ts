/** Making the person that an account is to others. */
import { randomInt } from "node:crypto";
import { usernameProblem } from "../../contract/accounts/name-rules";
import { foldText } from "../../contract/text/searching";
import { newId } from "../secrets";
import type { Service } from "../service";
import type { UserRecord } from "./records";
import { isUsernameTaken } from "./usernames";

const AVATAR_COLORS = 8;
/** Leaves room for a number behind it. */
const LONGEST_BASE = 18;

export function addUser(service: Service, name: string, identityKey: string): UserRecord {
  return service.users.put({
    id: newId("usr"),
    username: freeUsername(service, name),
    displayName: name,
    avatarColor: randomInt(AVATAR_COLORS),
    identityKey,
    createdAt: service.now(),
  });
}

/** Letters, digits, dots and underscores of the name, with a number behind it when nobody may have that, or somebody has. */
function freeUsername(service: Service, name: string): string {
  const plain = foldText(name)
    .replace(/\s+/g, ".")
    .replace(/[^a-z0-9._]/g, "");
  const base = plain.slice(0, LONGEST_BASE).replace(/^[._]+|[._]+$/g, "") || "user";
  const isTaken = (candidate: string) =>
    usernameProblem(candidate) !== null || isUsernameTaken(service, candidate);
  let username = base;
  for (let number = 2; isTaken(username); number++) username = `${base}${number}`;
  return username;
}

/** What others have received of them stays with these. */
export function removeUser(service: Service, userId: string): void {
  service.store.together(() => {
    for (const area of service.areas) area.forgetUser?.(service, userId);
    service.devices.removeWhere((device) => device.userId === userId);
    service.users.remove(userId);
  });
}

/** By their names alone; null for somebody whose account has ended. */
export function namedUser({ users }: Pick<Service, "users">, userId: string | null) {
  const user = users.get(userId ?? "");
  return user ? { id: user.id, username: user.username, displayName: user.displayName } : null;
}
