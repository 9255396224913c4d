/** What stays closed to whoever has begun afresh, and what doesn't. */
import { expect, test } from "vitest";
import { DAY_MS } from "../../contract/time/durations";
import { beginAfresh } from "../testing/fresh-start";
import { newPerson, type Person, passTime } from "../testing/people";
import { serviceForFile } from "../testing/running";
import { ask, newCommunity, openDirect, say } from "../testing/talk";

const service = await serviceForFile();
const ben = await newPerson(service, "Ben");
const { orgId, channels } = await newCommunity(service, ben);
const { general = "" } = channels;

/**
 * Gives back the person as they are after the fresh start. Callers have to go on with that one and
 * not with the one they passed in.
 */
async function afresh(person: Person): Promise<Person> {
  await ask(service, person, `DELETE /v1/devices/${person.deviceId}`);
  return beginAfresh(service, person);
}

async function join(name: string): Promise<Person> {
  const person = await newPerson(service, name);
  await ask(service, ben, `POST /v1/orgs/${orgId}/members`, { userIds: [person.userId] });
  return person;
}

/**
 * Sorted, so the comparisons depend on which texts can be read and not on their order.
 */
async function readBy(person: Person, id: string): Promise<string[]> {
  const { messages } = await ask(service, person, `GET /v2/conversations/${id}/messages`);
  return messages.map(({ payload }: { payload: { text: string } }) => payload.text).sort();
}

test("an open channel opens to them what it opens to newcomers", async () => {
  const ada = await join("Ada");
  const rule = { subject: "everyone", allow: [], deny: ["messages.history"] };
  await ask(service, ben, `PUT /v1/conversations/${general}/overwrites`, rule);
  await say(service, ben, general, "Old");
  // Ada was a member when this was said, so the rule against history doesn't keep it from her yet.
  expect(await readBy(ada, general)).toEqual(["Old"]);
  const fresh = await afresh(ada);
  await say(service, ben, general, "New");
  // After the fresh start she is treated like a newcomer, to whom this channel doesn't open its
  // past. closePast has closed it up to "Old", and only what comes later can be read.
  expect(await readBy(fresh, general)).toEqual(["New"]);
});

// The flag says when the fresh start happens. Cleo begins while the clock is a day ahead, Dora
// only after it has gone back.
test.each([
  ["is ahead when they begin", "Cleo", true],
  ["was ahead before", "Dora", false],
])("the past ends where they begin, also when the clock %s", async (_, name, isAheadThen) => {
  let person = await join(name);
  const kind = "PRIVATE";
  const newChannel = async (channel: string) => {
    const made = await ask(service, ben, `POST /v1/orgs/${orgId}/channels`, { name: channel, kind });
    return made.channel.id;
  };
  // Three places are tried: a channel the person stays in, one that Dora leaves for a while, and a
  // direct conversation.
  const [stayed, left] = [await newChannel(`${name}-stayed`), await newChannel(`${name}-left`)];
  const direct = await openDirect(service, person, ben);
  const inside = (id: string) => `/v1/conversations/${id}/members/${person.userId}`;
  for (const id of [stayed, left]) await ask(service, ben, `PUT ${inside(id)}`, {});
  const places = [stayed, left, direct];

  await passTime(service, DAY_MS, ben, person);
  // For Dora the old messages bear tomorrow's time, so a past closed at the present time alone
  // would leave them open.
  if (!isAheadThen) for (const id of places) await say(service, ben, id, "Old");
  if (isAheadThen) person = await afresh(person);
  await passTime(service, -DAY_MS, ben, person);
  if (!isAheadThen) {
    // Dora isn't a member here when she begins afresh, so there is no membership on which
    // closePast could close the past. The limit it keeps on the user has to hold once she is let
    // in again, and for that it looks at all channels of her communities.
    await ask(service, ben, `DELETE ${inside(left)}`);
    person = await afresh(person);
    await ask(service, ben, `PUT ${inside(left)}`, {});
  }
  for (const id of places) await say(service, ben, id, "New");
  // Cleo began at a time later than the one at which "New" is said, and still must be able to read
  // it. Dora must get "New" without "Old".
  for (const id of places) expect(await readBy(person, id)).toEqual(["New"]);
});
