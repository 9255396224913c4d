/*
 * Runs the rules and questions of a community through the routes of a running service, as its
 * members would call them. The service and Ada are shared by all tests, while each test gets a new
 * community with a new Ben, so nothing that one test saves in its community reaches the next. Ada
 * mostly sets things up, and Ben meets the result. Helpers build request bodies with defaults that
 * a test overrides, and requests either have to succeed or are compared by the code of their
 * refusal. Many tests depend on the order of their steps, since agreeing, answering and finishing
 * each change what is allowed afterwards.
 */
import { beforeEach, expect, test } from "vitest";
import { request } from "../testing/client";
import { newPerson, type Person } from "../testing/people";
import { serviceForFile } from "../testing/running";
import { ask, newCommunity, newRole, post, say, type TestCommunity } from "../testing/talk";

const service = await serviceForFile();
const ada = await newPerson(service, "Ada");
/**
 * These are filled anew before each test; the helpers below read them when they are called, so
 * they work on the current community.
 */
let ben: Person;
let community: TestCommunity;
let place: string;
let general: string;

/**
 * Counts the tests so that people get names of their own in the shared service: Ben1, Ben2, and
 * Cat with the same number where she is needed.
 */
let round = 0;

beforeEach(async () => {
  round += 1;
  community = await newCommunity(service, ada, `Ben${round}`);
  // The cast tells the compiler that the one member asked for is there.
  [ben] = community.members as [Person];
  place = `/v1/orgs/${community.orgId}`;
  general = community.channels.general ?? "";
});

/**
 * The code of the refusal, or null when the request went through, so one helper serves both
 * expectations.
 */
const refusal = async (person: Person, route: string, body?: object) =>
  (await request(service.origin, route, body, person.token)).code;

/**
 * Reads the community from the person's own list, which carries how far that person has come with
 * the first steps.
 */
const orgOf = async (person: Person) =>
  (await ask(service, person, "GET /v1/orgs")).orgs.find(({ id }: { id: string }) => id === community.orgId);

const KIND = { title: "Be kind", description: null };
/**
 * Whatever is passed comes last and wins: rules({ rules: [] }) still requires agreement but has
 * nothing to agree to.
 */
const rules = (more: object = {}) => ({ channelId: null, required: true, rules: [KIND], ...more });

/**
 * Role and channel ids may be left out, as the service reads missing ones as empty lists.
 */
const option = (title: string, more: object = {}) => ({ title, emoji: null, ...more });
const question = (title: string, options: object[], more: object = {}) => {
  return { title, single: false, required: false, options, ...more };
};
/**
 * Sends no baseRev, so a test can save again without reading the questions first.
 */
const saveQuestions = (prompts: object[], person = ada) =>
  ask(service, person, `PUT ${place}/onboarding`, { enabled: true, prompts });
const questions = (person = ben) => ask(service, person, `GET ${place}/onboarding`);

/**
 * Leaving and being added again makes the person a new member, who has to agree and answer from
 * the start.
 */
async function comeBack(person: Person) {
  await ask(service, person, "POST /v2/orgs/leave", { orgIds: [community.orgId] });
  await ask(service, ada, `POST ${place}/members`, { userIds: [person.userId] });
}

