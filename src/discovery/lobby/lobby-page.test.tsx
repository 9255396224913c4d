import { cleanup, render, screen, waitFor, within } from "@testing-library/react";
import { userEvent } from "@testing-library/user-event";
import { beforeEach, expect, onTestFinished, test } from "vitest";
import type { Org } from "../../../contract/communities/community-records";
import { servePage } from "../../application/account/testing/served-page";
import { fetchLobbySettings, saveLobbySettings } from "../../application/api/lobby-api";
import { newRequestId } from "../../application/api/request-id";
import type { Engine } from "../../application/engine/engine";
import { navigateTo } from "../../application/navigation/routes";
import { EngineProvider } from "../../application/state/engine-context";
import { createOrg } from "../../community/org-api";
import { createRole } from "../../community/roles/roles-api";
import { type LivePerson, liveAccount } from "../../testing/two-people";
import { fetchOnboarding, saveOnboarding, submitOnboardingAnswers } from "../onboarding/onboarding-api";
import { requestLobbyEditor } from "./editor-requests";
import LobbyScreen from "./lobby-page";

const page = servePage();

const club = { name: "Windowsill Club", description: "", kind: "community" } as const;

const GARDENER = { name: "Gardener", description: null, color: null, permissions: [], denies: [] };

let ada: LivePerson;
let ben: Engine;
let org: Org;

/** Ada has the lobby open. Ben is another owner, who works on his own device. */
beforeEach(async () => {
  ada = await liveAccount(page.service, `Ada${Math.random().toString(36).slice(2)}`);
  ben = (await ada.secondDevice()).engine;
  org = await createOrg(ada.engine, club, newRequestId());
  navigateTo({ section: "lobby" });
  const parts = { community: org, route: { section: "lobby" } as never };
  render(
    <EngineProvider engine={ada.engine}>
      <LobbyScreen {...parts} />
    </EngineProvider>,
  );
  onTestFinished(cleanup);
  await screen.findByRole("heading", { name: "Windowsill Club" });
});

const press = async (name: string) => userEvent.click(await screen.findByRole("button", { name }));
const saved = async () => (await fetchLobbySettings(ben, org.id)).settings;
const save = async (changes: object) => {
  const { rev } = await fetchLobbySettings(ben, org.id);
  await saveLobbySettings(ben, org.id, { rev, ...changes });
};
const tagline = () => screen.getByRole<HTMLInputElement>("textbox", { name: "Tagline" });
const card = (name: string) => within(screen.getByRole("region", { name }));

test("what two people change at once goes together, and where they disagree one is asked", async () => {
  await press("Customize");
  await press("Top of the page");
  await userEvent.type(tagline(), "Small spaces");
  card("Top of the page").getByText("Small spaces");
  await save({ tagline: "Big pots", about: "We grow things", look: { font: "serif" } });

  const asked = await screen.findByRole("alert");
  within(asked).getByText("Tagline: now “Big pots”");
  expect(tagline().value).toBe("Small spaces");
  card("About").getByText("We grow things");
  await press("Keep mine");
  await press("Save");
  await waitFor(async () => expect((await saved()).tagline).toBe("Small spaces"));
  expect(await saved()).toMatchObject({ about: "We grow things", look: { font: "serif" } });
});

test("whoever leaves with a draft is asked first, be it the editor or the page", async () => {
  await press("Write an intro");
  await screen.findByRole("textbox", { name: "About" });
  await userEvent.keyboard("Pots");
  for (const leave of [() => press("Close the editor"), async () => navigateTo({ section: "home" })]) {
    await leave();
    await screen.findByRole("dialog", { name: "Discard 1 change?" });
    await press("Keep editing");
    expect(location.pathname).toBe("/lobby");
    card("About").getByText("Pots");
  }
  await press("Close the editor");
  await press("Discard");
  expect(document.activeElement).toBe(await screen.findByRole("button", { name: "Customize" }));
  expect(screen.queryByRole("region", { name: "About" })).toBeNull();
});

