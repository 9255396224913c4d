/*
 * Drives the service through its routes and checks what readers get back: pages, changes,
 * collections, summaries, search and threads. One service with Ada and Ben serves the whole run,
 * so most state stays between tests, and each test works in a new group or community to keep its
 * counts its own. Messages go in through `say` or `post`, and come out through `ask`, where the
 * newest stands first. Search without a conversation id looks through everything a person can
 * read, so words searched for must not turn up in other tests.
 */
import { randomUUID } from "node:crypto";
import * as v from "valibot";
import { expect, test } from "vitest";
import { MessagePage, type ServerMessage } from "../../../contract/messages/message-records";
import { newPerson, type Person } from "../../testing/people";
import { serviceForFile } from "../../testing/running";
import { ask, newCommunity, newRole, openDirect, post, say } from "../../testing/talk";

const service = await serviceForFile();
const ada = await newPerson(service, "Ada");
const ben = await newPerson(service, "Ben");

type Message = v.InferOutput<typeof ServerMessage>;

const textsOf = (messages: Message[]) => messages.map(({ payload }) => payload.text);
/**
 * The query is put into the address as it stands, so a value with special characters would have to
 * be encoded by the caller.
 */
const collection = (person: Person, id: string, query: string) =>
  ask(service, person, `GET /v2/conversations/${id}/message-collections?${query}`);

/** A group of its own for each test: two people share only one direct conversation. */
async function newGroup(): Promise<string> {
  const body = { name: "Lunch", memberIds: [ben.userId] };
  return (await ask(service, ada, "POST /v1/conversations/group", body)).conversation.id;
}

// Both routes must walk the same past: 25 messages at 10 a page come as 10, 10 and 5. A message
// lost or repeated where two pages meet would change the joined list.
test("pages fit together, and the client can read them", async () => {
  const id = await newGroup();
  const said = Array.from({ length: 25 }, (_, number) => `${number}`);
  const ids: string[] = [];
  for (const text of said) ids.push(await say(service, ada, id, text));

  for (const path of ["message-collections?kind=main&", "messages?"]) {
    const read: Message[] = [];
    // An empty cursor stands for the first page and also ends the loop, which is why the condition
    // is tested after the first request.
    let cursor = "";
    do {
      const page = await ask(service, ben, `GET /v2/conversations/${id}/${path}limit=10${cursor}`);
      const { messages, more, nextCursor } = v.parse(MessagePage, page);
      read.push(...messages);
      expect(more).toBe(nextCursor !== null);
      cursor = nextCursor ? `&before=${nextCursor.serverTs}&beforeId=${nextCursor.id}` : "";
    } while (cursor);
    expect(textsOf(read)).toEqual(said.toReversed());
  }

  const around = (place: number) =>
    ask(service, ben, `GET /v2/conversations/${id}/messages?limit=6&around=${ids[place]}`);
  // Of six places one belongs to the middle and up to three to later messages, and the earlier
  // ones fill what is left: 13 to 15, then 12, then 11 and 10.
  expect(textsOf((await around(12)).messages)).toEqual(["15", "14", "13", "12", "11", "10"]);
  // Nothing is later than the last message, so its places go to five earlier ones.
  expect(textsOf((await around(24)).messages)).toEqual(["24", "23", "22", "21", "20", "19"]);
  // Only "0" is earlier here. The free place isn't given to a later message, so five come back,
  // and `more` is false because it speaks of older messages.
  const start = await around(1);
  expect([textsOf(start.messages), start.more]).toEqual([["4", "3", "2", "1", "0"], false]);
});

