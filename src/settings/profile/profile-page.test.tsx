/*
 * Runs the whole profile page against an engine with canned answers, and checks both what the user
 * sees and which requests go out. Tests change `engine.answers` halfway to play a server whose
 * data has moved on, then raise `accountRev` or press a button to make the page ask again. Covered
 * are saving and conflicts of the own profile, the profile for one community, linked accounts and
 * the badge picker.
 */
import { act, screen, waitFor, within } from "@testing-library/react";
import userEvent from "@testing-library/user-event";
import { expect, it } from "vitest";
import { ApiError } from "../../application/api/api";
import { ME } from "../../testing/engine";
import { knownUsers, makeOrg, makeUser } from "../../testing/records";
import { renderSignedIn } from "../../testing/signed-in";
import { parseLinkedAccountReturn } from "./linked-account-return";
import ProfilePage from "./profile-page";

/**
 * Revision "1" is what a save must send back as `baseProfileRevision`.
 */
const USER = {
  ...makeUser(ME.userId),
  identityKey: "key",
  fingerprint: "0",
  profileRevision: "1",
  aboutMe: "Pots",
};

/**
 * Renders the page with the given server features. A test's own answers are spread last, so they
 * can replace the default user.
 */
async function openPage(features: string[], answers: object = {}) {
  const engine = await renderSignedIn(<ProfilePage title="My Profile" />, {
    state: {
      server: { features } as never,
      users: knownUsers(makeUser(ME.userId)),
      orgs: [makeOrg("one", { name: "Windowsill Club" })],
    },
    answers: { "GET /v1/users/me": { user: USER }, ...answers },
  });
  // The form appears only after the user has been loaded, so tests may use its fields right away.
  await screen.findByRole("textbox", { name: "Display name" });
  // Leaves out the reads, so that a test can state exactly what was changed on the server.
  const sent = () => engine.requests.filter(({ route }) => !route.startsWith("GET"));
  return { engine, sent };
}

/**
 * These look the element up anew at each call, and throw if there is none or more than one.
 */
const field = (name: string) => screen.getByRole<HTMLInputElement>("textbox", { name });
const button = (name: string) => screen.getByRole<HTMLButtonElement>("button", { name });
const press = (name: string) => userEvent.click(button(name));

it("shows what is typed at once, and saves it when the user says so", async () => {
  const saved = { ...USER, displayName: "Mo", profileRevision: "2" };
  const { engine, sent } = await openPage(["profile-links"], { "PATCH /v1/users/me": { user: saved } });
  await userEvent.clear(field("Display name"));
  // An empty display name is a problem, so it can't be saved.
  expect(button("Save changes").disabled).toBe(true);
  await userEvent.type(field("Display name"), "Mo");
  // The preview shows the draft while nothing has been sent yet.
  within(screen.getByRole("complementary", { name: "Preview" })).getByText("Mo");
  expect(sent()).toEqual([]);
  // Must be set before the press: the page loads the profile again after a save, and would
  // otherwise get the old name back.
  engine.answers["GET /v1/users/me"] = { user: saved };
  await press("Save changes");
  await screen.findByRole("button", { name: "Saved" });
  // The bio wasn't touched but is sent all the same, because the service offers `profile-links`;
  // names go only when changed.
  expect(sent()).toMatchObject([{ body: { baseProfileRevision: "1", displayName: "Mo", aboutMe: "Pots" } }]);
});

it("never saves over a profile that another device has changed unseen", async () => {
  const { engine, sent } = await openPage([]);
  await userEvent.type(field("Bio"), "Here");
  // Another device has changed the same field that is being typed here, under a newer revision.
  engine.answers["GET /v1/users/me"] = { user: { ...USER, statusText: "There", profileRevision: "2" } };
  // A new `accountRev` makes the page fetch the user again.
  act(() => engine.state.update((state) => ({ ...state, accountRev: 1 })));
  await screen.findByText(/^Your profile changed on another device/);
  screen.getByText("Bio: now “There”");
  // The draft stays as typed, but saving is blocked until the user decides.
  expect([field("Bio").value, button("Save changes").disabled]).toEqual(["Here", true]);
  await press("Reload latest profile");
  // Reloading gives up the draft for the newer text and sends nothing.
  expect([field("Bio").value, sent()]).toEqual(["There", []]);
});

