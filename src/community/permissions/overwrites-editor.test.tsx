/*
 * Drives the permissions editor through its tabs, switches, buttons and dialogs, with scripted
 * answers in the place of the service. Most cases start with openEditor, whose PUT answer rewrites
 * a list of kept rules, so a test can act on the page and then look at what was saved. The same
 * list can be changed behind the editor's back, as another manager would. Two cases render the
 * editor themselves because they need failing saves or a PATCH answer. Saves finish some time
 * after the click, so results are awaited rather than read at once.
 */
import { screen, within } from "@testing-library/react";
import userEvent from "@testing-library/user-event";
import { expect, it, vi } from "vitest";
import type { Conversation } from "../../../contract/conversations/conversation-records";
import { ApiError } from "../../application/api/api";
import { makeConversation, makeOrg } from "../../testing/records";
import { renderSignedIn } from "../../testing/signed-in";
import { serverWith } from "../testing/server";
import type { Override, PermissionOverwrite } from "./overwrites-api";
import { OverwritesEditor } from "./overwrites-editor";

const server = serverWith("community-channels", "community-permissions");
/**
 * The labels equal the keys, so choose can find a row by its key. Some rules below also use
 * messages.react, which isn't offered here and so has no row in the grid.
 */
const capabilities = ["channels.view", "messages.embed"].map((key) => ({
  key,
  label: key,
  description: null,
}));
const overwritesAnswer = (overwrites: PermissionOverwrite[]) => ({
  overwrites,
  capabilities,
  roles: [{ id: "r1", name: "Gardeners", color: null }],
  canManage: true,
});
const DOWN = new ApiError(503, "down", "The server had a problem.");
const press = async (name: string) => userEvent.click(await screen.findByRole("button", { name }));

const open = async (name: string) => userEvent.click(await screen.findByRole("tab", { name }));

/**
 * Denials come before allowances here. The kind follows from the subject: "user:cleo" is a member,
 * "r1" a role. The label is the subject itself, hence buttons such as "Remove r1", while the grid
 * takes a role's name from the answer's roles.
 */
const rule = (subject: string, deny: string[], allow: string[] = []): PermissionOverwrite => {
  const kind = subject === "everyone" ? "everyone" : subject.startsWith("user:") ? "member" : "role";
  return { subject, kind, label: subject, color: null, allow, deny };
};

/** A channel whose rules the service keeps, as it does for several managers at once. */
async function openEditor(
  rules: PermissionOverwrite[],
  channel: Partial<Conversation> = {},
  org: object = {},
) {
  // Both answers and the returned functions close over this variable, so a PUT is seen by the next
  // GET and by the test.
  let kept = rules;
  const engine = await renderSignedIn(
    <OverwritesEditor orgId="o1" target={{ type: "channel", id: "c1" }} />,
    {
      state: {
        server,
        orgs: [makeOrg("o1", org)],
        conversations: { c1: makeConversation("c1", { type: "CHANNEL", orgId: "o1", ...channel }) },
      },
      answers: {
        "GET /v1/conversations/c1/overwrites": () => overwritesAnswer(kept),
        "PUT /v1/conversations/c1/overwrites": ({ body }: { body: unknown }) => {
          // A PUT replaces all that a subject had, and the subject moves to the end of the list.
          // Other subjects stay as they are.
          const { subject, allow, deny } = body as Override;
          const others = kept.filter((other) => other.subject !== subject);
          // Two empty lists remove the subject altogether, which is why tests can expect [] after
          // the last rule is taken back.
          const isEmpty = allow.length + deny.length === 0;
          kept = isEmpty ? others : [...others, rule(subject, [...deny], [...allow])];
          return overwritesAnswer(kept);
        },
      },
    },
  );
  return {
    engine,
    // A function, because the list is replaced and not mutated: a plain value would stay what it
    // was at the start.
    kept: () => kept,
    // Nothing tells the editor, which goes on showing the answer it loaded before.
    changeElsewhere: (changed: PermissionOverwrite[]) => {
      kept = changed;
    },
  };
}

/**
 * Each row has radios with the same three names, so the search has to stay within the group of one
 * capability.
 */
const choose = async (capability: string, state: string) => {
  const states = await screen.findByRole("group", { name: capability });
  await userEvent.click(within(states).getByRole("radio", { name: state }));
};

it.each([
  [
    "denies something else",
    async () => {
      await open("Advanced");
      await choose("messages.embed", "Deny");
    },
    ["channels.view", "messages.embed"],
  ],
  [
    "takes back the rules that were there",
    async () => {
      await press("Sync with category");
      await press("Sync");
    },
    ["channels.view"],
  ],
])("a channel that was closed meanwhile stays closed to whoever %s", async (_, change, deny) => {
  const { kept, changeElsewhere } = await openEditor([rule("everyone", ["messages.react"])]);
  // Waits until the editor has loaded the open channel. If the rules changed before that, it would
  // start from the closed one and nothing would have happened meanwhile.
  await screen.findByRole("switch", { name: "Private channel", checked: false });
  changeElsewhere([rule("everyone", ["messages.react", "channels.view"])]);
  await change();
  await vi.waitFor(() => expect(kept()[0]?.deny).toEqual(expect.arrayContaining(deny)));
});

// Taking back the only denial leaves kept empty, so the subject is in no rule any more. The later
// denial must still land on it without choosing it again, although the grid was unmounted in
// between.
it.each(["r1", "user:cleo"])("stays with %s when their last rule is taken back", async (subject) => {
  const { kept } = await openEditor([rule(subject, ["messages.embed"])]);
  await open("Advanced");
  // A pattern and not the exact name, since the button also reads "@" before a role's name and
  // "has rules" after it.
  await userEvent.click(
    await screen.findByRole("button", { name: new RegExp(subject === "r1" ? "Gardeners" : subject) }),
  );
  await choose("messages.embed", "Inherit");
  await vi.waitFor(() => expect(kept()).toEqual([]));
  await open("Basic");
  await open("Advanced");
  await choose("channels.view", "Deny");
  await vi.waitFor(() => expect(kept()).toMatchObject([{ subject, deny: ["channels.view"] }]));
});

