/** Every list that is saved as a whole: of two who save one at the same time, neither loses what the other has changed. */
import { expect, test } from "vitest";
import { request } from "./testing/client";
import { newPerson } from "./testing/people";
import { serviceForFile } from "./testing/running";
import { ask, newCommunity, newRole, say } from "./testing/talk";

// biome-ignore lint/suspicious/noExplicitAny: the tests' expectations are the check
type Answer = any;
// biome-ignore lint/suspicious/noExplicitAny: each list has rows of its own
type Rows = any[];

/**
 * Describes one list for the scenario that runs against each entry of `LISTS`: two people start
 * from the same revision, the first save holds, the second is refused, and it goes through once it
 * is laid over the newer rows. `of` takes rows and revision out of what `read` answers, a change
 * makes new rows, and `body` wraps them for `save`. The community, roles, channel and app are made
 * once for the whole file, so what one case saves is still there for the next.
 */
interface List {
  /** How somebody reads it, and how they save it. */
  read: string;
  /**
   * Method and path together, while `read` is a path alone and gets its GET in `look`.
   */
  save: string;
  /** Where both stand in the answer. */
  of: (answer: Answer) => { rows: Rows | null; rev?: string };
  /**
   * Gives the request without `baseRev`, which the test adds where it wants one.
   */
  body: (rows: Rows) => object;
  /** What each of the two changes. */
  changes: readonly [Change, Change];
  /** One person's, on two devices. */
  isOwn?: true;
}
/**
 * Must return a new array and leave the given one as it is: the test hands `seen.rows` to both
 * changes and needs it again for its last comparison.
 */
type Change = (rows: Rows) => Rows;

/**
 * Both append, so neither undoes the other: from no rows, the first gives [one], and the second
 * laid over that gives [one, other].
 */
const adding = (one: unknown, other: unknown): List["changes"] => [
  (rows) => [...rows, one],
  (rows) => [...rows, other],
];

const service = await serviceForFile();
const ada = await newPerson(service, "Ada");
const community = await newCommunity(service, ada, "Ben");
const { orgId, channels, members } = community;
const [ben = ada] = members;
// Ben sends the second save of each list that isn't marked `isOwn`, so his role has to be raised
// before the first case runs.
await ask(service, ada, `PATCH /v1/orgs/${orgId}/members/${ben.userId}`, { role: "ADMIN" });
await ask(service, ada, `PATCH /v1/orgs/${orgId}`, { visibility: "public" });
const [red, blue] = [
  await newRole(service, community, "Red", []),
  await newRole(service, community, "Blue", []),
];
/**
 * Forum tags need a channel of this format; the cases for posters and for a role's overwrites use
 * the same one.
 */
const forum = { name: "help", kind: "PUBLIC", format: "forum" };
const { channel } = await ask(service, ada, `POST /v1/orgs/${orgId}/channels`, forum);
const { general } = channels;
const messageId = await say(service, ada, general ?? "", "Choose your colour");

const app = await ask(service, ada, "POST /v2/developer/apps", {
  name: "Shop",
  redirectUris: ["https://shop.example/in"],
});

const org = `/v1/orgs/${orgId}`;
const place = `/v1/conversations/${channel.id}`;
const reactionRoles = `${org}/channels/${general}/messages/${messageId}/reaction-roles`;
const question = (title: string) => ({
  title,
  single: true,
  required: false,
  options: [{ title: "Yes", emoji: null }],
});
/**
 * The bots' lists differ only in the bot's key and the member of its settings that holds the rows,
 * so they share one description.
 */
const bot = (key: string, member: string, changes: List["changes"]): List => ({
  read: `${org}/official-bots`,
  save: `PUT ${org}/official-bots/${key}`,
  // The answer holds several bots, so the right one is looked up by its key. Settings that aren't
  // there yet give no rows, which `look` turns into an empty list.
  of: ({ bots }) => {
    const { settings, settingsRev: rev } = bots.find((one: Answer) => one.key === key);
    return { rows: settings?.[member], rev };
  },
  // Sends just the one member, under its computed name.
  body: (rows) => ({ settings: { [member]: rows } }),
  changes,
});

