/*
 * Checks over HTTP and live sockets what a block keeps from each side, what comes back when it
 * ends, and that the blocked person isn't told. The tests share one service and the people Ada and
 * Eve, and run in order, so settings and blocks made in one still hold in the next. Anyone whose
 * history has to be clean is made inside the test. Where nothing may arrive, a test lets something
 * later arrive first and then looks at what was heard.
 */
import { expect, it } from "vitest";
import { newPerson, type Person } from "../testing/people";
import { serviceForFile } from "../testing/running";
import { listen } from "../testing/socket";
import { ask, newCommunity, openDirect, say } from "../testing/talk";

const service = await serviceForFile();
const ada = await newPerson(service, "Ada");
const eve = await newPerson(service, "Eve");

const conversationsOf = async (person: Person): Promise<string[]> =>
  (await ask(service, person, "GET /v1/conversations")).conversations.map(({ id }: { id: string }) => id);

it("keeps what a blocked person begins out of sight, until the block ends", async () => {
  await ask(service, ada, "POST /v1/blocks", { userId: eve.userId });
  // The block is already in place when Eve opens the conversation, so it is listed for her and for
  // Ada it isn't.
  const id = await openDirect(service, eve, ada);
  await say(service, eve, id, "Hello?");
  expect([await conversationsOf(eve), await conversationsOf(ada)]).toEqual([[id], []]);

  await ask(service, ada, `DELETE /v1/blocks/${eve.userId}`);
  await say(service, eve, id, "Hello again");
  expect(await conversationsOf(ada)).toEqual([id]);
  const { messages } = await ask(service, ada, `GET /v2/conversations/${id}/messages`);
  // Only the second message is there. "Hello?" was kept for its sender alone when it was sent, and
  // the end of the block doesn't deliver it afterwards.
  expect(messages).toMatchObject([{ payload: { text: "Hello again" } }]);
});

it("lets the blocker write all the same", async () => {
  const finn = await newPerson(service, "Finn");
  await ask(service, ada, "POST /v1/blocks", { userId: finn.userId });
  const id = await openDirect(service, finn, ada);
  // The id of a direct conversation follows from its two people, so Ada opening it from her side
  // must find the one Finn has begun and not make a second.
  expect(await openDirect(service, ada, finn)).toBe(id);
  await say(service, ada, id, "About your bicycle");
  expect(await conversationsOf(ada)).toContain(id);
});

it("tells the pages of both when a request is answered with a block", async () => {
  const gus = await newPerson(service, "Gus");
  // This setting outlasts the test. From here on, whoever isn't connected with Ada has to ask
  // before they can write to her.
  await ask(service, ada, "PUT /v1/users/me/messaging", { dmPolicy: "connections" });
  await ask(service, gus, "POST /v1/connections", { userId: ada.userId });
  const id = await openDirect(service, gus, ada);
  // Both must be listening before the block, or its events would be over before anybody waits for
  // them.
  const [page, other] = [await listen(service, ada), await listen(service, gus)];
  await ask(service, ada, `POST /v1/conversations/${id}/request`, { action: "block" });
  await page.next("connections.updated");
  // The block has taken away the wish to connect that Gus sent above, along with his request to
  // write.
  expect((await ask(service, ada, "GET /v1/connections")).incoming).toEqual([]);
  // Gus's page is told only to ask again about Ada. The event carries her id and no reason.
  expect(await other.next("user.updated")).toMatchObject({ userId: ada.userId });
  await Promise.all([page.close(), other.close()]);
});

it("takes the wish to write away with whoever had it, and brings it back", async () => {
  const nia = await newPerson(service, "Nia");
  const id = await openDirect(service, nia, ada);
  // Ada still takes messages from connections only, as set in the test before, so this one makes
  // Nia's conversation a request. That matters here, because blockPerson hides a direct
  // conversation only if the blocked person is the one who asked.
  await say(service, nia, id, "May I?");
  await ask(service, ada, "POST /v1/blocks", { userId: nia.userId });
  expect(await conversationsOf(ada)).not.toContain(id);
  await ask(service, ada, `DELETE /v1/blocks/${nia.userId}`);
  // Ending the block shows the direct conversation again, so Ada needn't wait for Nia to write
  // once more.
  expect(await conversationsOf(ada)).toContain(id);
});

