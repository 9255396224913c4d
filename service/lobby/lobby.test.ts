/*
 * Checks the front page over HTTP as an owner, members, a guest and a stranger get it. One service
 * and three people serve the whole file, while each test gets a new community of Ada's with Ben
 * and Cat in it. Settings are changed through a helper that first loads the current revision,
 * because the service refuses a save that names an older one. The tests then read the page as
 * different people and compare what each is shown.
 */
import * as v from "valibot";
import { beforeEach, expect, test } from "vitest";
import { LobbySettingsDocument, LobbyView } from "../../contract/communities/lobby-records";
import { startCall } from "../testing/calls";
import { request } from "../testing/client";
import { newPerson, type Person, passTime } from "../testing/people";
import { serviceForFile } from "../testing/running";
import { ask, newCommunity, newRole, say, type TestCommunity } from "../testing/talk";

const service = await serviceForFile();
const ada = await newPerson(service, "Ada");
const ben = await newPerson(service, "Ben");
const cat = await newPerson(service, "Cat");
let community: TestCommunity;
let place: string;
beforeEach(async () => {
  community = await newCommunity(service, ada);
  const { orgId } = community;
  await ask(service, ada, `POST /v1/orgs/${orgId}/members`, { userIds: [ben.userId, cat.userId] });
  place = `/v1/orgs/${orgId}/lobby`;
});

/**
 * Parsing with the contract's schema makes a test fail when the service's answer strays from the
 * contract.
 */
const view = async (person: Person) => v.parse(LobbyView, await ask(service, person, `GET ${place}`));
const load = async () => v.parse(LobbySettingsDocument, await ask(service, ada, `GET ${place}/settings`));
/**
 * Takes the newest revision just before saving, so it doesn't run into the check for stale edits.
 * A test that wants a conflict has to send its own revision.
 */
const save = async (changes: object) => {
  const { rev } = await load();
  return v.parse(
    LobbySettingsDocument,
    await ask(service, ada, `PUT ${place}/settings`, { rev, ...changes }),
  );
};
/**
 * Gives the whole reply, status included, for the requests that are expected to be refused.
 */
const answer = (person: Person, route: string, body?: object) =>
  request(service.origin, route, body, person.token);
/**
 * Reads the short state from the person's list of communities, which is there even while the page
 * itself is closed to them.
 */
const lobbyOf = async (person: Person) => {
  const { orgs } = await ask(service, person, "GET /v1/orgs");
  return orgs.find(({ id }: { id: string }) => id === community.orgId).lobby;
};
/**
 * Gives the full list with some sections altered, since a save has to name all sections and not
 * only the changed ones.
 */
const sections = async (changes: Record<string, object>) => {
  const { settings } = await load();
  return settings.sections.map((section) => ({ ...section, ...changes[section.key] }));
};

test("opens to members once it is on, and remembers who has seen it", async () => {
  expect(await lobbyOf(ben)).toEqual({ enabled: false, seen: false });
  // While the page is off, members are turned away, but whoever may edit it can already look at
  // it.
  expect(await answer(ben, `GET ${place}`)).toMatchObject({ status: 403, code: "lobby_closed" });
  expect((await view(ada)).canEdit).toBe(true);

  await save({ enabled: true, tagline: "  Small spaces  " });
  // The spaces around the tagline are trimmed on saving. The three members are Ada, Ben and Cat.
  expect(await view(ben)).toMatchObject({
    canEdit: false,
    seen: false,
    settings: { tagline: "Small spaces" },
    community: { name: "Makers", memberCount: 3 },
  });
  await ask(service, ben, `POST ${place}/seen`);
  expect(await lobbyOf(ben)).toEqual({ enabled: true, seen: true });
  expect(await lobbyOf(cat)).toEqual({ enabled: true, seen: false });
});

test("keeps what each of two editors has changed, and tells the slower one", async () => {
  // Read before the save below raises it, so the late edit is one revision behind.
  const { rev } = await load();
  await save({ about: "Pots", look: { font: "serif" } });
  const late = { rev, about: "Pans", look: { layout: "compact" } };
  expect(await answer(ada, `PUT ${place}/settings`, late)).toMatchObject({
    status: 409,
    code: "lobby_stale",
  });
  // Templates go through the same check of the revision as other changes.
  expect(await answer(ada, `POST ${place}/template`, { key: "study", rev })).toMatchObject({ status: 409 });
  // Only the layout is sent this time. The serif font from the first save has to survive, because
  // a look is merged and not replaced.
  const { settings } = await save({ look: { layout: "compact" } });
  expect(settings).toMatchObject({ about: "Pots", look: { font: "serif", layout: "compact" } });
});