test("shows the page as members will see it, and opens for who asks from elsewhere", async () => {
  requestLobbyEditor("another community");
  requestLobbyEditor(org.id);
  await screen.findByRole("heading", { name: "Customize lobby" });
  card("FAQ").getByText("Answer what newcomers ask most.");
  await userEvent.click(screen.getByRole("switch", { name: "Show Who runs it" }));
  await press("Preview as a member");
  expect(screen.queryByRole("region", { name: "FAQ" })).toBeNull();
  expect(screen.queryByRole("region", { name: "Who runs it" })).toBeNull();
  await press("Back to editing");
  await press("Save");
  await waitFor(async () => expect((await saved()).showWhoRunsIt).toBe(false));
});

test("a template is saved as soon as it is chosen, and never over unsaved changes", async () => {
  const study = () => screen.getByRole<HTMLButtonElement>("button", { name: /^Study/ });
  await press("Customize");
  await press("Top of the page");
  await userEvent.type(tagline(), "Small spaces");
  await press("Back to all sections");
  await userEvent.click(screen.getByRole("tab", { name: "Templates" }));
  expect(study().disabled).toBe(true);
  await press("Cancel");
  await press("Discard");
  await waitFor(() => expect(study().disabled).toBe(false));
  await userEvent.click(study());
  await waitFor(async () => expect((await saved()).look.layout).toBe("spotlight"));
  expect((await saved()).tagline).toBeNull();
});

test("cancelling goes back to what is saved, and to the page as a whole", async () => {
  await press("Write an intro");
  await screen.findByRole("textbox", { name: "About" });
  await userEvent.keyboard("Pots");
  await press("Cancel");
  await press("Discard");
  await screen.findByRole("tab", { name: "Sections" });
  card("About").getByText("Tell newcomers what this place is about.");
});

test("a role that was picked and not saved stays through what others change, and isn't left without a question", async () => {
  const { id: role } = await createRole(ben, org.id, GARDENER);
  const option = (title: string) => ({ title, emoji: null, roleIds: [role], channelIds: [] });
  const prompt = { title: "Who are you?", single: true, required: false };
  await saveOnboarding(ben, org.id, true, [
    { ...prompt, options: [option("A cook"), option("Hungry")] },
    { ...prompt, title: "Tea?", options: [option("Yes"), option("No")] },
  ]);
  const picked = () =>
    screen.queryAllByRole("button", { pressed: true }).map(({ textContent }) => textContent);
  await press("A cook");
  await press("Hungry");
  await save({ tagline: "Big pots" });
  await screen.findByText("Big pots");
  const { prompts } = await fetchOnboarding(ben, org.id);
  // On her other device she has answered the second question.
  await submitOnboardingAnswers(ben, org.id, [prompts[1]?.options[0]?.id ?? ""]);
  await waitFor(() => expect(picked()).toEqual(["Hungry", "Yes"]));
  navigateTo({ section: "home" });
  await press("Keep editing");
  expect(location.pathname).toBe("/lobby");

  await press("Save my roles");
  await waitFor(() => expect(screen.queryByRole("button", { name: "Save my roles" })).toBeNull());
  const { answered } = await fetchOnboarding(ben, org.id);
  expect(answered?.sort()).toEqual([prompts[0]?.options[1]?.id, prompts[1]?.options[0]?.id].sort());
  navigateTo({ section: "home" });
  expect(location.pathname).toBe("/home");
  expect(picked()).toEqual(["Hungry", "Yes"]);
});

test("the feed's address stays in sight at other cards, and isn't left without a question", async () => {
  await press("Customize");
  await press("Make a feed URL");
  await screen.findByRole("button", { name: "Copy feed url" });
  await press("Top of the page");
  await press("Close the editor");
  await screen.findByRole("dialog", { name: "Leave without a copy?" });
  await press("Go back");
  await press("I've saved it");
  await press("Close the editor");
  await screen.findByRole("button", { name: "Customize" });
});