it("brings back nothing of a blocked person with the history, neither between the two nor in a group", async () => {
  const [ivy, jan, kim] = [
    await newPerson(service, "Ivy"),
    await newPerson(service, "Jan"),
    await newPerson(service, "Kim"),
  ];
  const direct = await openDirect(service, jan, ivy);
  const memberIds = [jan.userId, kim.userId];
  const { conversation } = await ask(service, ivy, "POST /v1/conversations/group", {
    name: "Trio",
    memberIds,
  });
  const places = [direct, conversation.id];
  const [said = "", target = ""] = [
    await say(service, jan, direct, "Hi"),
    await say(service, ivy, direct, "Yes?"),
  ];
  // This is said before the block, so that Jan has something in the group to react to afterwards.
  const shared = await say(service, ivy, conversation.id, "Welcome");
  const janHears = await listen(service, jan);
  await janHears.drain();
  await ask(service, ivy, "POST /v1/blocks", { userId: jan.userId });

  // From here Jan tries each kind of change on messages that Ivy already has. None may reach her,
  // though he himself must see them as done.
  await say(service, jan, direct, { type: "edit", target: said, text: "You can't shut me up" });
  await say(service, jan, direct, { type: "pin", target, pinned: true });
  await say(service, jan, direct, { type: "reaction", target, emoji: "🙄" });
  await say(service, jan, conversation.id, { type: "reaction", target: shared, emoji: "🙄" });
  const later = await say(service, kim, conversation.id, "What's wrong?");
  // A second ahead of the present, so that the read marks cover all that was said just before.
  const upTo = Date.now() + 1000;
  for (const place of places) await say(service, ivy, place, { type: "read", upTo });
  for (const place of places) await say(service, jan, place, { type: "read", upTo });

  const seenBy = async (person: Person, place: string) => {
    const { messages, changes } = await ask(service, person, `GET /v2/conversations/${place}/messages`);
    const texts = messages.map(({ payload }: { payload: { text: string } }) => payload.text);
    type Change = { senderUserId: string; payload: { type: string } };
    return [texts, changes.map(({ senderUserId, payload }: Change) => [senderUserId, payload.type])];
  };
  // Messages come newest first. Jan's first one still reads "Hi" for Ivy, and she has none of his
  // three changes.
  expect(await seenBy(ivy, direct)).toEqual([["Yes?", "Hi"], []]);
  expect(await seenBy(ivy, conversation.id)).toEqual([["What's wrong?", "Welcome"], []]);
  const own = ["edit", "pin", "reaction"].map((type) => [jan.userId, type]);
  // An edit is listed as a change beside the message and not worked into its text, so Jan too gets
  // "Hi" along with his own edit.
  expect(await seenBy(jan, direct)).toEqual([["Yes?", "Hi"], own]);
  // Ivy's read mark is missing here, since what people show by the way is kept from those they
  // have blocked. Jan's own mark isn't listed for him either.
  expect((await seenBy(jan, conversation.id))[1]).toEqual([[jan.userId, "reaction"]]);
  // Kim has blocked nobody and is blocked by nobody, so she gets the changes of both. This shows
  // that the marks missing above were really sent.
  expect((await seenBy(kim, conversation.id))[1]).toEqual([
    [jan.userId, "reaction"],
    [ivy.userId, "read"],
    [jan.userId, "read"],
  ]);
  const pins = await ask(service, ivy, `GET /v2/conversations/${direct}/message-collections?kind=pins`);
  expect(pins.messages).toEqual([]);
  const heard = janHears.heard("queue").flatMap(({ items }) => items);
  // Ivy's read marks were sent after Kim's message. With that message as the last thing in Jan's
  // queue, none of them came to his page.
  expect(heard.at(-1)).toMatchObject({ messageId: later });
  await janHears.close();
});

it("brings a device that was away no more of who is blocked by now, and confirms nothing to them", async () => {
  const [lou, max] = [await newPerson(service, "Lou"), await newPerson(service, "Max")];
  const body = { name: "Duo", memberIds: [max.userId] };
  const { conversation } = await ask(service, lou, "POST /v1/conversations/group", body);
  const direct = await say(service, max, await openDirect(service, max, lou), "Between us");
  await say(service, max, conversation.id, "For all");
  await ask(service, lou, "POST /v1/blocks", { userId: max.userId });
  const maxHears = await listen(service, max);
  const page = await listen(service, lou);
  // Lou had no page open when Max wrote. The direct message from before the block still comes,
  // while the one to the group is left out.
  expect(await page.drain()).toMatchObject([{ messageId: direct }]);
  maxHears.send({ t: "ping" });
  // The pong answers a ping sent after Lou's page took its messages, so a confirmation to Max
  // would have had time to show up before the check.
  await maxHears.next("pong");
  expect(maxHears.heard("queue")).toEqual([]);
  await Promise.all([page.close(), maxHears.close()]);
});

it("lets a moderator delete also for those who have blocked them", async () => {
  const community = await newCommunity(service, ada, "Lea", "Mia");
  const [lea, mia] = community.members as [Person, Person];
  const { general = "" } = community.channels;
  const target = await say(service, mia, general, "Buy my coins");
  const page = await listen(service, lea);
  await page.drain();
  // Takes Mia's message off first, so that the next queue event awaited below is the deletion.
  await page.next("queue");
  await ask(service, lea, "POST /v1/blocks", { userId: ada.userId });
  await say(service, ada, general, { type: "delete", target });
  // A deletion by a moderator is for all, so audienceOf leaves nobody out on account of a block.
  // Otherwise Lea would go on seeing what the others no longer have.
  expect((await page.next("queue")).items).toMatchObject([
    { payload: { event: { payload: { type: "delete" } } } },
  ]);
  await page.close();
});

it("makes nobody findable who doesn't want to be found", async () => {
  await ask(service, ada, "PUT /v1/users/me/privacy", { findByUsername: "nobody" });
  // Eve's block from the first test was ended there, so it has to be set again.
  await ask(service, ada, "POST /v1/blocks", { userId: eve.userId });
  expect((await ask(service, eve, "GET /v1/users/search?q=ada")).users).toEqual([]);
});