test("gives questions an id once and for all", async () => {
  const question = { question: "Who?", answer: "You" };
  const [first] = (await save({ faq: [question] })).settings.faq;
  // Sends an id that the service never gave, together with the saved question. The saved one keeps
  // its id though it has moved to second place, and the made-up id is replaced.
  const { faq } = (await save({ faq: [{ id: "faq_of_somebody", ...question }, first] })).settings;
  expect(faq[1]).toEqual(first);
  // Both questions have the same words, so only their ids tell them apart.
  expect(new Set(faq.map(({ id }) => id)).size).toBe(2);
  expect(faq[0]?.id).not.toBe("faq_of_somebody");
});

test("a template changes the look and the order alone", async () => {
  const faq = [{ question: "Who?", answer: "You" }];
  // Links are hidden beforehand to show that a template may move a section but doesn't bring it
  // back into view.
  await save({ enabled: true, about: "Pots", faq, sections: await sections({ links: { shown: false } }) });
  const { rev } = await load();
  const { settings } = await ask(service, ada, `POST ${place}/template`, { key: "creators", rev });
  expect(settings).toMatchObject({ enabled: true, about: "Pots", faq, look: { layout: "magazine" } });
  expect(settings.sections.slice(0, 2)).toEqual([
    { key: "feed", shown: true, column: "main" },
    { key: "links", shown: false, column: "main" },
  ]);
  // None is lost or doubled by the new order: six sections of the main column and five of the side
  // column.
  expect(settings.sections).toHaveLength(11);
});

test("takes nothing that its page couldn't show", async () => {
  const other = await newCommunity(service, ada);
  // A channel that exists and belongs to the same owner, but in another community.
  const strange = Object.values(other.channels)[0];
  const all = await sections({});
  // Each entry breaks one rule. Of the two lists of sections, the first is one short, and the
  // second has the right length but names one section twice and leaves one out.
  for (const wrong of [
    { buttons: [{ label: "Go", url: "http://plain.example" }] },
    { buttons: [{ label: "Go", url: "javascript:alert(1)" }] },
    { buttons: [{ label: "Go" }] },
    { buttons: [{ label: "Go", channelId: strange }] },
    { mainChannelIds: [strange] },
    { leaderboards: [] },
    { sections: all.slice(1) },
    { sections: [...all.slice(1), all[1]] },
    { look: { accent: "red" } },
    { tagline: "x".repeat(121) },
  ]) {
    // The revision is current, so a refusal can only be about the content and can't be a 409.
    const { rev } = await load();
    const { status } = await answer(ada, `PUT ${place}/settings`, { rev, ...wrong });
    // The entry is compared along with the status so that a failure shows which one it was.
    expect([wrong, status]).toEqual([wrong, 400]);
  }
  const rights = [
    ["GET", "settings"],
    ["PUT", "settings"],
    ["POST", "template"],
    ["POST", "feed"],
    ["DELETE", "feed"],
  ];
  for (const [method, part] of rights) {
    // The body is read before rights are checked. This one satisfies both the settings and the
    // template route, so that Ben gets 403 for his rights and not 400 for his body.
    const body = method === "GET" ? undefined : { rev: 0, key: "study" };
    expect((await answer(ben, `${method} ${place}/${part}`, body)).status).toBe(403);
  }
});

test("shows each visitor only what is open to them", async () => {
  const { orgId, channels } = community;
  const secret = { name: "secret", scope: "ORG", kind: "PRIVATE" };
  // Private, and Ben isn't added to it, so its name, its messages and its id all have to stay
  // hidden from him.
  const { channel } = await ask(service, ada, `POST /v1/orgs/${orgId}/channels`, secret);
  const general = channels.general ?? "";
  const hidden = await sections({ about: { shown: false }, who_runs_it: { shown: false } });
  await save({ enabled: true, mainChannelIds: [channel.id, general], about: "Not ready", sections: hidden });
  await say(service, ada, channel.id, "psst");
  await say(service, ben, general, "Hello");

  // Ada sees both channels, in the order in which they were chosen and not in that of the names.
  expect((await view(ada)).mainChannels.map(({ name }) => name)).toEqual(["secret", "general"]);
  const bens = await view(ben);
  expect(bens.mainChannels).toMatchObject([{ id: general, lastActiveAt: expect.any(Number) }]);
  // The settings are cut to the visitor as well: the text of a hidden section comes as null, and
  // the private channel's id is missing.
  expect(bens.settings).toMatchObject({ about: null, mainChannelIds: [general] });
  expect(bens.whoRunsIt).toEqual([]);
  const writers = (shown: LobbyView) =>
    shown.leaderboards.find(({ board }) => board === "messages_week")?.entries.map(({ user }) => user.id);
  // Ada has written only in the private channel. To Ben she doesn't count as a writer, while she
  // herself sees two.
  expect(writers(bens)).toEqual([ben.userId]);
  expect(writers(await view(ada))).toHaveLength(2);

  const stranger = await newPerson(service, "Zoe");
  // To a stranger, a community that isn't public looks as if it didn't exist.
  expect((await answer(stranger, `GET ${place}`)).status).toBe(404);
  await ask(service, ada, `PATCH /v1/orgs/${orgId}`, { visibility: "public" });
  const seen = await view(stranger);
  expect(seen.community.memberCount).toBe(3);
  // A public community tells a stranger how many members it has, but neither its channels nor who
  // writes in them.
  expect([seen.mainChannels, writers(seen)]).toEqual([[], []]);
  // Being shown a public page doesn't make one a member, and only a member's visit is remembered.
  expect((await answer(stranger, `POST ${place}/seen`)).status).toBe(404);
});

