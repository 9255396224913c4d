/*
 * Plays through earning and spending Embers over the service's own routes, moving its clock
 * instead of waiting. Ada, Ben and Cat share one community and keep their wallets from test to
 * test, so the order matters: the level that Ada buys is paid from what she earned before. Most
 * checks read `GET /v2/points`, and that request also hands out one-time quests that are done by
 * then, so a read can change the balance.
 */
import { expect, test } from "vitest";
import { turnOnBot } from "../testing/bots";
import { request } from "../testing/client";
import { newPerson, type Person, passTime } from "../testing/people";
import { serviceForFile } from "../testing/running";
import { listen } from "../testing/socket";
import { ask, newCommunity, openDirect, post, say, secondDevice } from "../testing/talk";

const MINUTE = 60_000;
const DAY = 24 * 60 * MINUTE;

const service = await serviceForFile();
// Far from midnight, so that no day ends in the middle of a test.
await service.pass(DAY - (Date.now() % DAY) + 60 * MINUTE);
/**
 * Made after the jump, so that their first day begins in the same early hour as the days that the
 * tests add.
 */
const ada = await newPerson(service, "Ada");
const community = await newCommunity(service, ada, "Ben", "Cat");
const [ben, cat] = community.members as [Person, Person];

const pass = (milliseconds: number) => passTime(service, milliseconds, ada, ben, cat);

const points = (person: Person) => ask(service, person, "GET /v2/points");
/**
 * True only if this very call was the first visit of the account's day.
 */
const checkIn = async (person: Person) => (await ask(service, person, "POST /v2/points/checkin")).counted;
const quest = async (person: Person, id: string) =>
  (await points(person)).quests.find((known: { id: string }) => known.id === id);

interface Entry {
  kind: string;
  amount: number;
  detail: string | null;
}
/**
 * Newest first. Entries with a detail become pairs such as ["2", -150], the others plain amounts
 * such as 30.
 */
const amounts = async (person: Person, kind: string) =>
  (await points(person)).history
    .filter((entry: Entry) => entry.kind === kind)
    .map(({ amount, detail }: Entry) => (detail === null ? amount : [detail, amount]));

test("an account's first day earns nothing, and each later one its visit once", async () => {
  // Ada's account was made today, so neither this visit nor the message after it counts.
  expect(await checkIn(ada)).toBe(false);
  await say(service, ada, community.channels.general ?? "", "Good morning");
  expect(await points(ada)).toMatchObject({ balance: 0, earning: false, streak: 0, chatMinutesToday: 0 });
  await pass(DAY);
  const laptop = await secondDevice(service, ada);
  // The visit belongs to the account, so a second device gets no second one on the same day.
  expect([await checkIn(ada), await checkIn(laptop), await checkIn(ada)]).toEqual([true, false, false]);
  // The first of the seven days was checked in above, hence the start at 2.
  for (let day = 2; day <= 7; day++) {
    await pass(DAY);
    await checkIn(ada);
  }
  expect(await amounts(ada, "visit")).toEqual([5, 5, 5, 5, 5, 5, 5]);
  expect(await amounts(ada, "streak")).toEqual([30]);
  const { streak, earnedToday, achievements, resetsAt, history } = await points(ada);
  // The seventh day brings 5 for the visit and 30 for the streak.
  expect([streak, earnedToday]).toEqual([7, 35]);
  // `resetsAt` is the end of the current day, so a day earlier is its beginning: the newest entry
  // is of today.
  expect(history[0].at).toBeGreaterThanOrEqual(resetsAt - DAY);
  expect(achievements[0]).toMatchObject({ id: "kindling", progress: 3, earnedAt: expect.any(Number) });
  // Two days leave one out in between, which ends the streak. One day would have kept it at 7
  // without another visit.
  await pass(2 * DAY);
  expect((await points(ada)).streak).toBe(0);
});

test("quests are done by doing what they ask, not by doing it again", async () => {
  const general = community.channels.general ?? "";
  const talk = await openDirect(service, ada, ben);
  const hers = await say(service, ada, general, "Who is there?");
  const his = await say(service, ben, general, "I am");
  // A reply to her own message, which the quest doesn't count.
  await say(service, ada, general, { type: "text", text: "So am I", replyTo: hers });
  expect(await quest(ada, "daily-reply")).toMatchObject({ progress: 0, state: "open" });
  for (const text of ["Hello", "Again"]) {
    // Ben's message is from the other conversation, so this is no reply to it. It still makes
    // `talk` the second chat of the day.
    await say(service, ada, talk, { type: "text", text, replyTo: his });
    await say(service, ada, general, { type: "text", text, replyTo: his });
  }
  expect(await quest(ada, "daily-reply")).toMatchObject({ progress: 1, state: "claimed" });
  expect(await quest(ada, "daily-chats")).toMatchObject({ progress: 2, goal: 3, state: "open" });
  // Taking a reaction back and giving it again notes the same message once, so progress stays at
  // 1.
  for (const add of [true, false, true]) {
    await say(service, ada, general, { type: "reaction", target: his, emoji: "🌱", add });
  }
  await say(service, ada, general, { type: "reaction", target: hers, emoji: "🌱" });
  expect(await quest(ada, "daily-reactions")).toMatchObject({ progress: 1, goal: 5 });
  expect((await amounts(ada, "quest"))[0]).toEqual(["daily-reply", 5]);

  await ask(service, ada, "PATCH /v1/users/me", { aboutMe: "Pots" });
  // This read pays for the bio. It has to come before the text is emptied, or there would be
  // nothing to reward.
  const { balance } = await points(ada);
  await ask(service, ada, "PATCH /v1/users/me", { aboutMe: "" });
  expect(await quest(ada, "bio")).toMatchObject({ progress: 1, state: "claimed" });
  await ask(service, ada, "PATCH /v1/users/me", { aboutMe: "Pans" });
  // The quest was entered once and for good, so filling in the bio again adds nothing.
  expect((await points(ada)).balance).toBe(balance);
});

