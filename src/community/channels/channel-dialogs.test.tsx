/*
 * Drives the dialogs that create and edit a channel against a faked server, through failed saves,
 * changes made by somebody else and input that isn't finished. The tests work the form by its
 * accessible names and then compare the recorded requests, since the point is mostly what is sent,
 * in which order, and what is left out. Where the server's record has to change during a test, its
 * answers are functions that read a variable anew for each request.
 */
import { screen, waitFor } from "@testing-library/react";
import userEvent from "@testing-library/user-event";
import { expect, it, vi } from "vitest";
import { ApiError } from "../../application/api/api";
import { makeConversation, makeOrg } from "../../testing/records";
import { renderSignedIn } from "../../testing/signed-in";
import type { PermissionOverwrite } from "../permissions/overwrites-api";
import { serverWith } from "../testing/server";
import { DEFAULT_CHANNEL_OPTIONS } from "./channels-api";
import { CreateChannelDialog } from "./create-channel-dialog";
import { EditChannelDialog } from "./edit-channel-dialog";

const server = serverWith("community-channels", "community-permissions");
const role = { id: "r1", name: "Gardeners", permissions: [], rev: 1 };
const roles = {
  catalog: [],
  roles: [role],
  me: { base: "OWNER", permissions: [], canManage: true, canAssign: true, canDelegate: true },
};
/**
 * Answers a saved rule; only the list of rules differs between uses.
 */
const overwritesAnswer = (overwrites: PermissionOverwrite[]) => ({
  overwrites,
  capabilities: [{ key: "channels.view", label: "See channels", description: null }],
  roles: [{ id: "r1", name: "Gardeners", color: null }],
  canManage: true,
});
const DOWN = new ApiError(503, "down", "The server had a problem.");
/**
 * Expects the button to be there already, and throws otherwise.
 */
const press = (name: string | RegExp) => userEvent.click(screen.getByRole("button", { name }));

it("opens a channel to the chosen roles alone, and makes no other one when it is asked to finish", async () => {
  const onClose = vi.fn();
  const channel = makeConversation("c1", { type: "CHANNEL", name: "shed", orgId: "o1" });
  // One answer for each PUT, in order: hiding the channel fails, then succeeds, and letting the
  // role in fails, then succeeds.
  const saves = [DOWN, overwritesAnswer([]), DOWN, overwritesAnswer([])];
  const engine = await renderSignedIn(<CreateChannelDialog orgId="o1" onClose={onClose} />, {
    state: { server, orgs: [makeOrg("o1")] },
    answers: {
      "GET /v1/orgs/o1/roles": roles,
      "POST /v1/orgs/o1/channels": { channel },
      "PUT /v1/conversations/c1/overwrites": () => saves.shift(),
      "PATCH /v1/conversations/c1": { conversation: channel },
    },
  });
  await userEvent.type(screen.getByLabelText("Name"), "#shed");
  await userEvent.click(screen.getByRole("switch", { name: "Private channel" }));
  await userEvent.click(await screen.findByRole("button", { name: "@Gardeners" }));
  await press("Create channel");
  // Here the channel is made as "PRIVATE", so when the first rule fails nobody sees too much. What
  // is missing is the access of the chosen role, and the alert says so.
  expect((await screen.findByRole("alert")).textContent).toContain("can't see it yet");
  await press("Create channel");
  await waitFor(() => expect(screen.getByRole("alert").textContent).toContain("can't see it yet"));
  expect(onClose).not.toHaveBeenCalled();
  // Only the rule for the role is left to save, and after it the channel's kind. The dialog closes
  // once both are through.
  await press("Create channel");
  await vi.waitFor(() => expect(onClose).toHaveBeenCalled());

  // The order is the rule to keep: made private, hidden from everyone, opened to r1, and only then
  // turned "PUBLIC". Were the kind changed before the rule for everyone is saved, the whole
  // community could see the channel in between. The repeated bodies are the retries, and the
  // single one with a name shows that no second channel was made.
  const sent = engine.requests.filter(({ route }) => !route.startsWith("GET"));
  const close = { subject: "everyone", allow: [], deny: ["channels.view"] };
  const letIn = { subject: "r1", allow: ["channels.view"], deny: [] };
  expect(sent.map(({ body }) => body)).toEqual([
    expect.objectContaining({ name: "shed", kind: "PRIVATE" }),
    close,
    close,
    letIn,
    letIn,
    { kind: "PUBLIC" },
  ]);
});

