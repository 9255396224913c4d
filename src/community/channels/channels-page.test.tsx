import { act, screen, within } from "@testing-library/react";
import userEvent from "@testing-library/user-event";
import * as v from "valibot";
import { expect, test, vi } from "vitest";
import type { Conversation } from "../../../contract/conversations/conversation-records";
import { ApiError } from "../../application/api/api";
import { makeConversation, makeOrg, makeUser } from "../../testing/records";
import { renderSignedIn } from "../../testing/signed-in";
import { OrgDetail } from "../org-records";
import { serverWith } from "../testing/server";
import ChannelsPage from "./channels-page";

const DOWN = new ApiError(503, "down", "The server had a problem.");
const org = makeOrg("o1");
const permissions = { canManageOrg: true, canCreateChannels: true };
const press = (name: string) => userEvent.click(screen.getByRole("button", { name }));

function makeChannel(id: string, given: Partial<Conversation> = {}): Conversation {
  const rights = { canManage: true, canManageAccess: true };
  return makeConversation(id, {
    type: "CHANNEL",
    orgId: "o1",
    name: id,
    kind: "PUBLIC",
    ...rights,
    ...given,
  });
}

function renderPage(
  channels: readonly Conversation[],
  answers: Record<string, unknown> = {},
  given: object = { permissions },
) {
  const detail = v.parse(OrgDetail, { org, ...given });
  return renderSignedIn(<ChannelsPage title="Channels" detail={detail} />, {
    state: { orgs: [org], server: serverWith("voice-rooms") },
    answers: { "GET /v1/orgs/o1/channels": { channels }, "GET /v1/orgs": { orgs: [org] }, ...answers },
  });
}

test("archived channels stand apart, and only for those who can bring them back", async () => {
  await renderPage([
    makeChannel("seeds", { memberCount: 1, topic: "All kinds" }),
    makeChannel("old", { archived: true }),
    makeChannel("others", { archived: true, canManage: false }),
  ]);
  const topic = await screen.findByText("All kinds");
  expect(topic.parentElement?.textContent).toBe("Whole community · 1 member · All kinds");
  expect(screen.getByRole("button", { name: "Restore old" })).toBeTruthy();
  expect(screen.queryByText("others")).toBeNull();
  expect(screen.queryByRole("combobox", { name: "Access for old" })).toBeNull();
});

test("what somebody else changes about a channel shows by itself", async () => {
  const { answers, state } = await renderPage([makeChannel("seeds", { topic: "All kinds" })]);
  await screen.findByText(/All kinds$/);
  answers["GET /v1/orgs/o1/channels"] = { channels: [makeChannel("seeds", { topic: "Only beans" })] };
  act(() => state.update((current) => ({ ...current, communitiesRev: performance.now() })));
  await screen.findByText(/Only beans$/);
});

test("a channel is archived at once, but where people are talking only after a question", async () => {
  const participantIds = ["anna", "ben"];
  const activeCall = { id: "call", video: false, state: "ACTIVE", startedAt: 1, participantIds };
  const lounge = makeChannel("lounge", { voice: true, activeCall });
  const engine = await renderPage([makeChannel("seeds"), lounge], { "PATCH /v1/conversations/*": DOWN });
  engine.state.update((state) => ({ ...state, conversations: { lounge } }));
  const archived = () => engine.requests.filter(({ route }) => route.startsWith("PATCH")).length;
  await screen.findByText("seeds");
  await press("Archive seeds");
  expect(archived()).toBe(1);
  await press("Archive lounge");
  expect(screen.getByRole("dialog").textContent).toContain("2 people are talking in it. Their call ends.");
  await press("Cancel");
  expect(archived()).toBe(1);
  await press("Archive lounge");
  await press("Archive");
  expect(archived()).toBe(2);
});

test("what was private opens only after a question", async () => {
  const secret = makeChannel("secret", { kind: "PRIVATE" });
  const engine = await renderPage([secret], { "PATCH /v1/conversations/secret": DOWN });
  const access = (await screen.findByRole("combobox", { name: "Access for secret" })) as HTMLSelectElement;
  const changes = () =>
    engine.requests.filter(({ route }) => route.startsWith("PATCH")).map(({ body }) => body);
  await userEvent.selectOptions(access, "PUBLIC");
  await press("Keep it private");
  expect([access.value, changes()]).toEqual(["PRIVATE", []]);
  await userEvent.selectOptions(access, "PUBLIC");
  await press("Open it");
  await screen.findByText("The server had a problem.");
  expect([access.value, changes()]).toEqual(["PRIVATE", [{ kind: "PUBLIC" }]]);
});

