/*
 * Sends reports to a running service over its public routes and checks who gets them, what they
 * show and how they are handled. The tests share one service, one community and its stored
 * reports, so they run in order and later ones must allow for what earlier ones left behind. Ada
 * starts the community, Mod holds a role with the right to see reports, and in most cases Cleo
 * reports Ben. The helpers below build the bodies and read the moderators' list back.
 */
import * as v from "valibot";
import { expect, test } from "vitest";
import { ReportRecord } from "../../contract/communities/report-records";
import { request } from "../testing/client";
import { newPerson, type Person, passTime } from "../testing/people";
import { serviceForFile } from "../testing/running";
import { listen } from "../testing/socket";
import { ask, newCommunity, newRole, openDirect, say } from "../testing/talk";

const service = await serviceForFile();
const ada = await newPerson(service, "Ada");
const community = await newCommunity(service, ada, "Mod", "Ben", "Cleo");
const [mod, ben, cleo] = community.members as [Person, Person, Person];
// Mod gets this one right only, so what the tests let Mod see rests on it and not on a wider role.
await newRole(service, community, "Moderators", ["reports.view"], mod);
const place = `/v1/orgs/${community.orgId}`;
const general = community.channels.general ?? "";

/**
 * Differs on purpose from what Ben really writes: if this text turns up for a message that still
 * exists, the service has believed the reporter.
 */
const content = { text: "Something much worse", sentAt: 1, context: null };
const report = async (person: Person, body: object) =>
  (await ask(service, person, "POST /v1/reports", body)).report;
/**
 * A valid report of Ben's message in the general channel; a test overrides just the field it is
 * about.
 */
const ofMessage = (messageId: string, more: object = {}) => ({
  targetUserId: ben.userId,
  reason: "spam",
  conversationId: general,
  messageId,
  content,
  ...more,
});
/**
 * Parsing with the contract's schema makes a test fail if the answer no longer has the agreed
 * shape, even where no field is compared.
 */
const reports = async (status = "open", by = mod) => {
  const answer = await ask(service, by, `GET ${place}/reports?status=${status}`);
  return v.parse(v.array(ReportRecord), answer.reports);
};

test("a report comes to the moderators with what was said, and without who reported", async () => {
  // The socket is opened before the report is made, so that its message can't be missed.
  const page = await listen(service, mod);
  await say(service, cleo, general, "Does anybody have a spare basil?");
  const messageId = await say(service, ben, general, "Buy my lamps");
  expect(await report(cleo, ofMessage(messageId))).toMatchObject({ to: "community", status: "open" });
  await page.next("org.reports");
  await page.close();
  // The same person, message and community again: the answer is marked as repeated, and the list
  // below still holds a single report.
  expect(await report(cleo, ofMessage(messageId))).toMatchObject({ repeated: true });
  const listed = await reports();
  expect(listed).toMatchObject([
    {
      target: { displayName: "Ben" },
      conversationName: "general",
      content: { text: "Buy my lamps", context: [{ text: "Does anybody have a spare basil?" }] },
    },
  ]);
  // Cleo wrote the message that serves as context, so her id rightly stands there. It is taken out
  // first; anywhere else her id would give away who reported.
  const withoutContext = { ...listed[0], content: { ...listed[0]?.content, context: null } };
  expect(JSON.stringify(withoutContext)).not.toContain(cleo.userId);
  // Reporting leaves no entry in the log either, where it could be seen who did it.
  const { entries } = await ask(service, ada, `GET ${place}/audit?action=report`);
  expect(entries).toEqual([]);
});

test("what is illegal, or was said elsewhere, goes to the service's own team", async () => {
  const direct = await openDirect(service, ben, cleo);
  const inDirect = await say(service, ben, direct, "Psst");
  const illegal = await say(service, ben, general, "Contraband");
  const person = { targetUserId: ben.userId, orgId: community.orgId };
  // Counted beforehand because the first test's report is still open. The four reports below must
  // leave this number as it is.
  const known = (await reports()).length;
  // Four ways to the team: a direct conversation, an illegal message, an illegal matter about a
  // person, and a person reported without naming a community.
  for (const body of [
    ofMessage(inDirect, { conversationId: direct }),
    ofMessage(illegal, { reason: "illegal" }),
    { ...person, reason: "illegal" },
    { ...person, reason: "spam", orgId: null },
  ]) {
    expect(await report(cleo, body)).toMatchObject({ to: "vantro" });
    expect(service.mails.at(-1)?.subject).toContain("waits for you");
  }
  expect(await reports()).toHaveLength(known);
  // The counterpart: with the community named and an ordinary reason, a report of the person goes
  // to its moderators.
  expect(await report(cleo, { ...person, reason: "spam" })).toMatchObject({ to: "community" });
});