/**
 * Each key becomes the name of a test. A new list needs an entry here and nothing in the test
 * itself.
 */
const LISTS: Record<string, List> = {
  rules: {
    read: `${org}/rules`,
    save: `PUT ${org}/rules`,
    of: ({ rules: rows, rev }) => ({ rows, rev }),
    body: (rules) => ({ channelId: null, required: false, rules }),
    changes: adding({ title: "Be kind", description: null }, { title: "Be brief", description: null }),
  },
  "questions for new members": {
    read: `${org}/onboarding`,
    save: `PUT ${org}/onboarding`,
    of: ({ prompts: rows, rev }) => ({ rows, rev }),
    body: (prompts) => ({ enabled: true, prompts }),
    changes: adding(question("New here?"), question("Do you paint?")),
  },
  "questions for joining": {
    read: org,
    save: `PUT ${org}/application`,
    // The organisation's answer carries several lists, so their revisions stand apart in
    // `listRevs`, under each list's name.
    of: (answer) => ({ rows: answer.org.joinQuestions, rev: answer.org.listRevs.joinQuestions }),
    body: (questions) => ({ questions }),
    changes: adding("Who are you?", "Who sent you?"),
  },
  "the guide": {
    read: org,
    save: `PUT ${org}/guide`,
    of: (answer) => ({ rows: answer.org.guide?.tasks, rev: answer.org.listRevs.guide }),
    body: (tasks) => ({ welcome: null, tasks, resources: [] }),
    changes: adding({ title: "Say hello", channelId: general }, { title: "Read on", channelId: general }),
  },
  links: {
    read: `${org}/settings`,
    save: `PUT ${org}/settings`,
    of: ({ links: rows, linksRev: rev }) => ({ rows, rev }),
    body: (links) => ({ links }),
    changes: adding(
      { label: "Shop", url: "https://shop.example" },
      { label: "News", url: "https://news.example" },
    ),
  },
  "tags in the directory": {
    read: `${org}/discovery`,
    save: `PUT ${org}/discovery`,
    of: ({ tags: rows, tagsRev: rev }) => ({ rows, rev }),
    body: (tags) => ({ tags }),
    changes: adding("pots", "pans"),
  },
  "commands of the bot": bot(
    "helper",
    "commands",
    adding({ name: "faq", response: "Read the rules" }, { name: "shop", response: "It is closed" }),
  ),
  "roles for levels": bot(
    "levels",
    "roleRewards",
    adding({ level: 2, roleId: red.id }, { level: 5, roleId: blue.id }),
  ),
  "kinds of tickets": bot(
    "tickets",
    "panels",
    adding({ name: "Help", postChannelId: general }, { name: "Reports", postChannelId: general }),
  ),
  "roles for reactions": {
    read: reactionRoles,
    save: `PUT ${reactionRoles}`,
    of: ({ reactionRoles: rows, rev }) => ({ rows, rev }),
    // Rows are cut down to the two fields that make up a choice, whatever else the answer tells of
    // them.
    body: (rows) => ({ reactionRoles: rows.map(({ emoji, roleId }) => ({ emoji, roleId })) }),
    changes: adding({ emoji: "🔴", roleId: red.id }, { emoji: "🔵", roleId: blue.id }),
  },
  "tags of a forum": {
    read: place,
    save: `PATCH ${place}`,
    // The same `listsRev` serves this case and the next. As each looks anew before it saves, it
    // doesn't matter what the other has saved before.
    of: ({ conversation }) => ({ rows: conversation.forumTags, rev: conversation.listsRev }),
    body: (forumTags) => ({ forumTags }),
    changes: adding({ name: "Bug" }, { name: "Wish" }),
  },
  "who may post": {
    read: place,
    save: `PATCH ${place}`,
    of: ({ conversation }) => ({ rows: conversation.options.posterRoleIds, rev: conversation.listsRev }),
    body: (posterRoleIds) => ({ posterRoleIds }),
    changes: adding(red.id, blue.id),
  },
  "rules of a channel for a role": {
    read: `${place}/overwrites`,
    save: `PUT ${place}/overwrites`,
    // Only the red role's denials count as rows; before it has an overwrite there are none. The
    // revision is taken from the answer itself and not from the overwrite.
    of: ({ overwrites, rev }) => {
      return { rows: overwrites.find(({ subject }: Answer) => subject === red.id)?.deny, rev };
    },
    body: (deny) => ({ subject: red.id, allow: [], deny }),
    changes: adding("messages.attach", "messages.react"),
  },
  "permissions of everyone": {
    read: `${org}/roles`,
    save: `PUT ${org}/roles/everyone`,
    of: ({ everyone }) => ({ rows: everyone.permissions, rev: everyone.rev }),
    body: (permissions) => ({ permissions }),
    changes: adding("channels.create", "messages.announce"),
  },
  "the order of roles": {
    read: `${org}/roles`,
    save: `PUT ${org}/roles/order`,
    // Rows are bare ids, and the changes move them without adding or dropping one: a, b, c becomes
    // c, b, a by the first change, and b, a, c once the second is laid over it.
    of: ({ roles, orderRev: rev }) => ({ rows: roles.map(({ id }: Answer) => id), rev }),
    body: (roleIds) => ({ roleIds }),
    changes: [(ids) => ids.toReversed(), (ids) => [...ids.slice(1), ...ids.slice(0, 1)]],
  },
  "addresses of an app": {
    read: "/v2/developer/apps",
    save: `PATCH /v2/developer/apps/${app.app.id}`,
    // Takes the first app in the answer; Ada has made just one above.
    of: ({ apps: [{ redirectUris: rows, rev }] }) => ({ rows, rev }),
    body: (redirectUris) => ({ redirectUris }),
    changes: adding("https://shop.example/back", "https://shop.example/new"),
    isOwn: true,
  },
};

