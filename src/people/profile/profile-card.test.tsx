/*
 * Runs the whole card against a signed-in engine with prepared answers, and checks it through
 * roles and visible text. `openCard` renders the card with default answers that a test can replace
 * by route, and gives back the engine, the `onClose` mock and a reader for the changing requests
 * that were sent. Tests then press buttons, or update the engine's state, and wait for the card to
 * follow. Waiting queries come first in most steps, because the profile and relations arrive
 * asynchronously; a check that something is absent needs such an anchor, or it could pass before
 * loading ends.
 */
import { act, screen, waitFor } from "@testing-library/react";
import userEvent from "@testing-library/user-event";
import { expect, it, vi } from "vitest";
import { ApiError } from "../../application/api/api";
import type { ProfileRequest } from "../../application/navigation/shell-dialogs";
import { ME } from "../../testing/engine";
import { knownUsers, makeOrg, makeUser } from "../../testing/records";
import { renderSignedIn } from "../../testing/signed-in";
import ProfileCard from "./profile-card";

/**
 * The profile that the server answers with by default. `Date.UTC` counts months from zero, so
 * `memberSince` is 4 March 2025. The two communities account for "2 mutual communities", and the
 * id "one" is reused by the tests that open the card in a community or offer invitations.
 */
const LEA = {
  ...makeUser("lea", { online: true, presence: "idle", statusEmoji: "🌱", statusText: "Sowing" }),
  identityKey: "key",
  fingerprint: "0000",
  aboutMe: "Forty-one pots",
  badges: ["bug-hunter"],
  memberSince: Date.UTC(2025, 2, 4),
  mutualCommunities: [
    { id: "one", name: "Windowsill Club", photoRev: null, joinedAt: 1 },
    { id: "two", name: "Second Shelf", photoRev: null, joinedAt: 1 },
  ],
};

/**
 * Empty connection lists, so by default Lea is a stranger and Connect is offered. The connecting
 * test spreads it and replaces `connected`.
 */
const NOBODY = { connected: [], incoming: [], outgoing: [] };

/**
 * `answers` and `request` are spread over the defaults, so a test names only what differs.
 * `features` replaces its default as a whole: a test that passes its own list loses "connections"
 * unless it repeats it.
 */
async function openCard(
  answers: object = {},
  request: Partial<ProfileRequest> = {},
  features = ["connections"],
) {
  const onClose = vi.fn();
  // The state starts with the robot as the known user and without Lea, so what the card says of
  // her comes from the answered request. The requested name "Somebody" differs from hers on
  // purpose of telling the two sources apart.
  const engine = await renderSignedIn(
    <ProfileCard request={{ userId: "lea", name: "Somebody", ...request }} onClose={onClose} />,
    {
      state: { server: { features } as never, users: knownUsers(makeUser("robot", { bot: true })) },
      answers: {
        "GET /v1/users/*": { user: LEA },
        "GET /v1/blocks": { userIds: [] },
        "GET /v1/connections": NOBODY,
        ...answers,
      },
    },
  );
  // Lists the requests that aren't reads, in the order sent. It is a function so that it reads the
  // log when called, after the presses.
  const sent = () =>
    engine.requests.filter(({ route }) => !route.startsWith("GET")).map(({ route }) => route);
  return { engine, onClose, sent };
}

/**
 * Waits for the button before clicking, so presses can follow one another across requests. A
 * string name has to match in full: "Connected" doesn't find "Connect with Lea".
 */
const press = async (name: string) => await userEvent.click(await screen.findByRole("button", { name }));

it("says who somebody is", async () => {
  await openCard();
  // Read without waiting: the title is the name from the request until the profile arrives, and
  // the next line waits for the name from the profile.
  screen.getByRole("dialog", { name: "Somebody" });
  await screen.findByRole("dialog", { name: "Lea" });
  for (const text of ["@lea", "🌱 Sowing", "Forty-one pots", "Idle", "Bug Hunter", "2 mutual communities"]) {
    screen.getByText(text);
  }
});

it("follows whether somebody is there", async () => {
  const { engine } = await openCard();
  await screen.findByText("Idle");
  // Puts Lea into the known users after loading. The fetched profile still says "idle", so the
  // changed text shows that the live record wins. `act` lets React finish rendering, which is why
  // the next query needn't wait.
  act(() =>
    engine.state.update((state) => ({ ...state, users: knownUsers(makeUser("lea", { presence: "dnd" })) })),
  );
  screen.getByText("Do not disturb");
});

it("offers nothing on the user's own card", async () => {
  await openCard({ "GET /v1/users/*": { user: { ...LEA, id: ME.userId } } }, { userId: ME.userId });
  // Waits until the profile is drawn; before that, missing buttons would prove nothing.
  await screen.findByText("Forty-one pots");
  // Compares the complete list of buttons, so an unexpected menu or Connect button fails the test
  // too.
  expect(screen.getAllByRole("button").map((button) => button.getAttribute("aria-label"))).toEqual(["Close"]);
  expect(screen.queryByRole("textbox")).toBeNull();
});