test("nobody is reported for what somebody else has said, or where the reporter isn't", async () => {
  const refused = async (person: Person, body: object) =>
    (await request(service.origin, "POST /v1/reports", body, person.token)).code;
  const messageId = await say(service, ada, general, "Hello");
  // Ada wrote this message, but the report names Ben.
  expect(await refused(cleo, ofMessage(messageId))).toBe("message_not_found");
  // It doesn't become a report of the person either, without a word of the message.
  expect(await refused(cleo, ofMessage(messageId, { content: null }))).toBe("invalid_request");
  const elsewhere = await newCommunity(service, ben, "Dan");
  const secret = await say(service, ben, elsewhere.channels.general ?? "", "Among friends");
  // A message that exists where Cleo isn't and one that doesn't exist at all must give the same
  // code, so she can't find out which it is.
  for (const unseen of [secret, "no-such-message"]) {
    expect(await refused(cleo, ofMessage(unseen))).toBe("message_not_found");
  }
  const stranger = await newPerson(service, "Stranger");
  const own = await say(service, ben, general, "Hi");
  expect(await refused(stranger, ofMessage(own))).toBe("not_found");
  const person = { targetUserId: ben.userId, reason: "spam", orgId: community.orgId };
  expect(await refused(stranger, person)).toBe("not_found");
});

test("what only the reporter says somebody wrote is marked as such", async () => {
  // Cleo imports a message in Ben's name, so the service has only her word that he wrote it.
  const bring = async (id: string, text: string, serverTs: number) => {
    const payload = { type: "text", text };
    const said = { id, conversationId: general, senderUserId: ben.userId, cls: "message", payload };
    const items = [{ ...said, sentAt: serverTs, serverTs }];
    expect(await ask(service, cleo, "POST /v2/messages/import", { items })).toMatchObject({ added: 1 });
    return id;
  };
  const own = await say(service, ben, general, "Buy my pots");
  await service.pass(10);
  // The order in time counts: the last checks expect this message after "Buy my pots" and before
  // the deleted one.
  const brought = await bring("brought-1", "I hate you all", Date.now() + 5);
  const deleted = await say(service, ben, general, "Sorry, wrong channel");
  await say(service, ben, general, { type: "delete", target: deleted });
  const file = { name: "threat.txt", size: 1, sha256: null };
  // What moderators should see for each message. The attached file is sent with all three reports
  // but may appear only for the deleted one, where the service no longer has the content itself.
  const roads = [
    { messageId: own, text: "Buy my pots", claimed: undefined },
    { messageId: brought, text: "I hate you all", claimed: true },
    { messageId: deleted, text: content.text, attachments: [file], claimed: true },
  ];
  // Each report also says claimed: false. The service has to drop that and decide by itself, or a
  // reporter could hide that the words are only theirs.
  for (const { messageId } of roads)
    await report(
      cleo,
      ofMessage(messageId, { content: { ...content, attachments: [file], claimed: false } }),
    );
  const listed = await reports();
  for (const { messageId, text, attachments = null, claimed } of roads) {
    const shown = listed.find((known) => known.messageId === messageId)?.content;
    expect(shown).toMatchObject({ text, attachments });
    // The text stands on both sides so that a failure shows which of the three messages it was.
    expect([text, shown?.claimed]).toEqual([text, claimed]);
  }
  // The same holds of what was said before it.
  const before = listed.find((known) => known.messageId === deleted)?.content?.context;
  // Only the last two are compared, because messages from earlier tests may come before them in
  // the same channel.
  expect(before?.slice(-2)).toEqual([
    expect.objectContaining({ text: "Buy my pots" }),
    expect.objectContaining({ text: "I hate you all", claimed: true }),
  ]);
  expect(before?.at(-2)).not.toHaveProperty("claimed");
});

test("a moderator handles no report about themselves, and none that another has handled", async () => {
  const person = { reason: "harassment", orgId: community.orgId };
  const { id } = await report(cleo, { ...person, targetUserId: mod.userId });
  const answer = (who: Person, status: string) =>
    request(service.origin, `PATCH /v1/reports/${id}`, { status }, who.token);
  const decide = async (who: Person, status: string) => (await answer(who, status)).code;
  // Mod has the right to see reports, so the refusal comes from being the person reported.
  expect(await decide(mod, "dismissed")).toBe("forbidden");
  // A code of null means that the request succeeded.
  expect(await decide(ada, "actioned")).toBeNull();
  expect(await answer(ada, "dismissed")).toMatchObject({
    code: "already_handled",
    body: { error: { message: "Ada has marked it as handled already, and that counts." } },
  });
  expect(await reports("closed")).toMatchObject([{ status: "actioned", handledBy: { displayName: "Ada" } }]);
  // A closed report can be opened again, and after that a different answer is accepted.
  expect(await decide(ada, "open")).toBeNull();
  expect(await decide(ada, "dismissed")).toBeNull();
  // Closed reports are kept for 90 days after their last change, so 91 days later the list is
  // empty.
  await passTime(service, 91 * 24 * 60 * 60_000, mod);
  expect(await reports("closed")).toEqual([]);
});
