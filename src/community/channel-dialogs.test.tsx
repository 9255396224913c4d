/*
 * Drives the dialog that creates a channel and the editor of a channel's rules against a faked
 * server, with some of the saves failing. Each test renders one component, works it through its
 * accessible names, and then compares the bodies of the recorded requests. The order of those
 * bodies matters as much as their content, because it shows what is repeated after a failure and
 * what isn't.
 */
import { screen, waitFor } from "@testing-library/react";
import userEvent from "@testing-library/user-event";
import { expect, it, vi } from "vitest";
import { ApiError } from "../application/api/api";
import { makeConversation, makeOrg } from "../testing/records";
import { renderSignedIn } from "../testing/signed-in";
import { CreateChannelDialog } from "./create-channel-dialog";
import type { PermissionOverwrite } from "./overwrites-api";
import { OverwritesEditor } from "./overwrites-editor";
import { serverWith } from "./testing/server";

const server = serverWith("community-channels", "community-permissions");
const role = { id: "r1", name: "Gardeners", permissions: [], rev: 1 };
const roles = {
  catalog: [],
  roles: [role],
  me: { base: "OWNER", permissions: [], canManage: true, canAssign: true, canDelegate: true },
};
/**
 * Reading and saving rules are answered in the same shape, so one builder serves both and only the
 * list of rules varies.
 */
const overwritesAnswer = (overwrites: PermissionOverwrite[]) => ({
  overwrites,
  capabilities: [{ key: "channels.view", label: "See channels", description: null }],
  roles: [{ id: "r1", name: "Gardeners", color: null }],
  canManage: true,
});
/**
 * Given as an answer, it makes that request fail.
 */
const DOWN = new ApiError(503, "down", "The server had a problem.");
/**
 * Looks the button up at once and throws if it isn't there. A button that appears only after
 * loading is awaited with findByRole instead.
 */
const press = (name: string | RegExp) => userEvent.click(screen.getByRole("button", { name }));

it("closes a channel that was made, and doesn't make another one, when it is asked to finish", async () => {
  const onClose = vi.fn();
  const channel = makeConversation("c1", { type: "CHANNEL", name: "shed", orgId: "o1" });
  // Each PUT takes the next answer: closing the channel fails, then succeeds, and letting the role
  // in fails, then succeeds. A save more or less than expected would shift all that follow.
  const saves = [DOWN, overwritesAnswer([]), DOWN, overwritesAnswer([])];
  const engine = await renderSignedIn(
    <CreateChannelDialog orgId="o1" categories={[]} canCreateTop onClose={onClose} />,
    {
      state: { server, orgs: [makeOrg("o1")] },
      answers: {
        "GET /v1/orgs/o1/roles": roles,
        "POST /v1/orgs/o1/channels": { channel },
        "PUT /v1/conversations/c1/overwrites": () => saves.shift(),
      },
    },
  );
  await userEvent.type(screen.getByLabelText("Name"), "#shed");
  await userEvent.click(screen.getByRole("switch", { name: "Private channel" }));
  await userEvent.click(await screen.findByRole("button", { name: "@Gardeners" }));
  await press("Create channel");
  // The channel exists by now, but the rule that hides it from everyone failed, so the alert has
  // to say that it is still visible.
  expect((await screen.findByRole("alert")).textContent).toContain(
    "everyone in the community can still see it",
  );
  await press("Create channel");
  // The second press closes the channel and then fails to let the role in. The earlier alert may
  // still be on screen, so its text is waited for rather than the mere presence of an alert.
  await waitFor(() => expect(screen.getByRole("alert").textContent).toContain("can't see it yet"));
  expect(onClose).not.toHaveBeenCalled();
  await press("Create channel");
  await vi.waitFor(() => expect(onClose).toHaveBeenCalled());

  // Five writes for three presses: one POST, then each rule twice, once failing and once saved. A
  // second channel would show up here as another body with a name.
  const sent = engine.requests.filter(({ route }) => !route.startsWith("GET"));
  const close = { subject: "everyone", allow: [], deny: ["channels.view"] };
  const letIn = { subject: "r1", allow: ["channels.view"], deny: [] };
  expect(sent.map(({ body }) => body)).toEqual([
    expect.objectContaining({ name: "shed", kind: "PUBLIC", autoJoin: true }),
    close,
    close,
    letIn,
    letIn,
  ]);
});

it("takes all rules of a channel back, and tells the first that couldn't be", async () => {
  const rule = { label: "x", color: null, allow: [], deny: ["channels.view"] };
  // The rule of "user:me" is listed first on purpose of the check below: the requests must go out
  // as everyone, r1, user:me, with the member's own rule last.
  const overwrites: PermissionOverwrite[] = [
    { ...rule, subject: "user:me", kind: "member" },
    { ...rule, subject: "everyone", kind: "everyone" },
    { ...rule, subject: "r1", kind: "role" },
  ];
  // The first save fails and the other two go through. The second answer no longer has r1, and the
  // third has only the rule for everyone, which is the one that couldn't be taken back.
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
  await userEvent.click(await screen.findByRole("button", { name: "Sync with category" }));
  // The later saves succeed, and still the first failure must stay on screen.
  expect((await screen.findByRole("alert")).textContent).toContain(DOWN.message);
  // A rule is taken back by saving it with nothing allowed and nothing denied. All three are sent
  // although the first one failed.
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
  // The channel has no rules at all, so the switch can be on only because of the channel's kind,
  // "PRIVATE".
  const isPrivate = await screen.findByRole("switch", { name: "Private channel", checked: true });
  expect(screen.getByText("The people who were added to it.")).toBeDefined();
  await userEvent.click(isPrivate);
  const isSent = ({ route }: { route: string }) => !route.startsWith("GET");
  // An array matches only at equal length, so this also proves that no rule was written beside the
  // change of kind.
  await vi.waitFor(() =>
    expect(engine.requests.filter(isSent)).toMatchObject([{ body: { kind: "PUBLIC" } }]),
  );
});
