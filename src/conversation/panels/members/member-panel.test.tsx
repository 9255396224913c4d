import { act, fireEvent, screen } from "@testing-library/react";
import userEvent from "@testing-library/user-event";
import { beforeEach, expect, test, vi } from "vitest";
import { ApiError } from "../../../application/api/api";
import { parseRoute } from "../../../application/navigation/routes";
import { getPreferences, resetPreferences, updatePreferences } from "../../../application/preferences/prefs";
import { byId, knownUsers, makeConversation, makeOrg, makeUser } from "../../../testing/records";
import { renderSignedIn } from "../../../testing/signed-in";
import { MembersTab } from "../details/members-tab";
import { MemberPanelToggle } from "../head/member-panel-toggle";
import { MemberListPanel } from "./member-list-panel";
import { MembersPanel } from "./member-panel";
import { showsMemberPanel } from "./member-panel-place";

const wide = (matches: boolean) =>
  vi.stubGlobal("matchMedia", () => ({ matches, addEventListener() {}, removeEventListener() {} }));
const group = makeConversation("g1", { type: "GROUP", name: "Crew" });

beforeEach(() => {
  resetPreferences();
  wide(true);
});

test.each([
  ["a wide window keeps the list", group, null, true, true],
  ["a narrow one doesn't", group, null, false, false],
  ["unless the user asks for it", group, "members", false, true],
  ["another panel takes its place", group, "search", true, false],
  ["the profile has a switch of its own", makeConversation("d1"), null, true, false],
  ["a voice channel shows its people itself", { ...group, voice: true }, "members", true, false],
] as const)("%s", (_, conversation, panel, isWide, isShown) => {
  const preferences = { memberList: true, dmProfile: false };
  expect(showsMemberPanel(conversation, panel, isWide, preferences)).toBe(isShown);
});

test("over another panel, the button brings the members back, also when they are kept open anyway", async () => {
  history.replaceState({}, "", "/dms/c/g1/search");
  await renderSignedIn(<MemberPanelToggle conversation={group} route={parseRoute("/dms/c/g1/search")} />);
  await userEvent.click(screen.getByRole("button", { name: "Show the member list" }));
  expect(getPreferences().memberList).toBe(true);
  expect(location.pathname).toBe("/dms/c/g1");
});

test("where they are kept open anyway, hiding the members hides them for good", async () => {
  const onClose = vi.fn();
  await renderSignedIn(<MembersPanel conversation={group} section="dms" onClose={onClose} />);
  await userEvent.click(screen.getByRole("button", { name: "Hide the member list" }));
  expect(onClose).toHaveBeenCalled();
  expect(getPreferences().memberList).toBe(false);
});

test("a community's bot stands in every channel, by its name there and as it is now", async () => {
  const channel = makeConversation("c1", { type: "CHANNEL", orgId: "o1" });
  const bot = makeUser("helper", { bot: true, online: false });
  await renderSignedIn(<MemberListPanel conversation={channel} section="home" onClose={() => {}} />, {
    state: { conversations: byId(channel), users: knownUsers({ ...bot, online: true }) },
    answers: {
      "GET /v1/conversations/c1/members": { members: [] },
      "GET /v1/orgs/o1/members": { members: [{ ...bot, nickname: "Gardener" }] },
    },
  });
  await screen.findByRole("button", { name: "Gardener BOT: bot details" });
});

test("the members come with the connection, and again when something has changed in the community", async () => {
  const channel = makeConversation("c1", { type: "CHANNEL", orgId: "o1" });
  const ben = makeUser("ben", { online: true });
  const engine = await renderSignedIn(
    <MemberListPanel conversation={channel} section="home" onClose={() => {}} />,
    {
      state: { orgs: [makeOrg("o1")], conversations: byId(channel), users: knownUsers() },
      answers: {
        "GET /v1/conversations/c1/members": new ApiError(0, "unreachable", "Can't reach the server"),
        "GET /v1/orgs/o1/members": { members: [] },
      },
    },
  );
  await screen.findByText("Can't reach the server");
  const answer = (orgRole: string) => {
    engine.answers["GET /v1/conversations/c1/members"] = { members: [{ ...ben, orgRole }] };
  };
  answer("MEMBER");
  act(() => engine.state.update((state) => ({ ...state, connection: "online" })));
  await screen.findByRole("region", { name: "Online, 1" });
  answer("ADMIN");
  act(() => engine.state.update((state) => ({ ...state, communitiesRev: performance.now() })));
  await screen.findByRole("region", { name: "Admin, 1" });
});

