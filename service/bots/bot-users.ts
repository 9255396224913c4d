/** The users as which programs speak. They join communities and hold roles like people, but nobody writes to them. */
import { randomBytes } from "node:crypto";
import type { UserRecord } from "../accounts/records";
import { addUser } from "../accounts/users";
import { refuseMessages } from "../people/messaging-privacy";
import { changeProfile, profileOf } from "../people/records";
import type { Service } from "../service";

const KEY_LENGTH = 32;

export function addBotUser(service: Service, name: string): UserRecord {
  return service.store.together(() => {
    // Every person has an identity key. Nobody knows the other half of this one.
    const user = addUser(service, name, randomBytes(KEY_LENGTH).toString("base64"));
    refuseMessages(service, user.id);
    const { privacy } = profileOf(service, user.id);
    changeProfile(service, user.id, { privacy: { ...privacy, findByUsername: "nobody" } });
    return service.users.update(user.id, { isBot: true });
  });
}

export function isBot({ users }: Pick<Service, "users">, userId: string): boolean {
  return users.get(userId)?.isBot === true;
}