// Each kind of change is made more than once or taken back where that is possible, and the page
// may then tell only the state that is left.
test("a page says what holds of its messages now, and nothing that has been replaced", async () => {
  const id = await newGroup();
  const plan = await say(service, ada, id, "Noon?");
  const poll = {
    question: "Where?",
    options: [
      { id: "a", text: "Here" },
      { id: "b", text: "There" },
    ],
  };
  const vote = await say(service, ada, id, { type: "text", text: "Where?", poll });
  const gone = await say(service, ben, id, "a secret");

  await say(service, ada, id, { type: "edit", target: plan, text: "At one?", mentions: [] });
  await say(service, ada, id, { type: "edit", target: plan, text: "At two?", mentions: [] });
  for (const emoji of ["👍", "🎉"])
    await say(service, ben, id, { type: "reaction", target: plan, emoji, add: true });
  await say(service, ben, id, { type: "reaction", target: plan, emoji: "🎉", add: false });
  await say(service, ben, id, { type: "pin", target: plan, pinned: true });
  await say(service, ben, id, { type: "vote", target: vote, choices: ["a"] });
  await say(service, ben, id, { type: "vote", target: vote, choices: ["b"] });
  await say(service, ada, id, { type: "poll_close", target: vote });
  await say(service, ben, id, { type: "delete", target: gone });
  // The newest stands first, so the third of three is the plan. Its time is the lowest a read mark
  // can have and still say something about this page. The second mark, one millisecond further,
  // replaces the first.
  const { serverTs } = (await collection(ben, id, "kind=main")).messages[2];
  for (const upTo of [serverTs, serverTs + 1]) await say(service, ben, id, { type: "read", upTo });

  const page = await collection(ada, id, "kind=main");
  // The deleted message keeps its place with an empty text, and the plan already carries its last
  // edit.
  expect(textsOf(page.messages)).toEqual(["", "Where?", "At two?"]);
  // The changes come in the order of their times. The first edit, the 🎉 that was taken back and
  // the vote for "a" are gone. Ben's read mark is here because Ada asks: her own would be left
  // out.
  expect(page.changes.map(({ payload }: Message) => payload)).toEqual([
    { type: "edit", target: plan, text: "At two?", mentions: [] },
    { type: "reaction", target: plan, emoji: "👍", add: true },
    { type: "pin", target: plan, pinned: true },
    { type: "vote", target: vote, choices: ["b"] },
    { type: "poll_close", target: vote },
    { type: "delete", target: gone },
    { type: "read", upTo: serverTs + 1 },
  ]);
  // Closing is final for votes, also for somebody who voted before.
  expect((await post(service, ben, id, { type: "vote", target: vote, choices: ["a"] })).code).toBe(
    "poll_closed",
  );

  await say(service, ada, id, { type: "pin", target: plan, pinned: false });
  // Unpinning takes the message off the shelf of pins, so the collection is empty although the
  // message still exists.
  expect((await collection(ada, id, "kind=pins")).messages).toEqual([]);
});

// Three messages with attachments and one thread are enough to tell the collections apart. The
// voice message must turn up neither among the media nor among the files.
test("collections hold what belongs in them, and threads count their replies", async () => {
  const id = await newGroup();
  const sealed = { id: "att", key: "k", nonce: "n", sha256: "s", size: 1 };
  const send = (name: string, mime: string, more: object = {}) =>
    say(service, ada, id, { type: "text", text: name, attachments: [{ ...sealed, name, mime, ...more }] });
  await send("photo", "image/png");
  await send("paper", "application/pdf");
  await send("voice", "audio/ogg", { voice: true });
  const root = await say(service, ada, id, "Ideas");
  const replies: string[] = [];
  for (const text of ["one", "two", "three"]) {
    replies.push(await say(service, ben, id, { type: "text", text, threadRoot: root }));
  }
  // Two devices may do it at the same time.
  for (const _ of "12") await say(service, ben, id, { type: "delete", target: replies[1] });

  for (const [kind, texts] of [
    ["media", ["photo"]],
    ["files", ["paper"]],
  ] as const) {
    expect(textsOf((await collection(ben, id, `kind=${kind}`)).messages)).toEqual(texts);
  }
  const threads = await collection(ben, id, "kind=threads&limit=100");
  // The thread is found by its first message, which comes along in `messages`, while the count
  // stands in `threads`.
  expect(threads).toMatchObject({ messages: [{ id: root }], threads: [{ rootId: root, replyCount: 2 }] });
  // With room for one reply the newest comes, "three". The message that began the thread is in
  // `context` on top of the limit, and `more` tells that a reply is left.
  const thread = await collection(ben, id, `kind=thread&root=${root}&limit=1`);
  expect(thread).toMatchObject({ messages: [{ id: replies[2] }], context: [{ id: root }], more: true });
  const { serverTs, id: beforeId } = thread.nextCursor;
  // The cursor leads past "three" to "one". The deleted "two" is skipped entirely, unlike in the
  // main history, where a deleted message keeps its place.
  const rest = await collection(ben, id, `kind=thread&root=${root}&before=${serverTs}&beforeId=${beforeId}`);
  expect([textsOf(rest.messages), rest.more]).toEqual([["one"], false]);
});

