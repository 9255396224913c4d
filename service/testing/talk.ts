/** People who write to each other, and communities with people in them, made through the service's own requests. */
import { randomUUID } from "node:crypto";
import type { RunningService } from "../server";
import { type Reply, request } from "./client";
import { expectOk, newPerson, nextDevice, type Person, signIn } from "./people";

/** Gives the answer of a request that has to succeed. */
export function ask(
  service: RunningService,
  person: Pick<Person, "token">,
  route: string,
  body?: object,
): Promise<Reply["body"]> {
  return expectOk(request(service.origin, route, body, person.token));
}

export async function openDirect(
  service: RunningService,
  one: Person,
  other: Pick<Person, "userId">,
): Promise<string> {
  const { conversation } = await ask(service, one, "POST /v1/conversations/dm", { userId: other.userId });
  return conversation.id;
}

export function post(
  service: RunningService,
  person: Person,
  conversationId: string,
  /** A text, or a whole payload; controls go by their type. */
  said: string | { type: string; [member: string]: unknown },
  more: object = {},
): Promise<Reply> {
  const payload = typeof said === "string" ? { type: "text", text: said } : said;
  const cls = payload.type === "text" ? "message" : "control";
  const messageId = randomUUID();
  const body = { conversationId, messageId, cls, sentAt: Date.now(), payload, ...more };
  return request(service.origin, "POST /v2/messages", body, person.token);
}

/** Posts what has to be accepted, and gives its id. */
export async function say(...said: Parameters<typeof post>): Promise<string> {
  return (await expectOk(post(...said))).messageId;
}

export interface TestCommunity {
  orgId: string;
  owner: Person;
  members: Person[];
  /** The ids of its channels by their names. */
  channels: Record<string, string>;
}

/** A community with the usual channels, an owner and these members. */
export async function newCommunity(
  service: RunningService,
  owner: Person,
  ...names: string[]
): Promise<TestCommunity> {
  const body = { name: "Makers", description: null, requestId: randomUUID(), kind: "community" };
  const { org } = await ask(service, owner, "POST /v1/orgs", body);
  const members: Person[] = [];
  for (const name of names) members.push(await newPerson(service, name));
  const userIds = members.map(({ userId }) => userId);
  await ask(service, owner, `POST /v1/orgs/${org.id}/members`, { userIds });
  const { channels } = await ask(service, owner, `GET /v1/orgs/${org.id}/channels`);
  const byName = channels.map(({ id, name }: { id: string; name: string }) => [name, id]);
  return { orgId: org.id, owner, members, channels: Object.fromEntries(byName) };
}

/** A role with these permissions, for members of the community. */
export async function newRole(
  service: RunningService,
  { orgId, owner }: TestCommunity,
  name: string,
  permissions: string[],
  ...holders: Person[]
): Promise<{ id: string; rev: number }> {
  const { role } = await ask(service, owner, `POST /v1/orgs/${orgId}/roles`, { name, permissions });
  for (const { userId } of holders) {
    await ask(service, owner, `PUT /v1/roles/${role.id}/members/${userId}`, {});
  }
  return role;
}

/** The same person on another device. */
export async function secondDevice(service: RunningService, person: Person): Promise<Person> {
  const { accessToken: token } = await expectOk(signIn(service, person));
  return { ...person, token, ...(await nextDevice(service, token, person.seed)) };
}
