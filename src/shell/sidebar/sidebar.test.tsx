import { fireEvent, screen, within } from "@testing-library/react";
import { expect, onTestFinished, test } from "vitest";
import { EMPTY_WORKSPACE_PREFS } from "../../../contract/conversations/workspace-prefs";
import { updatePreferences } from "../../application/preferences/prefs";
import type { AppState } from "../../application/state/app-state";
import { serverWith } from "../../community/testing/server";
import { byId, knownUsers, makeConversation, makeOrg, makeUser } from "../../testing/records";
import { renderSignedIn } from "../../testing/signed-in";
import { UNREAD_ONLY_KEY } from "./list-filters";
import { keepScrollPosition } from "./scroll-positions";
import { Sidebar } from "./sidebar";

const channel = (id: string, name: string, scope: string | null = null, scopeName: string | null = null) =>
  makeConversation(id, { type: "CHANNEL", orgId: "club", name, scope, scopeId: scope && id, scopeName });

const CLUB = makeOrg("club", { name: "Club", memberCount: 1, myRole: "ADMIN" });

const STATE: Partial<AppState> = {
  synced: true,
  server: serverWith(),
  orgs: [CLUB, makeOrg("choir", { name: "Choir" })],
  conversations: byId(
    channel("c1", "zoo"),
    { ...channel("c2", "ants", "ORG"), scopeId: "club" },
    channel("c3", "goals", "TEAM", "Strikers"),
    channel("c4", "north", "BRANCH"),
    { ...channel("c5", "hall"), voice: true },
    makeConversation("g1", { type: "GROUP", name: "Family" }),
    makeConversation("g2", { type: "GROUP", name: "Neighbours" }),
  ),
  nav: { club: { ...EMPTY_WORKSPACE_PREFS, starred: ["c1", "g2"] } },
};

test("without categories one list holds the community's channels by scope, and the user's people", async () => {
  await renderSignedIn(<Sidebar community={CLUB} section="home" isPhone={false} />, { state: STATE });
  const list = document.querySelector<HTMLElement>(".sidebar-list");
  const shown = [...(list?.querySelectorAll("section > .group-heading, .conversation-row") ?? [])];
  expect(shown.map((item) => item.textContent)).toEqual([
    ...["Starred", "Channel zoo", "Neighbours"],
    ...["Voice rooms", "Channels", "Channel ants"],
    ...["Branch", "Channel north", "Strikers", "Channel goals"],
    ...["Direct messages", "Family"],
  ]);
  expect(screen.getByRole("link", { name: "hall Nobody's here" })).toBeTruthy();
});

test("a conversation says that something wasn't sent there, also among the unread ones", async () => {
  updatePreferences({ collapsed: [UNREAD_ONLY_KEY] });
  onTestFinished(() => updatePreferences({ collapsed: [] }));
  const state = { ...STATE, notSent: ["c1", "c2"] };
  await renderSignedIn(<Sidebar community={CLUB} section="home" isPhone={false} />, { state });
  const rows = [...document.querySelectorAll(".conversation-row")].map(({ textContent }) => textContent);
  expect(rows).toEqual(["Channel zooNot sent", "Channel antsNot sent", "Family"]);
});

test("the switch says where the user is, and its menu leads to their other communities", async () => {
  await renderSignedIn(<Sidebar community={CLUB} section="home" isPhone={false} />, { state: STATE });
  const button = screen.getByRole("button", { name: "Community: Club. Switch community" });
  expect(button.textContent).toContain("1 member · Admin");
  fireEvent.click(button);
  const menu = within(screen.getByRole("menu", { name: "Workspaces" }));
  expect(menu.getAllByRole("menuitemradio", { checked: true }).map((item) => item.textContent)).toEqual([
    "Club",
  ]);
  expect(menu.queryByRole("menuitem", { name: "Mark all as read" })).toBeNull();
});

test("what stands over the channels is there before the service has told all rights", async () => {
  const state = { ...STATE, server: serverWith("community-channels", "community-lobby") };
  const club = { ...CLUB, myRole: "MEMBER", canInvite: true, canManageOrg: true };
  await renderSignedIn(<Sidebar community={club} section="home" isPhone={false} />, { state });
  for (const name of ["Lobby Hidden", "Invite people"])
    expect(screen.getByRole("button", { name })).toBeTruthy();
});

test.each([
  { features: [], switches: 1 },
  { features: ["community-channels"], switches: 0 },
])("who is in no community sees their people ($features)", async ({ features, switches }) => {
  const state = { ...STATE, server: serverWith(...features), orgs: [], nav: {} };
  await renderSignedIn(<Sidebar community={null} section="home" isPhone={false} />, { state });
  const name = "Community: none. Switch community";
  expect(screen.queryAllByRole("button", { name })).toHaveLength(switches);
  expect(screen.getByRole("link", { name: /^Family/ })).toBeTruthy();
});

test("whoever moves a conversation hears where it stands", async () => {
  const nav = { club: { ...EMPTY_WORKSPACE_PREFS, starred: ["c1", "c2"] } };
  await renderSignedIn(<Sidebar community={CLUB} section="home" isPhone={false} />, {
    state: { ...STATE, nav },
  });
  fireEvent.contextMenu(screen.getByRole("link", { name: "Channel zoo" }));
  fireEvent.click(screen.getByRole("menuitem", { name: "Move down" }));
  await screen.findByText("zoo: 2 of 2");
});

const WITH_CATEGORIES = { ...STATE, server: serverWith("community-channels") };

test("a folded section of the user's own still has its menu", async () => {
  const section = { id: "s1", name: "Plans", items: ["c1"], collapsed: true };
  const nav = { club: { ...EMPTY_WORKSPACE_PREFS, sections: [section] } };
  await renderSignedIn(<Sidebar community={CLUB} section="home" isPhone={false} />, {
    state: { ...WITH_CATEGORIES, nav },
  });
  expect(screen.queryByRole("link", { name: "Channel zoo" })).toBeNull();
  fireEvent.click(screen.getByRole("button", { name: "More for section Plans" }));
  fireEvent.click(screen.getByRole("menuitem", { name: "Rename…" }));
  expect(screen.getByRole<HTMLInputElement>("textbox", { name: "Section name" }).value).toBe("Plans");
});

test("who talks in a voice channel shows also before the user has joined it", async () => {
  const activeCall = { id: "call", video: false, state: "ACTIVE", startedAt: 1, participantIds: ["ben"] };
  const porch = { ...channel("c9", "porch"), voice: true, joined: false, activeCall };
  await renderSignedIn(<Sidebar community={CLUB} section="home" isPhone={false} />, {
    state: {
      ...WITH_CATEGORIES,
      communities: { club: { categories: [], channels: [porch] } },
      users: knownUsers(makeUser("ben")),
    },
    answers: { "GET /v1/orgs/club/members": { members: [{ ...makeUser("ben"), nickname: "Captain" }] } },
  });
  const people = screen.getByRole("list", { name: "1 in porch" });
  expect(people.textContent).toContain("Ben");
  await within(people).findByText("Captain");
});

test("a list that was scrolled far down comes back where it stood", async () => {
  const people = Array.from({ length: 300 }, (_, at) => makeConversation(`g${at}`, { type: "GROUP" }));
  keepScrollPosition("dms", 5000);
  onTestFinished(() => keepScrollPosition("dms", 0));
  await renderSignedIn(<Sidebar community={null} section="dms" isPhone={false} />, {
    state: { ...WITH_CATEGORIES, conversations: byId(...people) },
  });
  expect(document.querySelector(".sidebar-list")?.scrollTop).toBe(5000);
});