it("keeps the draft, and says why, when the profile can't be saved", async () => {
  const refusal = new ApiError(409, "username_taken", "Somebody else has that username.");
  await openPage([], { "PATCH /v1/users/me": refusal });
  // Typing adds to the saved username "me", hence "me2" below.
  await userEvent.type(field("Username"), "2");
  await press("Save changes");
  await screen.findByText("Somebody else has that username.");
  expect(field("Username").value).toBe("me2");
});

it("lets people be somebody else in one community", async () => {
  const place = "/v1/orgs/one/members/me/profile";
  // Only the pronouns differ in this community; `rev` is the number that a save must name as its
  // base.
  const there = { orgId: "one", userId: "me", rev: 3, own: true, profile: { pronouns: "they" } };
  const stale = new ApiError(409, "stale_profile", "It was changed elsewhere.");
  const answers = { [`GET ${place}`]: there, [`PUT ${place}`]: stale };
  const { engine, sent } = await openPage(["community-profiles"], answers);
  await userEvent.selectOptions(screen.getByRole("combobox", { name: "Community" }), "Windowsill Club");
  const about = await screen.findByRole<HTMLTextAreaElement>("textbox", { name: "Community about me" });
  // No text of its own here, so the global "Pots" is shown and locked, while the pronouns are the
  // community's.
  expect([about.value, about.disabled, field("Community pronouns").value]).toEqual(["Pots", true, "they"]);
  // The first of these checkboxes belongs to the text about oneself. Unticking it opens an empty
  // field.
  await userEvent.click(screen.getAllByRole("checkbox", { name: "Use global profile" })[0] as HTMLElement);
  expect([about.value, about.disabled]).toEqual(["", false]);
  await userEvent.type(about, "Lemons");
  await press("Apply community profile");
  await screen.findByText(
    "It was changed elsewhere. Your draft is kept. Discard it to load the latest version.",
  );
  // A refused save must not cost the user what they typed.
  expect(about.value).toBe("Lemons");
  // From here on the server accepts the same request.
  engine.answers[`PUT ${place}`] = there;
  await press("Apply community profile");
  const body = { baseRev: 3, profile: { aboutMe: "Lemons", pronouns: "they", theme: null } };
  // Both attempts carry the same body, including `baseRev` 3, so the refusal changed nothing in
  // the draft.
  await waitFor(() => expect(sent().map((request) => request.body)).toEqual([body, body]));
});

it("asks before another community takes the place of a draft", async () => {
  const there = { orgId: "one", userId: "me", rev: 0, own: true, profile: { pronouns: "they" } };
  await openPage(["community-profiles"], { "GET /v1/orgs/one/members/me/profile": there });
  const choice = screen.getByRole<HTMLSelectElement>("combobox", { name: "Community" });
  await userEvent.selectOptions(choice, "Windowsill Club");
  // Makes the draft differ from what is saved, which is what brings up the question.
  await userEvent.type(await screen.findByRole("textbox", { name: "Community pronouns" }), "/them");
  await userEvent.selectOptions(choice, "Choose a community");
  await press("Keep editing");
  // Keeping on leaves both the chosen community and the typed text in place.
  expect([choice.value, field("Community pronouns").value]).toEqual(["one", "they/them"]);
  await userEvent.selectOptions(choice, "Choose a community");
  await press("Discard");
  // Discarding lets the choice go through, and the fields go with it.
  expect([choice.value, screen.queryByLabelText("Community pronouns")]).toEqual(["", null]);
});