test("nobody takes part before they agree to the rules, by no road, and whoever writes them always does", async () => {
  const poll = { question: "Tea?", options: [{ id: "a", text: "Yes" }], multiple: false };
  const target = await say(service, ada, general, { type: "text", text: "Tea?", poll });
  // Ben's message has to exist before the rules do, as he couldn't send it afterwards; it is what
  // he then tries to edit and delete.
  const own = await say(service, ben, general, "Hello");
  await ask(service, ada, `PUT ${place}/rules`, rules());

  // One body for each way of taking part in a conversation. The edit stands last because it is
  // left out further down.
  const roads = [
    "Me too",
    { type: "text", text: "Reply", threadRoot: target },
    { type: "reaction", target, emoji: "👍", add: true },
    { type: "vote", target, choices: ["a"] },
    { type: "edit", target: own, text: "Hello there" },
  ];
  for (const road of roads) {
    const { code, body } = await post(service, ben, general, road);
    // The road is compared along with the code, so that a failure shows which one got through.
    expect([road, code]).toEqual([road, "rules_not_agreed"]);
    expect(body.error.details).toEqual({ orgId: community.orgId });
  }
  const call = { conversationId: community.channels.Lounge, video: false };
  expect(await refusal(ben, "POST /v1/calls", call)).toBe("rules_not_agreed");
  // Ben can't start a call, so Ada does, and joining hers is tried as well.
  const { call: talk } = await ask(service, ada, "POST /v1/calls", call);
  expect(await refusal(ben, `POST /v1/calls/${talk.id}/join`)).toBe("rules_not_agreed");
  // Taking back one's own words stays possible without agreeing.
  await say(service, ben, general, { type: "delete", target: own });
  // Ada hasn't agreed either, but she is the one who writes the rules.
  await say(service, ada, general, "Mine to write");
  expect((await orgOf(ben)).rulesChannel).toMatchObject({ count: 1, mustAgree: true, agreedAt: null });

  const agreed = await ask(service, ben, `POST ${place}/rules/agree`);
  // The whole reply has to be equal, with agreedAt in it: agreeing again must not move the time.
  expect(await ask(service, ben, `POST ${place}/rules/agree`)).toEqual(agreed);
  // The first four roads are open now. The edit is skipped, because its message was deleted above.
  for (const road of roads.slice(0, 4)) await say(service, ben, general, road);
  await ask(service, ben, `POST /v1/calls/${talk.id}/join`);

  // The old rule goes back with the id that it came with, so it has to keep that id while the
  // added one gets its own.
  const changed = [...agreed.rules, { title: "No spoilers", description: "Hide the ending" }];
  const { rules: saved } = await ask(service, ada, `PUT ${place}/rules`, rules({ rules: changed }));
  expect(saved[0].id).toBe(agreed.rules[0].id);
  // Saving other rules doesn't touch anybody's agreement; only a new membership, as below, asks
  // for it again.
  await say(service, ben, general, "Who has agreed once goes on");
  await comeBack(ben);
  expect((await post(service, ben, general, "Back")).code).toBe("rules_not_agreed");
});

test("everybody is in the rules channel and reacts there; only who edits the community writes", async () => {
  const body = { name: "rules", kind: "PUBLIC", autoJoin: false };
  // Made without autoJoin, so that Ben can be in it only because it was chosen as the rules
  // channel.
  const { channel } = await ask(service, ada, `POST ${place}/channels`, body);
  await ask(service, ada, `PUT ${place}/rules`, rules({ channelId: channel.id, required: false }));
  expect((await orgOf(ben)).rulesChannel).toMatchObject({ channelId: channel.id, mustAgree: false });
  const target = await say(service, ada, channel.id, "These are the rules");
  // Ben is in the channel but may not edit the community. His reaction below goes through, so it
  // is writing alone that is refused.
  expect((await post(service, ben, channel.id, "But why?")).code).toBe("forbidden");
  await say(service, ben, channel.id, { type: "reaction", target, emoji: "👍", add: true });

  await ask(service, ada, `DELETE /v1/conversations/${channel.id}`, { confirmName: "rules" });
  // The reply has to stop naming a channel that is gone, though nobody has saved the rules again.
  expect((await orgOf(ben)).rulesChannel.channelId).toBeNull();
  expect((await ask(service, ada, `GET ${place}/rules`)).channelId).toBeNull();
});

test.each([
  ["no rule to agree to", { rules: [] }, "invalid_request"],
  ["a voice channel", { channelId: "Lounge" }, "invalid_request"],
  ["another community's channel", { channelId: "elsewhere" }, "invalid_request"],
])("refuses %s", async (_, more: { channelId?: string; rules?: object[] }, code) => {
  // Lounge is looked up and becomes the id of a real voice channel. "elsewhere" is no key there
  // and is sent as it stands, and the first row names no channel, which gives null, so only its
  // empty list can be refused.
  const channelId = community.channels[more.channelId ?? ""] ?? more.channelId ?? null;
  expect(await refusal(ada, `PUT ${place}/rules`, { ...rules(more), channelId })).toBe(code);
});