// Three posts with one id leave together. One is kept and the others get its time with `duplicate`
// set, so a client can send again without knowing whether the first attempt arrived.
test("a message that is posted twice counts once, also when both arrive at the same time", async () => {
  const id = await newGroup();
  const again = { messageId: randomUUID() };
  const replies = await Promise.all([1, 2, 3].map(() => post(service, ada, id, "Hello", again)));
  expect(new Set(replies.map(({ body }) => body.serverTs)).size).toBe(1);
  // Which of the three wins is open, so the answers are sorted: false comes before true.
  expect(replies.map(({ body }) => body.duplicate === true).sort()).toEqual([false, true, true]);
  expect((await collection(ben, id, "kind=main")).messages).toHaveLength(1);
  // The same id from another person is no repetition. It is refused, and Ben doesn't get Ada's
  // message as if it were his.
  expect((await post(service, ben, id, "Mine", again)).code).toBe("message_exists");
});

// Posts five messages, sets the clock back an hour and posts five more. The times of the second
// five must still lie above those of the first.
test("times never repeat and never go back, whatever the clock does", async () => {
  const id = await newGroup();
  const times: number[] = [];
  const write = async (count: number) => {
    const replies = await Promise.all(Array.from({ length: count }, () => post(service, ada, id, "x")));
    // Posts that run together may be answered in any order, so each batch is sorted by itself. The
    // batches are not sorted against each other, or a step back would go unnoticed.
    times.push(...replies.map(({ body }) => body.serverTs).sort());
  };
  await write(5);
  await service.pass(-3_600_000);
  await write(5);
  // Gives the hour back, since the tests that follow use the same service.
  await service.pass(3_600_000);
  // The set drops repeated times and the sort puts them in order, so both a repetition and a step
  // back make the lists differ. Sorting as text works because these times have equally many
  // digits.
  expect(times).toEqual([...new Set(times)].sort());
});

// Ben has four messages from Ada, one of them deleted. That leaves three unread, and two that call
// him: one by his id and one through everybody.
test("summaries count what is unread and who is called, and show no deleted text", async () => {
  const id = await newGroup();
  const summary = async (person: Person) => {
    const { conversations } = await ask(service, person, "GET /v2/messages/summary");
    return conversations.find(({ conversationId }: { conversationId: string }) => conversationId === id);
  };
  await say(service, ada, id, "one");
  await say(service, ada, id, { type: "text", text: "@ben two", mentions: [ben.userId] });
  await say(
    service,
    ada,
    id,
    { type: "text", text: "@everyone three", mentionAll: true },
    { mentionAll: true },
  );
  const last = await say(service, ada, id, "four");
  await say(service, ada, id, { type: "delete", target: last });
  expect(await summary(ben)).toMatchObject({
    unread: 3,
    mentions: 2,
    last: { payload: { text: "@everyone three" } },
  });
  // What somebody wrote themselves is never unread for them.
  expect(await summary(ada)).toMatchObject({ unread: 0, mentions: 0 });

  const { messages } = await collection(ben, id, "kind=main");
  await say(service, ben, id, { type: "read", upTo: messages[1].serverTs }, { audience: "self" });
  // What is left is only a deleted message.
  expect(await summary(ben)).toMatchObject({ unread: 0, mentions: 0 });
  // The read mark went to Ben's own devices only, so Ada's page has the delete and no mark.
  expect((await collection(ada, id, "kind=main")).changes).toMatchObject([{ payload: { type: "delete" } }]);
});

// The service turns a called role into the ids of its holders, which readers find in `mentions`.
// Gil holds the role and is called. Hal doesn't, but sees the same list with a count of 0.
test("calling a role calls its holders who are in the channel", async () => {
  const community = await newCommunity(service, ada, "Gil", "Hal");
  const [gil, hal] = community.members as [Person, Person];
  const { id: role } = await newRole(service, community, "Gardeners", [], ada, gil);
  const { general = "" } = community.channels;
  const call = { type: "text", text: "@Gardeners watr!", roleMentions: [role] };
  const target = await say(service, ada, general, call);
  // The edit brings an empty list of mentions and no role. Gil must still be counted as called
  // once, so correcting a typing error neither takes the call back nor repeats it.
  await say(service, ada, general, { type: "edit", target, text: "@Gardeners water!", mentions: [] });
  const callsOf = async (person: Person) => {
    const { conversations } = await ask(service, person, "GET /v2/messages/summary");
    const { last, mentions } = conversations.find(
      ({ conversationId }: { conversationId: string }) => conversationId === general,
    );
    return [mentions, last.payload.mentions];
  };
  // Whoever calls doesn't call themselves.
  expect(await callsOf(gil)).toEqual([1, [gil.userId]]);
  expect(await callsOf(hal)).toEqual([0, [gil.userId]]);
});