test("before a channel becomes private, its manager sees who stays", async () => {
  const members = [makeUser("fay", { displayName: "Fay" })];
  const engine = await renderPage([makeChannel("plans", { memberCount: 12 })], {
    "GET /v1/conversations/plans/staying": { members },
    "PATCH /v1/conversations/plans": DOWN,
  });
  const access = await screen.findByRole("combobox", { name: "Access for plans" });
  await userEvent.selectOptions(access, "PRIVATE");
  await screen.findByText(/^11 people lose it/);
  const list = screen.getByRole("list", { name: "Who stays" });
  expect(within(list).getByText("Fay")).toBeTruthy();
  expect(engine.requests.some(({ route }) => route.startsWith("PATCH"))).toBe(false);
  await press("Make it private");
  await screen.findByText("The server had a problem.");
  expect(engine.requests.find(({ route }) => route.startsWith("PATCH"))?.body).toEqual({ kind: "PRIVATE" });
});

test("a channel that its rules close is called private, and opened by its rules as well", async () => {
  const engine = await renderPage([makeChannel("plans", { closed: true, memberCount: 2 })], {
    "PATCH /v1/conversations/plans": DOWN,
  });
  const access = await screen.findByRole<HTMLSelectElement>("combobox", { name: "Access for plans" });
  expect(access.value).toBe("PRIVATE");
  expect(screen.getByText("2 members").parentElement?.textContent).not.toContain("Whole community");
  await userEvent.selectOptions(access, "PUBLIC");
  await press("Open it");
  await screen.findByText("The server had a problem.");
  const opened = engine.requests.find(({ route }) => route.startsWith("PATCH"))?.body;
  expect(opened).toEqual({ kind: "PUBLIC", closed: false });
});

test("a voice room is never for announcements, and is made once however often it is tried for", async () => {
  const answers = [DOWN, { channel: makeChannel("lounge") }, { channel: makeChannel("lounge2") }];
  const engine = await renderPage([], { "POST /v1/orgs/o1/channels": () => answers.shift() });
  await userEvent.selectOptions(screen.getByLabelText("Access"), "ANNOUNCEMENT");
  await userEvent.click(screen.getByRole("checkbox"));
  expect((screen.getByLabelText("Access") as HTMLSelectElement).value).toBe("PUBLIC");
  expect(screen.queryByRole("option", { name: "Announcement" })).toBeNull();

  const create = async () => {
    await userEvent.type(screen.getByLabelText("Name"), "Lounge");
    await press("Create voice room");
  };
  await create();
  await screen.findByText("The server had a problem.");
  await press("Create voice room");
  await vi.waitFor(() => expect(location.pathname).toBe("/home/c/lounge"));
  await userEvent.click(screen.getByRole("checkbox"));
  await create();
  await vi.waitFor(() => expect(location.pathname).toBe("/home/c/lounge2"));

  const sent = engine.requests.filter(({ route }) => route.startsWith("POST")).map(({ body }) => body);
  expect(sent).toHaveLength(3);
  expect(sent[0]).toMatchObject({ name: "Lounge", scope: "ORG", scopeId: null, kind: "PUBLIC", voice: true });
  expect(sent[1]).toEqual(sent[0]);
  expect(sent[2]).not.toEqual(sent[0]);
});

test.each([
  [true, ["Team: Roses"]],
  [false, null],
])("whoever manages a team (%s) makes channels for it alone", async (canManage, expected) => {
  const teams = [
    { id: "t1", name: "Roses", canManage },
    { id: "t2", name: "Herbs", canManage: false },
  ];
  await renderPage([], {}, { permissions: { canCreateChannels: true }, teams });
  await userEvent.type(screen.getByLabelText("Name"), "pruning");
  const places = screen.queryByLabelText<HTMLSelectElement>("For");
  expect(places && [...places.options].map(({ text }) => text)).toEqual(expected);
  expect(screen.getByRole("button", { name: "Create channel" })).toHaveProperty("disabled", !canManage);
});
