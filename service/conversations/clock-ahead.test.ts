/** What is said after the clock was ahead comes behind that in the order, and nobody reads or is refused more for it. */
import { expect, test } from "vitest";
import { request } from "../testing/client";
import { newPerson, type Person, passTime } from "../testing/people";
import { serviceForFile } from "../testing/running";
import { listen } from "../testing/socket";
import { ask, newCommunity, post, say } from "../testing/talk";

const DAY = 24 * 60 * 60_000;

const service = await serviceForFile();
const ada = await newPerson(service, "Ada");
const { orgId, channels } = await newCommunity(service, ada);
const org = `/v1/orgs/${orgId}`;
const { general = "" } = channels;

/** Has the clock ahead for as long as that takes. */
async function ahead(work: () => Promise<unknown>): Promise<void> {
  // Moves the clock of the shared service, so whatever the work creates bears a time one day
  // ahead.
  await passTime(service, DAY, ada);
  await work();
  // Goes back by the same day. What follows then happens at an earlier time than what the work has
  // left behind.
  await passTime(service, -DAY, ada);
}

test("somebody who signed up then comes in and writes like everybody", async () => {
  let newcomer: Person | undefined;
  await ahead(async () => {
    newcomer = await newPerson(service, "Kim");
  });
  // The value is set inside a callback, so this check is what makes it a Person for the lines
  // below.
  if (!newcomer) throw new Error("Nobody has signed up");
  await passTime(service, 0, newcomer);
  const add = { userIds: [newcomer.userId] };
  expect((await ask(service, ada, `POST ${org}/members`, add)).results).toMatchObject([{ outcome: "added" }]);
  await ask(service, ada, `PUT ${org}/safety`, { verificationLevel: "low" });
  // Kim's sign-up lies a day in the future by the present clock. The level "low" must not refuse
  // her a message for that.
  expect((await post(service, newcomer, general, "Hello")).code).toBeNull();
  // The community is shared with the tests below, whose newcomers would otherwise meet the
  // stricter level.
  await ask(service, ada, `PUT ${org}/safety`, { verificationLevel: "none" });
});

/**
 * Each row holds a name, words for the title and the way into the channel. The first way does
 * nothing, because the channel takes in new members of the community by itself.
 */
const WAYS_IN: [string, string, (person: Person, channelId: string) => Promise<unknown>][] = [
  ["Hal", "with the community", () => Promise.resolve()],
  ["Ida", "by themselves", (person, id) => ask(service, person, `POST /v1/conversations/${id}/join`)],
  [
    "Jo",
    "by name",
    (person, id) => ask(service, ada, `PUT /v1/conversations/${id}/members/${person.userId}`, {}),
  ],
];

test.each(WAYS_IN)(
  "%s, who comes in %s, reads nothing from before on any road",
  async (name, way, comeIn) => {
    // The words from the title decide here whether the channel is joined automatically, so
    // rewording that row means changing this comparison too.
    const body = { name: "studio", kind: "PUBLIC", autoJoin: way === "with the community" };
    const { channel } = await ask(service, ada, `POST ${org}/channels`, body);
    // Without this rule a newcomer could read the past, and there would be nothing to keep from
    // them.
    const rule = { subject: "everyone", allow: [], deny: ["messages.history"] };
    await ask(service, ada, `PUT /v1/conversations/${channel.id}/overwrites`, rule);
    // Puts one message a day ahead, and all that is said next comes behind it in the order. A
    // limit drawn at the present time would lie before those messages and open them to the
    // newcomer.
    await ahead(() => say(service, ada, channel.id, "From tomorrow"));
    const file = { name: "Quincunx", size: 6, key: "k", nonce: "n", sha256: "s" };
    // One picture and one text file, so that the shelves for media and for files both have
    // something to give away.
    const attachments = ["image/png", "text/plain"].map((mime) => ({ ...file, id: `att_${mime}`, mime }));
    const old = await say(service, ada, channel.id, { type: "text", text: "Quincunx", attachments });
    // The old texts and the file name share one rare word, so a single search for it in an answer
    // shows whether anything old got out.
    await say(service, ada, channel.id, { type: "text", text: "Quincunx again", threadRoot: old });
    await say(service, ada, channel.id, { type: "pin", target: old, pinned: true });

    const newcomer = await newPerson(service, name);
    await ask(service, ada, `POST ${org}/members`, { userIds: [newcomer.userId] });
    await comeIn(newcomer, channel.id);
    const page = await listen(service, newcomer);
    await page.drain();
    const place = `/v2/conversations/${channel.id}`;
    // The last entry carries the root of its thread along, since the whole string is put behind
    // "kind=" below.
    const shelves = ["main", "pins", "media", "files", "threads", `thread&root=${old}`];
    const roads = [
      `${place}/messages`,
      `${place}/messages?around=${old}`,
      ...shelves.map((kind) => `${place}/message-collections?kind=${kind}`),
      "/v2/messages/summary",
      "/v2/messages/search?q=quincunx",
      `/v2/messages/search?q=quincunx&conversationId=${channel.id}`,
    ];
    // Gives back the roads whose whole answer, taken as text, has the word anywhere in it, be it
    // in a message, a file name or a preview.
    const told = async ({ token }: Person) => {
      const answers = roads.map((road) => request(service.origin, `GET ${road}`, null, token));
      const texts = (await Promise.all(answers)).map(({ body: answer }) => JSON.stringify(answer));
      return roads.filter((_, number) => texts[number]?.includes("Quincunx"));
    };
    // Ada must find the word on every road. That proves each of them can show it, so the
    // newcomer's empty list means something.
    expect([await told(newcomer), await told(ada)]).toEqual([[], roads]);
    const report = async (messageId: string) => {
      const about = { targetUserId: ada.userId, conversationId: channel.id, messageId };
      const content = { text: null, attachments: null, sentAt: 1 };
      const said = { ...about, reason: "spam", note: null, content };
      return (await request(service.origin, "POST /v1/reports", said, newcomer.token)).status;
    };
    // Changing an old message sends its new text around, which would be another way for the past
    // to reach the newcomer's page.
    await say(service, ada, channel.id, { type: "edit", target: old, text: "Quincunx!", mentions: [] });
    const news = await say(service, ada, channel.id, "Welcome");
    // The welcome is sent after the edit. Once it has arrived, the edit would be there too if it
    // had been meant for this page.
    await expect.poll(() => JSON.stringify(page.heard("queue"))).toContain(news);
    expect(JSON.stringify(page.heard("queue"))).not.toContain("Quincunx");
    await page.close();
    // An old message can't be reported either. The 404 treats it as one that doesn't exist for
    // them, and the new one is accepted.
    expect([await report(old), await report(news)]).toEqual([404, 200]);
    expect((await ask(service, newcomer, `GET ${place}/messages`)).messages).toMatchObject([{ id: news }]);
    const { conversations } = await ask(service, newcomer, "GET /v2/messages/summary");
    const isMeant = ({ conversationId }: { conversationId: string }) => conversationId === channel.id;
    // Only the welcome counts as unread, not the older messages that they can't open.
    expect(conversations.find(isMeant)).toMatchObject({ last: { id: news }, unread: 1 });
  },
);