test("only those who may edit the community write its rules, questions and guide", async () => {
  for (const [road, body] of [
    ["rules", rules()],
    ["onboarding", { enabled: true, prompts: [] }],
    ["guide", { welcome: "Hi", tasks: [], resources: [] }],
  ] as const) {
    // Each body is well formed, because a bad one would be refused before the rights are looked
    // at.
    expect([road, await refusal(ben, `PUT ${place}/${road}`, body)]).toEqual([road, "forbidden"]);
  }
});

test("who joins under questions answers the required ones first, after the rules, and lands where it begins", async () => {
  // Without autoJoin nobody is put into this channel by joining the community, so being able to
  // write there at the end shows that finishing let Ben in.
  const start = { name: "hello", kind: "PUBLIC", autoJoin: false };
  const { channel } = await ask(service, ada, `POST ${place}/channels`, start);
  await saveQuestions([question("Who are you?", [option("A cook")], { required: true })]);
  const settings = { onboardingRequired: true, startChannelId: channel.id };
  await ask(service, ada, `PUT ${place}/settings`, settings);
  expect(await ask(service, ada, `GET ${place}/settings`)).toMatchObject(settings);
  // Requiring the questions holds up nobody who was a member before.
  await say(service, ben, general, "I was here before");

  // Moves time on, so that Ben comes back later than the moment from which the questions are
  // required.
  await service.pass(5);
  await comeBack(ben);
  // Both hurdles stand now. The refusals that follow have to come in their order: first the rules,
  // for writing and finishing alike, then the questions.
  await ask(service, ada, `PUT ${place}/rules`, rules());
  expect((await post(service, ben, general, "Hi")).code).toBe("rules_not_agreed");
  expect(await refusal(ben, `POST ${place}/onboarding/finish`)).toBe("rules_not_agreed");
  await ask(service, ben, `POST ${place}/rules/agree`);
  expect((await post(service, ben, general, "Hi")).code).toBe("onboarding_not_finished");
  expect(await orgOf(ben)).toMatchObject({
    onboarding: true,
    onboardingDone: false,
    mustFinishOnboarding: true,
  });

  // Having agreed isn't enough while a required question has no answer.
  expect(await refusal(ben, `POST ${place}/onboarding/finish`)).toBe("question_not_answered");
  const { prompts } = await questions();
  const optionIds = [prompts[0].options[0].id];
  // Answering and finishing are two requests; the answers alone don't open the community.
  await ask(service, ben, `POST ${place}/onboarding/answers`, { optionIds });
  const finished = await ask(service, ben, `POST ${place}/onboarding/finish`);
  expect(finished).toMatchObject({ startChannelId: channel.id, mustFinishOnboarding: false });
  await say(service, ben, channel.id, "Hello, everybody");
});

test("answers give roles and open channels, and other answers take back what the first ones gave", async () => {
  const cooks = await newRole(service, community, "Cooks", []);
  // Ben holds Bakers before he answers anything, which makes it a role that answers may not take
  // from him.
  const bakers = await newRole(service, community, "Bakers", [], ben);
  const body = { name: "kitchen", kind: "PUBLIC", autoJoin: false };
  const { channel } = await ask(service, ada, `POST ${place}/channels`, body);
  const options = [
    option("Cook", { roleIds: [cooks.id], channelIds: [channel.id] }),
    option("Bake", { roleIds: [bakers.id] }),
  ];
  await saveQuestions([question("What do you make?", options)]);
  // Null means that nothing has been answered yet, unlike the empty list at the end, which is an
  // answer without any choice.
  expect((await questions()).answered).toBeNull();
  const [cook, bake] = (await questions()).prompts[0].options;
  const answer = (...chosen: { id: string }[]) =>
    ask(service, ben, `POST ${place}/onboarding/answers`, { optionIds: chosen.map(({ id }) => id) });
  // Sorted role names and then whether Ben is in the kitchen, so one comparison covers both.
  const held = async () => {
    const { myRoles } = await ask(service, ben, `GET ${place}`);
    const { conversations } = await ask(service, ben, "GET /v1/conversations");
    const isIn = conversations.some(({ id }: { id: string }) => id === channel.id);
    return [...myRoles.map(({ name }: { name: string }) => name).sort(), isIn];
  };

  // The answer to the first attempt may have been lost.
  for (let attempt = 0; attempt < 2; attempt++) await answer(cook, bake);
  expect(await held()).toEqual(["Bakers", "Cooks", true]);
  // Choosing nothing replaces the whole earlier set. Cooks and the kitchen came by answers and go;
  // Bakers was there before and stays.
  await answer();
  expect(await held()).toEqual(["Bakers", false]);
  expect((await questions()).answered).toEqual([]);
});