test("leads newcomers to the rules and to their roles, and guests to no roles", async () => {
  const { orgId, channels } = community;
  await save({ enabled: true });
  await ask(service, ada, `PUT /v1/orgs/${orgId}/rules`, {
    channelId: channels.welcome,
    required: false,
    rules: [],
  });
  const cook = await newRole(service, community, "Cook", []);
  const option = (title: string, roleIds: string[] = []) => ({ title, emoji: null, roleIds, channelIds: [] });
  const question = (title: string, ...options: object[]) => ({
    title,
    single: true,
    required: false,
    options,
  });
  // Only the first question gives a role. It is shown with both its options, even the one without
  // a role, while the question about tea is left out altogether.
  const prompts = [
    question("Who are you?", option("A cook", [cook.id]), option("Hungry")),
    question("Tea?", option("Yes")),
  ];
  await ask(service, ada, `PUT /v1/orgs/${orgId}/onboarding`, { enabled: true, prompts });

  const { rules, pickRoles } = await view(ben);
  expect(rules).toEqual({ channelId: channels.welcome });
  expect(pickRoles.prompts).toMatchObject([
    {
      title: "Who are you?",
      options: [
        { title: "A cook", roles: [{ name: "Cook" }] },
        { title: "Hungry", roles: [] },
      ],
    },
  ]);
  // Options get their ids from the service, so the id to answer with is read from the page.
  const [chosen] = pickRoles.prompts?.[0]?.options ?? [];
  await ask(service, ben, `POST /v1/orgs/${orgId}/onboarding/answers`, { optionIds: [chosen?.id] });
  expect((await view(ben)).pickRoles.answered).toEqual([chosen?.id]);
  await ask(service, ada, `PATCH /v1/orgs/${orgId}/members/${cat.userId}`, { role: "GUEST" });
  expect((await view(cat)).pickRoles.prompts).toEqual([]);
});

test("names who runs it, who is busy, whom they brought and where people talk", async () => {
  const { orgId, channels } = community;
  await save({ enabled: true });
  // Helper holds no right to keep order, so Cat doesn't appear among those who run the place.
  // Warden can time members out, which makes Ben a moderator, and can invite, which the next step
  // needs.
  await newRole(service, community, "Helper", ["messages.attach"], cat);
  await newRole(service, community, "Warden", ["members.timeout", "members.invite"], ben);
  const terms = { role: "MEMBER", maxUses: 10, expiresInHours: 24 };
  const { invite } = await ask(service, ben, `POST /v1/orgs/${orgId}/invites`, terms);
  // Both join with Ben's code, which gives the "Ben 2" on the board of invites.
  for (const name of ["Dora", "Emil"]) {
    await ask(service, await newPerson(service, name), "POST /v1/invites/accept", { code: invite.code });
  }
  const room = { name: "shed", scope: "ORG", kind: "PUBLIC", autoJoin: true, voice: true };
  const { channel } = await ask(service, ada, `POST /v1/orgs/${orgId}/channels`, room);
  await startCall(service, ada, channel.id);
  for (const text of ["one", "two"]) await say(service, cat, channels.general ?? "", text);

  const shown = await view(cat);
  expect(shown.whoRunsIt.map(({ user, badge }) => [user.displayName, badge])).toEqual([
    ["Ada", "owner"],
    ["Ben", "mod"],
  ]);
  expect(shown.liveNow).toMatchObject([
    { channelId: channel.id, participantCount: 1, participants: [{ displayName: "Ada" }] },
  ]);
  // No main channels were chosen, so the page falls back on where people have written. The room
  // with the call has no messages and isn't named here.
  expect(shown.mainChannels.map(({ name }) => name)).toEqual(["general"]);
  const ranked = shown.leaderboards.map(({ board, entries }) => [
    board,
    ...entries.map(({ user, count }) => `${user.displayName} ${count}`),
  ]);
  // A board without entries still comes with its name, as the levels do here.
  expect(ranked).toEqual([["levels"], ["messages_week", "Cat 2"], ["invites", "Ben 2"]]);
  // Eight days on, the messages are too old for their channel to be shown as a busy one.
  await passTime(service, 8 * 24 * 60 * 60_000, cat);
  expect((await view(cat)).mainChannels).toEqual([]);
});