// An app's addresses belong to Ada alone, so with `isOwn` she plays both sides. Otherwise Ada
// saves first and Ben comes too late.
test.each(Object.entries(LISTS))("%s", async (_, { read, save, of, body, changes, isOwn }) => {
  const other = isOwn ? ada : ben;
  const look = async () => {
    const { rows, rev } = of(await ask(service, other, `GET ${read}`));
    return { rows: rows ?? [], rev };
  };
  // Hands back status and code, so that a refusal can be compared like a success.
  const send = (rows: Rows, baseRev?: string) =>
    request(service.origin, save, { ...body(rows), baseRev }, other.token);
  const [adas, bens] = changes;
  const seen = await look();
  // Even a list that nobody has saved yet must have a revision: `checkBase` lets a missing base
  // pass, and nothing would be refused below.
  expect(seen.rev).toEqual(expect.any(String));
  await ask(service, ada, save, { ...body(adas(seen.rows)), baseRev: seen.rev });
  // Ben's rows and revision both date from before Ada's save, which is what makes them stale.
  expect(await send(bens(seen.rows), seen.rev)).toMatchObject({ status: 409, code: "stale_list" });
  const latest = await look();
  expect((await send(bens(latest.rows), latest.rev)).code).toBeNull();
  // Both changes must be there, in this order. Rows may carry more fields than were sent, but
  // there may be no more rows than expected.
  expect((await look()).rows).toMatchObject(bens(adas(seen.rows)));
  // Pages that don't know of revisions save as they always have.
  expect((await send(latest.rows)).code).toBeNull();
  // `latest.rows` has Ada's change but not Ben's, so saving it without a base takes his away
  // again: the last one to save wins.
  expect((await look()).rows).toEqual(latest.rows);
});