it("sends only what was changed, so that what somebody else has saved since stays", async () => {
  const onClose = vi.fn();
  // A role that may post is on record while the channel isn't set to read-only in this test's
  // steps yet, so its button has to come up pressed once the switch is turned on.
  const options = { ...DEFAULT_CHANNEL_OPTIONS, speakerIds: [], posterRoleIds: ["r1"] };
  const channel = makeConversation("c1", {
    type: "CHANNEL",
    name: "shed",
    topic: "Tools",
    orgId: "o1",
    options,
  });
  const engine = await renderSignedIn(<EditChannelDialog channel={channel} onClose={onClose} />, {
    state: { server, orgs: [makeOrg("o1")] },
    answers: {
      "GET /v1/orgs/o1/roles": roles,
      "GET /v1/conversations/c1": { conversation: channel },
      "PATCH /v1/conversations/c1": { conversation: channel },
    },
  });
  // Typed behind the name that is there, which makes "sheds".
  await userEvent.type(screen.getByLabelText("Name"), "s");
  await userEvent.click(screen.getByRole("switch", { name: "Read-only" }));
  // It was in the channel's record, but counted for nothing until now.
  await userEvent.click(await screen.findByRole("button", { name: "@Gardeners", pressed: true }));
  // With changes in the form, Escape asks first instead of closing, and "Keep editing" must leave
  // them as they are.
  await userEvent.keyboard("{Escape}");
  await press("Keep editing");
  expect(onClose).not.toHaveBeenCalled();
  await press("Save");
  await vi.waitFor(() => expect(onClose).toHaveBeenCalled());
  const sent = engine.requests.find(({ route }) => route.startsWith("PATCH"));
  // The topic "Tools" wasn't touched and is missing from the body. The emptied list of roles is
  // sent as an empty array, because leaving it out would mean that it hadn't changed.
  expect(sent?.body).toEqual({ name: "sheds", readOnly: true, posterRoleIds: [] });
});

it("puts its rows beside those of somebody else, and asks only about what both have changed", async () => {
  const onClose = vi.fn();
  const tag = (name: string) => ({ id: `tag_${name}`, name });
  // Assigned again further down. The answers below read it at each request, so from then on the
  // server tells of somebody else's changes.
  let channel = makeConversation("c1", {
    type: "CHANNEL",
    name: "ideas",
    topic: "Ours",
    orgId: "o1",
    format: "forum",
    options: { ...DEFAULT_CHANNEL_OPTIONS, speakerIds: [], readOnly: true },
    forumTags: [tag("Plan")],
  });
  const engine = await renderSignedIn(<EditChannelDialog channel={channel} onClose={onClose} />, {
    state: {
      server: serverWith("community-channels", "community-permissions", "forum-tags"),
      orgs: [makeOrg("o1")],
    },
    answers: {
      "GET /v1/orgs/o1/roles": roles,
      "GET /v1/conversations/c1": () => ({ conversation: channel }),
      "PATCH /v1/conversations/c1": () => ({ conversation: channel }),
    },
  });
  // A forum that only some may write in can be opened again.
  expect(screen.getByRole("switch", { name: "Read-only" }).getAttribute("aria-checked")).toBe("true");
  await userEvent.type(screen.getByLabelText("Tags"), "Bug{Enter}");
  await userEvent.type(screen.getByLabelText("Topic"), " and yours");
  // Somebody else saves while the dialog is open. The name changed only on their side, the topic
  // on both, and the tags gained a row on each side.
  channel = { ...channel, name: "thoughts", topic: "Everybody's", forumTags: [tag("Plan"), tag("Done")] };
  await press("Save");
  // Saving stops at the topic alone: the name needs no question, and the tags can be joined.
  await screen.findByText("Topic: now “Everybody's”");
  await press("Keep mine");
  await press("Save");
  await vi.waitFor(() => expect(onClose).toHaveBeenCalled());
  // One PATCH for two presses of Save, so the first sent nothing while the question was open. The
  // new name isn't in it either, or "ideas" would have overwritten "thoughts".
  const sent = engine.requests.filter(({ route }) => route.startsWith("PATCH"));
  // The server's rows come first with their ids, then the user's own. "Bug" has no id, since it
  // isn't on the server yet.
  const forumTags = [tag("Plan"), tag("Done"), { name: "Bug" }];
  expect(sent.map(({ body }) => body)).toEqual([{ topic: "Ours and yours", forumTags }]);
});