// Covers beginnings of words, capitals, words in a row, and text that is written without spaces,
// where "ご飯" is found in the middle. Eve isn't in the group and finds nothing.
test("search finds words and their beginnings, as the messages stand now and only where one may read", async () => {
  const id = await newGroup();
  const eve = await newPerson(service, "Eve");
  const find = async (person: Person, q: string, more = "") =>
    textsOf(
      (await ask(service, person, `GET /v2/messages/search?limit=100&q=${encodeURIComponent(q)}${more}`))
        .messages,
    );
  const first = await say(service, ada, id, "Marzipan for the Party");
  await say(service, ada, id, "marzipan party tonight");
  await say(service, ada, await openDirect(service, ada, ben), "昼ご飯を食べよう");
  expect(await find(ben, "marzi")).toEqual(["marzipan party tonight", "Marzipan for the Party"]);
  expect(await find(ben, "the part")).toEqual(["Marzipan for the Party"]);
  expect(await find(ben, "ご飯")).toEqual(["昼ご飯を食べよう"]);
  expect(await find(eve, "marzipan")).toEqual([]);

  await say(service, ada, id, { type: "edit", target: first, text: "Nougat", mentions: [] });
  // The edit has replaced the first text, so only the other message still matches the old word.
  expect(await find(ben, "marzipan", `&conversationId=${id}`)).toEqual(["marzipan party tonight"]);
  await say(service, ada, id, { type: "delete", target: first });
  // Deleting also takes away the text that came in by the edit, and not just the first one.
  expect(await find(ben, "nougat")).toEqual([]);
});

// The seven later messages have both "the" and "take", but not as the phrase "take the". They are
// more than the limit of five, so a search that looked only at the five newest candidates would
// miss the canoe.
test("search finds what stands behind many common words", async () => {
  const id = await newGroup();
  const find = async (q: string) =>
    textsOf((await ask(service, ben, `GET /v2/messages/search?limit=5&q=${encodeURIComponent(q)}`)).messages);
  await say(service, ada, id, "We take the canoe");
  // Puts the word searched for behind 200 others, so that a long message has to be searchable to
  // its end.
  const long = `${Array.from({ length: 200 }, (_, number) => `word${number}`).join(" ")} umbrella`;
  await say(service, ada, id, long);
  for (let number = 0; number < 7; number++) await say(service, ada, id, `the other, and take ${number}`);
  expect(await find("take the")).toEqual(["We take the canoe"]);
  expect(await find("the canoe")).toEqual(["We take the canoe"]);
  expect(await find("umbrella")).toEqual([long]);
});

// Otto has turned calls to everybody off for the community, and Pia wants no notifications from
// this channel. Nora has set nothing and is the one who is counted.
test("a call to everybody counts only for those who want to hear it", async () => {
  const { orgId, owner, members, channels } = await newCommunity(service, ada, "Nora", "Otto", "Pia");
  const [nora, otto, pia] = members as [Person, Person, Person];
  const id = channels.general ?? "";
  const arrange = (person: Person, prefs: object) =>
    ask(service, person, `PUT /v1/me/preferences/${orgId}`, { baseRev: 0, prefs });
  await arrange(otto, { community: { suppressEveryone: true } });
  await arrange(pia, { notify: { [id]: "none" } });
  const everybody = { type: "text", text: "@everyone hello", mentionAll: true };
  await say(service, owner, id, everybody, { mentionAll: true });
  const mentions = async (person: Person) => {
    const { conversations } = await ask(service, person, "GET /v2/messages/summary");
    return conversations.find((entry: { conversationId: string }) => entry.conversationId === id)?.mentions;
  };
  expect([await mentions(nora), await mentions(otto), await mentions(pia)]).toEqual([1, 0, 0]);
  // Calling Pia by her id still counts, although the channel is set to "none" for her.
  await say(service, owner, id, { type: "text", text: "@Pia hello", mentions: [pia.userId] });
  expect(await mentions(pia)).toBe(1);
});