test("what somebody has taken by hand comes back with a new answer, but not with one that was given before", async () => {
  const cooks = await newRole(service, community, "Cooks", []);
  // Cook and Bake name the same role, so it can come back by an option that is new while the other
  // one was chosen before.
  const options = [
    option("Cook", { roleIds: [cooks.id] }),
    option("Eat"),
    option("Bake", { roleIds: [cooks.id] }),
  ];
  await saveQuestions([question("What do you do?", options)]);
  const [cook, eat, bake] = (await questions()).prompts[0].options.map(({ id }: { id: string }) => id);
  const answer = async (...optionIds: string[]) => {
    await ask(service, ben, `POST ${place}/onboarding/answers`, { optionIds });
    return (await ask(service, ben, `GET ${place}`)).myRoles.length > 0;
  };
  // Ada takes the role by hand, past the answers.
  const take = () => ask(service, ada, `DELETE /v1/roles/${cooks.id}/members/${ben.userId}`);

  expect(await answer(cook)).toBe(true);
  await take();
  // Cook was chosen before and Eat gives nothing, so the role stays away. Sending the same again
  // must not bring it back either.
  expect(await answer(cook, eat)).toBe(false);
  expect(await answer(cook, eat)).toBe(false);
  // Bake is new here and gives Cooks, which outweighs that Ada took it.
  expect(await answer(cook, bake)).toBe(true);
  await take();
  expect(await answer(eat)).toBe(false);
  // Cook was given up in between by choosing Eat alone, so it counts as new again.
  expect(await answer(cook)).toBe(true);

  // Nobody has taken what only couldn't be given for a while.
  const archive = async (archived: boolean) => {
    const { roles } = await ask(service, ada, `GET ${place}/roles?includeArchived=true`);
    // The revision is read afresh for each change, as the change before has moved it on.
    const { rev: baseRev } = roles.find(({ id }: { id: string }) => id === cooks.id);
    await ask(service, ada, `PATCH /v1/roles/${cooks.id}`, { baseRev, archived });
  };
  await archive(true);
  expect(await answer(cook, eat)).toBe(false);
  await archive(false);
  // The answers are the same as while the role was archived, and it comes back because nobody took
  // it.
  expect(await answer(cook, eat)).toBe(true);
});