test("writing pays by the minute, and no more than a day's worth", async () => {
  const general = community.channels.general ?? "";
  // Opened before the writing starts, to hear what is sent when something is earned.
  const page = await listen(service, ben);
  for (let minute = 0; minute < 58; minute++) {
    if (minute % 10 === 0) await pass(0);
    await say(service, ben, general, `Minute ${minute}`);
    // A second message within the minute adds no minute, so the count below is 58 and not 59.
    if (minute === 0) await say(service, ben, general, "The same minute");
    await service.pass(MINUTE);
  }
  await pass(0);
  const { chatMinutesToday, chatPointsToday, chatDailyCap } = await points(ben);
  expect([chatMinutesToday, chatPointsToday, chatDailyCap]).toEqual([58, 50, 50]);
  // Ten payments of 5 reach the cap of 50. Minutes after that are counted but not paid.
  expect(await amounts(ben, "chat")).toHaveLength(10);
  expect(page.heard("user.updated")).toContainEqual({ t: "user.updated", userId: ben.userId });
  await page.close();
});

test("nobody earns anything by talking to themselves", async () => {
  // A new day, on which Cat starts from 0 minutes.
  await pass(DAY);
  const { orgId, channels } = await newCommunity(service, cat);
  await turnOnBot(service, { orgId, owner: cat }, "helper");
  await say(service, cat, channels.general ?? "", "Is anybody there?");
  // Besides Cat there is only a bot, and bots don't count as listeners.
  expect((await points(cat)).chatMinutesToday).toBe(0);
  await ask(service, cat, `POST /v1/orgs/${orgId}/members`, { userIds: [ben.userId] });
  await say(service, cat, channels.general ?? "", "Hello Ben");
  expect((await points(cat)).chatMinutesToday).toBe(1);
});

test("a level costs what it says, and takes nothing from what was ever earned", async () => {
  // Each asks the other, which connects them. That quest brings 30 and the pronouns 10, towards
  // the 150 that level 2 costs.
  await ask(service, ada, "POST /v1/connections", { userId: ben.userId });
  await ask(service, ben, "POST /v1/connections", { userId: ada.userId });
  await ask(service, ada, "PATCH /v1/users/me", { pronouns: "she/her" });
  const before = await points(ada);
  expect(before.balance).toBeGreaterThanOrEqual(before.nextLevelCost);
  const levelUp = () => request(service.origin, "POST /v2/points/level-up", null, ada.token);
  const { body } = await levelUp();
  // The price is 100 + 50 × level: 150 to leave level 1 and 200 to leave level 2.
  expect(body).toEqual({ level: 2, balance: before.balance - 150, nextLevelCost: 200 });
  const refused = await levelUp();
  expect([refused.code, refused.body.error.details]).toEqual([
    "not_enough_points",
    { cost: 200, balance: body.balance },
  ]);
  expect(await amounts(ada, "level")).toEqual([["2", -150]]);
  // Spending lowers the balance but not the total ever earned.
  expect((await points(ada)).earnedTotal).toBe(before.earnedTotal);
});

test("whoever brings somebody who stays is rewarded once", async () => {
  const stays = await newPerson(service, "Stan");
  const leaves = await newPerson(service, "Lea");
  const place = `/v1/orgs/${community.orgId}`;
  // The 720 hours are 30 days, so the invite still works when Stan uses it again after a week.
  const terms = { role: "MEMBER", maxUses: 10, expiresInHours: 720 };
  const { invite } = await ask(service, ada, `POST ${place}/invites`, terms);
  const join = (person: Person) => ask(service, person, "POST /v1/invites/accept", { code: invite.code });
  const leave = (person: Person) =>
    ask(service, person, "POST /v2/orgs/leave", { orgIds: [community.orgId] });
  const invites = async () => {
    // The clock runs while somebody is there.
    await (await listen(service, ada)).close();
    return (await points(ada)).invites;
  };
  for (const person of [stays, leaves]) await join(person);
  await leave(leaves);
  // Lea has left already but is still pending: whether somebody stayed is settled when the seven
  // days are over.
  expect(await invites()).toMatchObject({ pending: 2, credited: 0 });
  await pass(7 * DAY + MINUTE);
  expect(await invites()).toMatchObject({ pending: 0, credited: 1, creditedThisMonth: 1 });
  await passTime(service, 0, stays);
  await leave(stays);
  await join(stays);
  await pass(8 * DAY);
  // Stan came back by the same invite and stayed another eight days, which neither opens a new
  // wait nor pays again.
  expect(await invites()).toMatchObject({ pending: 0, credited: 1 });
  expect(await amounts(ada, "invite")).toEqual([100]);
});

test("nobody is paid for a message that was only sent again", async () => {
  const general = community.channels.general ?? "";
  await pass(DAY);
  const messageId = "the-same-message";
  for (const _ of [1, 2]) {
    expect((await post(service, cat, general, "Once", { messageId })).status).toBe(200);
    // With a minute in between, a repeated message that counted would make it 2 minutes.
    await service.pass(MINUTE);
  }
  expect((await points(cat)).chatMinutesToday).toBe(1);
});
