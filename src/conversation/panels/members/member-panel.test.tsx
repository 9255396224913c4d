import { screen } from "@testing-library/react";
import userEvent from "@testing-library/user-event";
import { beforeEach, expect, test, vi } from "vitest";
import { getPreferences, resetPreferences, updatePreferences } from "../../../application/prefs";
import { parseRoute } from "../../../application/routes";
import { byId, knownUsers, makeConversation, makeUser } from "../../../testing/records";
import { renderSignedIn } from "../../../testing/signed-in";
import { MemberPanelToggle } from "../head/member-panel-toggle";
import { MemberListPanel } from "./member-list-panel";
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