it("connects, and ends the connection after a question", async () => {
  // Plays the server's memory: POST and DELETE change it, and the GET answer is a function, so
  // each later read gives the current list.
  let connected: object[] = [];
  const { sent } = await openCard({
    "GET /v1/connections": () => ({ ...NOBODY, connected }),
    "POST /v1/connections": () => {
      connected = [makeUser("lea")];
      return { state: "accepted" };
    },
    "DELETE /v1/connections/lea": () => {
      connected = [];
    },
  });
  await press("Connect with Lea");
  // Pressing "Connected" only raises the question; "Remove" answers it.
  await press("Connected");
  await press("Remove");
  await screen.findByRole("button", { name: "Connect with Lea" });
  // Exact equality also shows that nothing was sent twice.
  expect(sent()).toEqual(["POST /v1/connections", "DELETE /v1/connections/lea"]);
});

it("blocks after a question; with who is blocked there is nothing left to do but to unblock", async () => {
  const { sent } = await openCard({ "POST /v1/blocks": null, "DELETE /v1/blocks/lea": null });
  // The message field shows that the card has loaded and that Lea isn't blocked; it serves as the
  // sign again after unblocking.
  await screen.findByRole("textbox", { name: "Message Lea" });
  await press("More for Lea");
  await userEvent.click(await screen.findByRole("menuitem", { name: "Block…" }));
  await press("Block");
  // The field goes away some time after the press, and a `findBy` query can wait only for
  // something to appear, so the absence is polled.
  await waitFor(() => expect(screen.queryByRole("textbox")).toBeNull());
  expect(screen.queryByRole("button", { name: "Connect with Lea" })).toBeNull();
  await press("More for Lea");
  await userEvent.click(await screen.findByRole("menuitem", { name: "Unblock" }));
  await screen.findByRole("textbox", { name: "Message Lea" });
  expect(sent()).toEqual(["POST /v1/blocks", "DELETE /v1/blocks/lea"]);
});

it("keeps what was written when it can't be sent, and says why", async () => {
  // The message is the server's own and must reach the card word for word.
  const refusal = new ApiError(403, "requests_not_allowed", "Lea only accepts messages from friends.");
  const { onClose } = await openCard({ "POST /v1/conversations/dm": refusal });
  const field = await screen.findByRole<HTMLInputElement>("textbox", { name: "Message Lea" });
  await userEvent.type(field, "Hello{Enter}");
  await screen.findByText("Lea only accepts messages from friends.");
  // The text is still in the field and the card wasn't closed, so the user can try again or copy
  // it.
  expect([field.value, onClose.mock.calls.length]).toEqual(["Hello", 0]);
});

// Three ways to fail: a 403 gets wording of the card's own in place of "No.", another server error
// shows its message as it is, and an answer with an empty user fails the check of its shape.
it.each([
  [new ApiError(403, "forbidden", "No."), "This profile isn't available to you."],
  [new ApiError(500, "server", "The server had a problem."), "The server had a problem."],
  [{ user: {} }, "The server's answer wasn't what this app expects"],
])("explains why there is no profile", async (answer, text) => {
  await openCard({ "GET /v1/users/*": answer });
  await screen.findByText(text);
});

it("shows what somebody says of themselves in this community", async () => {
  // `aboutMe` is null here while the pronouns and theme are set. The card should take the set
  // values from the community and keep "Forty-one pots" from the general profile.
  const profile = { aboutMe: null, pronouns: "they", theme: ["#FF0000"] };
  const there = { orgId: "one", userId: "lea", rev: 1, own: false, profile };
  const answers = {
    "GET /v1/orgs/one/members/lea/profile": there,
    "GET /v1/orgs/one/members": { members: [{ ...LEA, customRoles: [{ id: "r", name: "Gardeners" }] }] },
  };
  await openCard(answers, { orgId: "one" }, ["community-profiles"]);
  await screen.findByText("they");
  await screen.findByText("Gardeners");
  screen.getByText("Forty-one pots");
  expect(screen.getByRole("dialog").className).toContain("themed");
});

it("shows of a bot what there is to know", async () => {
  // The robot is already among the known users, so its dialog is there without waiting for a
  // profile.
  await openCard({}, { userId: "robot" });
  screen.getByRole("dialog", { name: "Bot details" });
  screen.getByText("Automated community account");
});

it("offers the communities that somebody isn't in, where the user may invite", async () => {
  // One community for each outcome: "one" is shared with Lea already, "closed" refuses
  // invitations, and "open" is the one that should be offered.
  const orgs = [
    makeOrg("one", { name: "Windowsill Club", myRole: "MEMBER" }),
    makeOrg("closed", { name: "Night Shift", myRole: "MEMBER" }),
    makeOrg("open", { name: "Seed Swap", myRole: "MEMBER" }),
  ];
  // Both answers reuse the first community as `org`; the permission is the part that differs.
  const detail = (canInvite: boolean) => ({ org: orgs[0], permissions: { canInvite } });
  const { engine } = await openCard(
    { "GET /v1/orgs/closed": detail(false), "GET /v1/orgs/open": detail(true) },
    {},
    ["invite-links"],
  );
  await screen.findByText("Forty-one pots");
  // The communities are set once the card is up, so the menu entry also has to appear in response
  // to a change of state.
  act(() => engine.state.update((state) => ({ ...state, orgs })));
  await press("More for Lea");
  await userEvent.click(await screen.findByRole("menuitem", { name: "Invite to a community…" }));
  // Waiting for the offered community first means that the permissions have been read before the
  // other two are checked for absence.
  await screen.findByRole("button", { name: "Seed Swap" });
  for (const name of ["Windowsill Club", "Night Shift"]) expect(screen.queryByText(name)).toBeNull();
});