it("takes whoever is removed from a private channel out of it, also when they never came in", async () => {
  const { engine, kept } = await openEditor(
    [rule("user:cleo", [], ["channels.view"]), rule("r1", [], ["channels.view"])],
    { kind: "PRIVATE" },
  );
  // The member has a rule but was never in the channel, so taking them out is answered with 404.
  // Their rule has to go all the same.
  engine.answers["DELETE /v1/conversations/c1/members/cleo"] = new ApiError(404, "not_found", "Not in it.");
  await press("Remove user:cleo");
  await vi.waitFor(() => expect(kept()).toHaveLength(1));
  await press("Remove r1");
  await vi.waitFor(() => expect(kept()).toEqual([]));
  // One DELETE for two removals: a role has no membership to end, only a rule.
  expect(engine.requests.filter(({ route }) => route.startsWith("DELETE"))).toHaveLength(1);
});

// Only a member who removes their own rule is asked. Removing a role, or doing it as an admin,
// saves right away.
it.each([
  ["MEMBER", "user:me", true],
  ["MEMBER", "r1", false],
  ["ADMIN", "user:me", false],
])("asks a %s who takes the channel from %s: %s", async (myRole, subject, isAsked) => {
  const { kept } = await openEditor([rule(subject, [], ["channels.view"])], {}, { myRole });
  await press(`Remove ${subject}`);
  if (isAsked) {
    await screen.findByRole("dialog", { name: "Take this from yourself?" });
    expect(kept()).toHaveLength(1);
    await press("Take it from me");
  }
  await vi.waitFor(() => expect(kept()).toEqual([]));
});

// By opensPlace, the first case goes from deny to inherit, and the second from inherit to allow
// for everyone in a channel that is closed without a rule of its own.
it.each([
  ["Inherit", [rule("everyone", ["channels.view"])], {}],
  ["Allow", [], { closed: true }],
])("asks whoever lets everyone into a closed channel by %s", async (state, rules, channel) => {
  const { kept } = await openEditor(rules, { name: "plans", ...channel });
  await open("Advanced");
  await choose("channels.view", state);
  await screen.findByRole("dialog", { name: "Open #plans to others?" });
  // Nothing may be saved while the question is open.
  expect(kept()).toEqual(rules);
  await press("Open it");
  await vi.waitFor(() => expect(kept()).not.toEqual(rules));
});

it("takes all rules of a channel back, and tells the first that couldn't be", async () => {
  const overwrites = ["user:me", "everyone", "r1"].map((subject) => rule(subject, ["channels.view"]));
  // Each PUT takes the next answer: the first fails, the second no longer has r1, and the third
  // has only everyone left, whose save was the one that failed.
  const saves = [DOWN, overwritesAnswer(overwrites.slice(0, 2)), overwritesAnswer(overwrites.slice(1, 2))];
  const engine = await renderSignedIn(
    <OverwritesEditor orgId="o1" target={{ type: "channel", id: "c1" }} />,
    {
      state: { server, orgs: [makeOrg("o1")] },
      answers: {
        "GET /v1/conversations/c1/overwrites": overwritesAnswer(overwrites),
        "PUT /v1/conversations/c1/overwrites": () => saves.shift(),
      },
    },
  );
  await press("Sync with category");
  await press("Open it");
  expect((await screen.findByRole("alert")).textContent).toContain(DOWN.message);
  // All three are sent despite the first failure, in the order everyone, role, member, and not in
  // the order of the answer. The lists are empty because each subject had nothing but the one
  // denial.
  expect(engine.requests.filter(({ route }) => route.startsWith("PUT")).map(({ body }) => body)).toEqual([
    { subject: "everyone", allow: [], deny: [] },
    { subject: "r1", allow: [], deny: [] },
    { subject: "user:me", allow: [], deny: [] },
  ]);
});

it("says that a channel is private to which people are added, and opens it to all", async () => {
  const channel = makeConversation("c1", { type: "CHANNEL", name: "plans", orgId: "o1", kind: "PRIVATE" });
  const engine = await renderSignedIn(
    <OverwritesEditor orgId="o1" target={{ type: "channel", id: "c1" }} />,
    {
      state: { server, orgs: [makeOrg("o1")], conversations: { c1: channel } },
      answers: {
        "GET /v1/conversations/c1/overwrites": overwritesAnswer([]),
        "PATCH /v1/conversations/c1": { conversation: { ...channel, kind: "PUBLIC" } },
      },
    },
  );
  // The switch is on without any rule, since the channel's kind alone makes it private.
  const isPrivate = await screen.findByRole("switch", { name: "Private channel", checked: true });
  expect(screen.getByText("The people who were added to it.")).toBeDefined();
  // Leaves out what is only read, so that the checks below see changes alone.
  const isSent = ({ route }: { route: string }) => !route.startsWith("GET");
  await userEvent.click(isPrivate);
  await screen.findByRole("dialog", { name: "Open #plans to others?" });
  expect(engine.requests.filter(isSent)).toEqual([]);
  await press("Open it");
  // The match needs exactly one request, so opening such a channel changes its kind and writes no
  // rules.
  await vi.waitFor(() =>
    expect(engine.requests.filter(isSent)).toMatchObject([{ body: { kind: "PUBLIC" } }]),
  );
});