test("who comes online moves nobody while somebody points at the members", async () => {
  const [ben, zoe] = [makeUser("ben"), makeUser("zoe", { online: true })];
  const { answers, state } = await renderSignedIn(
    <MemberListPanel conversation={group} section="dms" onClose={() => {}} />,
    {
      state: { conversations: byId(group), users: knownUsers(ben, zoe) },
      answers: { "GET /v1/conversations/g1/members": { members: [ben, zoe] } },
    },
  );
  const list = await screen.findByRole("region", { name: "Online, 1" });
  fireEvent.pointerMove(list);
  act(() => state.update((current) => ({ ...current, users: knownUsers({ ...ben, online: true }, zoe) })));
  expect(screen.queryByRole("region", { name: "Online, 2" })).toBeNull();
  fireEvent.pointerMove(document.body);
  await screen.findByRole("region", { name: "Online, 2" });

  // Whoever was taken out goes at once.
  fireEvent.pointerMove(list);
  answers["GET /v1/conversations/g1/members"] = { members: [zoe] };
  act(() => state.update((current) => ({ ...current, communitiesRev: performance.now() })));
  await screen.findByRole("region", { name: "Online, 1" });
});

test.each([
  ["a private channel", "PRIVATE", true, true],
  ["a private channel that others manage", "PRIVATE", false, false],
  ["a channel that is open to them anyway", "PUBLIC", true, false],
])("taking people out of %s", async (_, kind, canManage, isOffered) => {
  const channel = makeConversation("c1", { type: "CHANNEL", orgId: "o1", kind, canManage });
  const members = [makeUser("me"), makeUser("ben")];
  const engine = await renderSignedIn(<MembersTab conversation={channel} />, {
    state: { conversations: byId(channel), users: knownUsers() },
    answers: {
      "GET /v1/conversations/c1/members": { members },
      "DELETE /v1/conversations/c1/members/ben": {},
    },
  });
  await screen.findByRole("button", { name: "Message Ben" });
  const remove = screen.queryByRole("button", { name: "Remove Ben" });
  expect(remove !== null).toBe(isOffered);
  if (!remove) return;
  await userEvent.click(remove);
  members.pop();
  await userEvent.click(screen.getByRole("button", { name: "Remove" }));
  await vi.waitFor(() => expect(screen.queryByRole("button", { name: "Message Ben" })).toBeNull());
  expect(engine.requests.map(({ route }) => route)).toContain("DELETE /v1/conversations/c1/members/ben");
});

test("nobody is told that a name was copied when it wasn't", async () => {
  updatePreferences({ builderMode: true });
  const ben = makeUser("ben", { online: true });
  const engine = await renderSignedIn(
    <MemberListPanel conversation={group} section="dms" onClose={() => {}} />,
    {
      state: { conversations: byId(group), users: knownUsers() },
      answers: { "GET /v1/conversations/g1/members": { members: [ben] } },
    },
  );
  const copy = async (entry: string) => {
    await userEvent.pointer({
      keys: "[MouseRight]",
      target: await screen.findByRole("button", { name: "Ben: profile" }),
    });
    await userEvent.click(screen.getByRole("menuitem", { name: entry }));
    await vi.waitFor(() => expect(engine.state.get().notices).not.toEqual([]));
    return engine.state.get().notices.at(-1)?.text;
  };
  const writing = vi.spyOn(navigator.clipboard, "writeText");
  writing.mockRejectedValueOnce(new Error("refused"));
  expect(await copy("Copy username")).toBe("Couldn't copy that.");
  writing.mockResolvedValue();
  engine.state.update((state) => ({ ...state, notices: [] }));
  expect(await copy("Copy user ID")).toBe("User ID copied.");
  expect(writing.mock.calls).toEqual([["@ben"], ["ben"]]);
});