it("saves a tag that was typed and not added, and stays open while it can't be one", async () => {
  const onClose = vi.fn();
  const channel = makeConversation("c1", { type: "CHANNEL", name: "ideas", orgId: "o1", format: "forum" });
  const engine = await renderSignedIn(<EditChannelDialog channel={channel} onClose={onClose} />, {
    state: { server: serverWith("community-channels", "forum-tags"), orgs: [makeOrg("o1")] },
    answers: {
      "GET /v1/conversations/c1": () => ({ conversation: channel }),
      "PATCH /v1/conversations/c1": () => ({ conversation: channel }),
    },
  });
  const field = screen.getByLabelText("Tags");
  // Begins with the right-to-left override, an invisible character that turns the direction of the
  // text, and so can't become a tag. No Enter follows: the text is still only in the field.
  await userEvent.type(field, "\u202ebug");
  await userEvent.keyboard("{Escape}");
  // Text that was typed but not added counts as a change too, or Escape would have closed the
  // dialog.
  await press("Keep editing");
  await press("Save");
  // Save leads back to the field that is in the way, and sends nothing.
  expect(document.activeElement).toBe(field);
  expect(onClose).not.toHaveBeenCalled();
  await userEvent.clear(field);
  // Again without Enter, so it is Save that has to turn the text into a tag.
  await userEvent.type(field, "Bug");
  await press("Save");
  await vi.waitFor(() => expect(onClose).toHaveBeenCalled());
  const sent = engine.requests.filter(({ route }) => route.startsWith("PATCH"));
  expect(sent.map(({ body }) => body)).toEqual([{ forumTags: [{ name: "Bug" }] }]);
});

it("doesn't take the channel of a lost answer for the one that is wanted now", async () => {
  const channel = makeConversation("c1", { type: "CHANNEL", name: "shed", orgId: "o1" });
  // Two lost answers, then a channel. The client can't know whether a failed request made one,
  // which is why each carries a requestId.
  const answers = [DOWN, DOWN, { channel }];
  const onClose = vi.fn();
  const engine = await renderSignedIn(<CreateChannelDialog orgId="o1" onClose={onClose} />, {
    state: { server: serverWith("community-channels"), orgs: [makeOrg("o1")] },
    answers: { "POST /v1/orgs/o1/channels": () => answers.shift() },
  });
  await userEvent.type(screen.getByLabelText("Name"), "shed");
  await press("Create channel");
  await screen.findByRole("alert");
  await press("Create channel");
  // One answer left means that the second request has gone out. The alert can't tell this, as it
  // may still be the one from the first press.
  await vi.waitFor(() => expect(answers).toHaveLength(1));
  // What is asked for differs from here on, so the next request must not pass for a repetition of
  // the earlier ones.
  await userEvent.click(screen.getByRole("switch", { name: "Private channel" }));
  await press("Create channel");
  await vi.waitFor(() => expect(onClose).toHaveBeenCalled());
  const sent = engine.requests.filter(({ route }) => route === "POST /v1/orgs/o1/channels");
  // The same wish keeps its id when it is tried again, and the changed one gets a new id.
  const [first, again, other] = sent.map(({ body }) => (body as { requestId: string }).requestId);
  expect([again === first, other === first]).toEqual([true, false]);
});
