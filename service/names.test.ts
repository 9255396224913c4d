/*
 * Checks which names the service takes, from usernames and role names to labels and poll answers.
 * One service and one person, registered as "Admin", serve all the tests that send requests. Most
 * of these run through a table of requests that each carry one bad text, and compare the refusal's
 * message as well as its status, so that a request refused for some other reason doesn't pass
 * unnoticed.
 */
import { randomUUID } from "node:crypto";
import { expect, test } from "vitest";
import { nameProblem, roleNameProblem } from "../contract/accounts/name-rules";
import { soundRoleName } from "./names";
import { request } from "./testing/client";
import { newPerson } from "./testing/people";
import { serviceForFile } from "./testing/running";
import { newCommunity, newRole } from "./testing/talk";

const service = await serviceForFile();
/**
 * The name is part of a test: it would lead to the username "admin", and the service has to give
 * "admin2" instead.
 */
const admin = await newPerson(service, "Admin");

/**
 * Ends with the right-to-left override, an invisible character that makes the text after it run
 * backwards, so a name like this could garble the sentence it is put into.
 */
const TURNED = "Anna\u202E";

// One plain word, one with an at sign and a capital, and one with accents: all three have to be
// recognised as calling everybody.
test.each(["everyone", "@Here", "Évéryone"])(
  "a role from elsewhere that is called %j comes under another name",
  (name) => {
    // The replacement has to pass the same rule that judges a typed role name.
    expect(roleNameProblem(soundRoleName(name))).toBeNull();
  },
);

test("whoever is called like the service gets another username, and nobody takes one of those later", async () => {
  expect(admin.username).toBe("admin2");
  const change = (body: object) => request(service.origin, "PATCH /v1/users/me", body, admin.token);
  // The first would call everybody, and the second means the parent folder when it stands in a
  // path.
  for (const username of ["everyone", ".."]) {
    expect(await change({ username })).toMatchObject({ status: 400, code: "invalid_username" });
  }
  expect((await change({ birthday: "9999-01-01" })).code).toBe("invalid_birthday");
});

test("no place takes a name that turns a notice around, and each says why", async () => {
  const { orgId, channels } = await newCommunity(service, admin);
  const org = `/v1/orgs/${orgId}`;
  // Each row puts the bad name into one field. A new route or field that takes a name belongs here
  // too.
  const requests: [route: string, body: object][] = [
    ["POST /v2/auth/register", { name: TURNED, email: "a@example.test", password: "long enough for it" }],
    ["PATCH /v1/users/me", { displayName: TURNED }],
    ["PATCH /v1/users/me", { lastName: TURNED }],
    ["POST /v1/orgs", { name: TURNED, requestId: "one" }],
    [`PATCH ${org}`, { name: TURNED }],
    [`PUT ${org}/settings`, { name: TURNED }],
    [`POST ${org}/channels`, { name: TURNED, kind: "PUBLIC" }],
    [`PATCH /v1/conversations/${channels.general}`, { name: TURNED }],
    [`POST ${org}/categories`, { name: TURNED }],
    [`POST ${org}/roles`, { name: TURNED }],
    [`PUT ${org}/members/${admin.userId}/nickname`, { nickname: TURNED }],
    [`PATCH ${org}/members/${admin.userId}`, { title: TURNED }],
    [`PUT ${org}/settings`, { links: [{ label: TURNED, url: "https://anna.example" }] }],
    [`PUT ${org}/lobby/settings`, { rev: 0, buttons: [{ label: TURNED, url: "https://anna.example" }] }],
    ["POST /v1/conversations/group", { name: TURNED, memberIds: ["usr_x"] }],
  ];
  for (const [route, body] of requests) {
    const { status, body: answer } = await request(service.origin, route, body, admin.token);
    // Comparing the message with that of nameProblem shows that it was the name that was refused,
    // not something else in the body. The route is given along so that a failure tells which row
    // it was.
    expect([status, answer.error?.message], route).toEqual([400, nameProblem(TURNED)]);
  }
});

test("a role that calls everybody is refused, made or renamed", async () => {
  const community = await newCommunity(service, admin);
  const role = await newRole(service, community, "Helpers", []);
  const roles = `/v1/orgs/${community.orgId}/roles`;
  const made = await request(service.origin, `POST ${roles}`, { name: "Everyone" }, admin.token);
  expect([made.status, made.code]).toEqual([400, "invalid_name"]);
  // Sends the role's current revision, so that the refusal can't come from an outdated one.
  const rename = { name: "HERE", baseRev: role.rev };
  const renamed = await request(service.origin, `PATCH /v1/roles/${role.id}`, rename, admin.token);
  expect([renamed.status, renamed.code]).toEqual([400, "invalid_name"]);
});

test("nothing that has to be said is said with invisible letters", async () => {
  const { orgId, channels } = await newCommunity(service, admin);
  const org = `/v1/orgs/${orgId}`;
  // A zero-width space and an empty braille pattern. JavaScript's trim removes neither, so
  // trimming alone would take this for text.
  const blank = "\u200B\u2800";
  // Builds a complete message around the payload, with an id of its own each time, so that only
  // the text inside differs.
  const say = (payload: object) => {
    const payloadOfText = { type: "text", ...payload };
    const post = { conversationId: channels.general, messageId: randomUUID(), cls: "message", sentAt: 1 };
    return ["POST /v2/messages", { ...post, payload: payloadOfText }] as const;
  };
  const poll = (question: string, ...answers: string[]) => ({
    poll: { question, options: answers.map((text, index) => ({ id: `o${index}`, text })) },
  });
  // Every row has a blank in just one place where something must be said, so each refusal has a
  // single cause.
  const requests = [
    say(poll(blank, "Yes", "No")),
    say(poll("Really?", "Yes", blank)),
    say({ title: blank }),
    [`PUT ${org}/application`, { questions: [blank] }] as const,
    [`PUT ${org}/lobby/settings`, { rev: 0, faq: [{ question: blank, answer: "Yes" }] }] as const,
    ["PATCH /v1/users/me", { links: [{ label: blank, url: "https://anna.example" }] }] as const,
  ];
  for (const [route, body] of requests) {
    const { status, body: answer } = await request(service.origin, route, body, admin.token);
    // The exact words are left open, but the answer mustn't fall back on the general "wrong
    // value"; it has to say something more useful.
    expect([status, answer.error?.message], route).toEqual([400, expect.not.stringContaining("wrong value")]);
  }
  // The counterpart: a poll from the same helpers, with visible text throughout, goes through. So
  // the refusals above come from the blanks and not from the shape of the message.
  const good = await request(service.origin, ...say(poll("Really?", "Yes", "No")), admin.token);
  expect(good.status).toBe(200);
});