// Ada brings a message that names Ben as its sender. Only she may see it, marked with her id as
// `importedBy`, because nobody but her vouches for what he is said to have written.
test("whoever brings messages from an older client sees them alone", async () => {
  const id = await newGroup();
  await say(service, ada, id, "now");
  const item = { conversationId: id, senderUserId: ben.userId, cls: "message", sentAt: 1000, serverTs: 1000 };
  const items = [
    { ...item, id: "old-message-1", payload: { type: "text", text: "I owe you" } },
    {
      ...item,
      id: "old-react-1",
      cls: "control",
      payload: { type: "reaction", target: "old-message-1", emoji: "👍" },
    },
    { ...item, id: "old-message-2", conversationId: "elsewhere", payload: { type: "text", text: "x" } },
  ];
  const bring = (person: Person) => ask(service, person, "POST /v2/messages/import", { items });
  // The message and its reaction are taken. The third item names a conversation that doesn't exist
  // here and is skipped without failing the rest.
  expect(await bring(ada)).toEqual({ added: 2, skipped: 1 });
  expect((await bring(ada)).added).toBeLessThan(2);
  const page = await collection(ada, id, "kind=main");
  // With a time of 1000 the old message sorts behind "now", which the empty object stands for.
  expect(page.messages).toMatchObject([{}, { id: "old-message-1", importedBy: ada.userId }]);
  expect(page.changes).toMatchObject([{ payload: { type: "reaction" } }]);
  expect(textsOf((await collection(ben, id, "kind=main")).messages)).toEqual(["now"]);
  // A copy of his own, whatever hers says.
  expect((await bring(ben)).added).toBe(2);
});

// The poll ended a minute before it was forwarded, yet the vote has to go through. There is no
// `expect`: the test rests on the last `say` succeeding.
test("what is forwarded begins anew", async () => {
  const { channels } = await newCommunity(service, ada);
  const { general = "" } = channels;
  const options = ["Yes", "No"].map((text, number) => ({ id: `${number}`, text }));
  const poll = { question: "Now?", options, endsAt: Date.now() - 60_000 };
  const forwarded = { type: "text", text: "Now?", forwarded: true, poll };
  const target = await say(service, ada, general, forwarded);
  await say(service, ada, general, { type: "vote", target, choices: ["1"] });
});

// The second reply is sent after the delete and must be accepted and counted with the first, which
// makes two.
test("a thread goes on when the message that began it was deleted", async () => {
  const id = await newGroup();
  const threadRoot = await say(service, ada, id, "Who brings what?");
  await say(service, ben, id, { type: "text", text: "Bread", threadRoot });
  await say(service, ada, id, { type: "delete", target: threadRoot });
  await say(service, ben, id, { type: "text", text: "And butter", threadRoot });
  const { threads } = await collection(ada, id, "kind=threads");
  expect(threads).toMatchObject([{ rootId: threadRoot, replyCount: 2 }]);
});

// Newcomers can't read what was said before they came. Both first messages are hidden from Cem,
// but the reply in the lively thread came after he joined, so he may answer there. In the quiet
// one he has seen nothing, and gets the 404 of a missing message.
test("a newcomer answers in the threads whose replies they read, and in no others", async () => {
  const { orgId, channels } = await newCommunity(service, ada);
  const { general = "" } = channels;
  const rule = { subject: "everyone", allow: [], deny: ["messages.history"] };
  await ask(service, ada, `PUT /v1/conversations/${general}/overwrites`, rule);
  const [lively, quiet] = [
    await say(service, ada, general, "Soup?"),
    await say(service, ada, general, "Tea?"),
  ];
  const reply = (threadRoot: string) => ({ type: "text", text: "Yes", threadRoot });
  await say(service, ada, general, reply(quiet));
  const cem = await newPerson(service, "Cem");
  await ask(service, ada, `POST /v1/orgs/${orgId}/members`, { userIds: [cem.userId] });
  await say(service, ada, general, reply(lively));
  const answers = [lively, quiet].map((root) => post(service, cem, general, reply(root)));
  // Both answers are sent together, but the results keep the order of the list: lively, then
  // quiet.
  expect((await Promise.all(answers)).map(({ status }) => status)).toEqual([200, 404]);
});