it("takes a preset only when it is whole", async () => {
  const there = { orgId: "one", userId: "me", rev: 0, own: true, profile: {} };
  await openPage(["community-profiles"], { "GET /v1/orgs/one/members/me/profile": there });
  await userEvent.selectOptions(screen.getByRole("combobox", { name: "Community" }), "Windowsill Club");
  const json = await screen.findByLabelText("Community profile preset JSON");
  const load = async (preset: object) => {
    await userEvent.clear(json);
    // Pasting goes to the focused element. Typing the JSON wouldn't do, since `userEvent.type`
    // reads { and [ as special keys.
    await userEvent.click(json);
    await userEvent.paste(JSON.stringify(preset));
    await userEvent.click(screen.getByText("Preview imported preset"));
  };
  // Lacks `theme`, so it is refused; a null as in `pronouns` is a value, a missing key isn't.
  await load({ aboutMe: "Hi", pronouns: null });
  screen.getByText(/^Invalid preset/);
  await load({ aboutMe: "Hi", pronouns: null, theme: ["#FF7E5F", "#FEB47B"] });
  expect(screen.queryByText(/^Invalid preset/)).toBeNull();
  const theme = screen.getByRole<HTMLSelectElement>("combobox", { name: "Community profile theme" });
  expect(theme.selectedOptions[0]?.text).toBe("Custom imported theme");
});

it("connects accounts elsewhere, and follows what becomes of them there", async () => {
  // The second connection below copies this one under another provider. Just one Connect button
  // may appear, as the lookup fails on two.
  const steam = { provider: "steam", available: true, connected: false, visible: false };
  const { engine, sent } = await openPage(["connections-v2"], {
    "GET /v2/connections": { connections: [steam, { ...steam, provider: "myspace" }] },
    "POST /v2/connections/steam/start": { url: "javascript:alert(1)" },
    "PUT /v2/connections/steam": null,
  });
  await userEvent.click(await screen.findByRole("button", { name: "Connect" }));
  // The address for the sign-in comes from the server, and one with the `javascript:` scheme must
  // not be opened.
  await screen.findByText("That sign-in page can't be opened safely.");
  // As if the user had finished signing in elsewhere; the raised `accountRev` makes the page
  // notice.
  engine.answers["GET /v2/connections"] = { connections: [{ ...steam, connected: true }] };
  act(() => engine.state.update((state) => ({ ...state, accountRev: 1 })));
  await userEvent.click(await screen.findByRole("switch", { name: "Show Steam on your profile" }));
  // Takes the last request, because the start of the sign-in was sent before it.
  expect(sent().at(-1)).toMatchObject({ route: "PUT /v2/connections/steam", body: { visible: true } });
});

// Unknown providers become null in an error, and an error code of 100 characters is cut to 40. A
// success that names an unknown provider gives no result at all.
it.each([
  ["?connected=steam", { kind: "connected", provider: "steam" }],
  ["?connectionError=denied&provider=trakt", { kind: "error", provider: "trakt", code: "denied" }],
  [
    `?connectionError=${"x".repeat(100)}&provider=other`,
    { kind: "error", provider: null, code: "x".repeat(40) },
  ],
  ["?connected=other", null],
])("reads how a sign-in elsewhere ended: %s", (query, result) => {
  expect(parseLinkedAccountReturn(query)).toEqual(result);
});

it("says that no badge is shown until one is chosen", async () => {
  // The user must hold a badge, since without one the picker shows a note and no tiles.
  await openPage(["profile-media", "shown-badge"], {
    "GET /v1/users/me": { user: { ...USER, badges: ["bug-hunter"] } },
  });
  const badges = within(screen.getByRole("group", { name: "Badge" }));
  expect(badges.getAllByRole("button", { pressed: true }).map((tile) => tile.textContent)).toEqual(["None"]);
});