test("an answer gives no role that whoever chose it may not hand out, now or later", async () => {
  const editors = await newRole(service, community, "Editors", ["roles.assign", "messages.manage"]);
  const leaders = await newRole(service, community, "Leaders", ["members.ban"]);
  const keepers = await newRole(service, community, "Keepers", ["members.timeout"]);
  const helpers = await newRole(service, community, "Helpers", []);
  // Ben may now edit the community and assign roles, but he doesn't hold members.timeout or
  // messages.manage, so he can't pass those on.
  await newRole(service, community, "Hosts", ["workspace.edit", "roles.assign"], ben);
  const offering = (roleId: string) => [question("Help?", [option("Yes", { roleIds: [roleId] })])];
  const put = (person: Person, roleId: string) =>
    refusal(person, `PUT ${place}/onboarding`, { enabled: true, prompts: offering(roleId) });
  // Even Ada can't offer this one: roles with administrative permissions are refused whoever
  // saves.
  expect(await put(ada, leaders.id)).toBe("forbidden");
  expect(await put(ben, keepers.id)).toBe("forbidden");
  expect(await put(ben, editors.id)).toBe("forbidden");
  expect(await put(ben, "role_gone")).toBe("not_found");
  // Helpers has no permissions yet, so Ben may offer it, and the answer keeps what his rights were
  // when he saved.
  expect(await put(ben, helpers.id)).toBeNull();

  const cat = await newPerson(service, `Cat${round}`);
  await ask(service, ada, `POST ${place}/members`, { userIds: [cat.userId] });
  const { roles } = await ask(service, ada, `GET ${place}/roles`);
  const { rev } = roles.find(({ id }: { id: string }) => id === helpers.id);
  // The role grows after Ben offered it. His stored rights don't cover members.timeout, so from
  // now on his offer gives nothing.
  await ask(service, ada, `PATCH /v1/roles/${helpers.id}`, {
    baseRev: rev,
    permissions: ["members.timeout"],
  });
  const [prompt] = (await questions(cat)).prompts;
  const optionIds = [prompt.options[0].id];
  await ask(service, cat, `POST ${place}/onboarding/answers`, { optionIds });
  // The answer itself is accepted; just the role is left out.
  expect((await ask(service, cat, `GET ${place}`)).myRoles).toEqual([]);

  // Whoever may hand it out says so by saving the questions again.
  await saveQuestions([prompt]);
  // Saving put Ada's rights in place of Ben's, and they cover the role. The option kept its id, so
  // Cat's old optionIds still fit.
  await ask(service, cat, `POST ${place}/onboarding/answers`, { optionIds });
  expect((await ask(service, cat, `GET ${place}`)).myRoles).toMatchObject([{ id: helpers.id }]);
});

test("questions outlive the roles and channels that they name", async () => {
  const role = await newRole(service, community, "Cooks", []);
  const { channel } = await ask(service, ada, `POST ${place}/channels`, { name: "kitchen", kind: "PUBLIC" });
  const options = [option("Cook", { roleIds: [role.id], channelIds: [channel.id] }), option("Eat")];
  await saveQuestions([question("What do you do?", options, { single: true })]);
  // Kept as a page would hold it, with the ids of the role and the channel that are deleted next.
  const [before] = (await questions()).prompts;
  await ask(service, ada, `PATCH /v1/roles/${role.id}`, { baseRev: role.rev, archived: true });
  await ask(service, ada, `DELETE /v1/roles/${role.id}`);
  await ask(service, ada, `DELETE /v1/conversations/${channel.id}`, { confirmName: "kitchen" });

  const optionIds = before.options.map(({ id }: { id: string }) => id);
  const route = `POST ${place}/onboarding/answers`;
  // Both options of a single question are too many, so nothing is stored by this request.
  expect(await refusal(ben, route, { optionIds })).toBe("invalid_request");
  // The option can still be chosen, though nothing that it names is left to give.
  await ask(service, ben, route, { optionIds: optionIds.slice(0, 1) });
  // From a page that was opened before they were deleted.
  await saveQuestions([before]);
  const { prompts, answered } = await questions();
  // The dead ids were sent again and are dropped without a refusal, since the saved option already
  // had them. It keeps its own id, which is why Ben's answer still counts.
  expect(prompts[0].options[0]).toMatchObject({ id: optionIds[0], roleIds: [], channelIds: [] });
  expect(answered).toEqual(optionIds.slice(0, 1));
});

test("guests read the questions, but get no roles and no channels by them", async () => {
  await saveQuestions([question("Who are you?", [option("A cook")], { required: true })]);
  const { channel } = await ask(service, ada, `POST ${place}/channels`, { name: "hello", kind: "PUBLIC" });
  await ask(service, ada, `PUT ${place}/settings`, { startChannelId: channel.id });
  await ask(service, ada, `PATCH ${place}/members/${ben.userId}`, { role: "GUEST" });
  const { prompts } = await questions();
  const answers = { optionIds: [prompts[0].options[0].id] };
  // The option gives nothing at all; a guest is refused for being one.
  expect(await refusal(ben, `POST ${place}/onboarding/answers`, answers)).toBe("forbidden");
  // Finishing works for a guest although the required question is open, but the public start
  // channel stays closed to them.
  expect((await ask(service, ben, `POST ${place}/onboarding/finish`)).startChannelId).toBeNull();
});
