/*
 * Drives the whole developer page through its buttons and fields, with a made-up server that
 * answers by method and route. The first test follows a token from creation to replacement and on
 * to the limit, the second saves a directory listing, and the third edits an app's redirect
 * addresses. Within a test the steps build on each other, since the secret on show decides whether
 * the next button asks a question first.
 */
import { fireEvent, screen, within } from "@testing-library/react";
import userEvent from "@testing-library/user-event";
import { expect, test, vi } from "vitest";
import { ApiError } from "../../application/api/api";
import { serverWith } from "../../community/testing/server";
import { renderSignedIn } from "../../testing/signed-in";
import DeveloperPage from "./developer-page";

const BOTS = "/v2/developer/bots";
const APPS = "/v2/developer/apps";
/**
 * A private bot whose counts differ, so that the facts line has a singular and a plural: "1
 * command · in 2 communities".
 */
const dice = {
  id: "b1",
  username: "dice",
  displayName: "Dice",
  public: false,
  createdAt: 1,
  tokenRotatedAt: 1,
  commands: 1,
  communities: 2,
};
/**
 * Has no public field, which the listing test adds to its answers. The category is one the client
 * doesn't know.
 */
const listing = {
  listed: false,
  category: "brand-new",
  description: "Rolls",
  listedAt: null,
  updatedAt: null,
};
const app = {
  id: "a1",
  name: "Calendar",
  redirectUris: ["https://one.test/", "https://two.test/"],
  createdAt: 1,
  updatedAt: 1,
  secretRotatedAt: 1,
};

/**
 * The features decide which sections the page has. An answer may be a plain value or a function,
 * which is run when the request comes.
 */
const render = (features: string[], answers: Record<string, unknown>) =>
  renderSignedIn(<DeveloperPage title="Developer" />, {
    state: { server: serverWith(...features) },
    answers,
  });
const press = (name: string) => userEvent.click(screen.getByRole("button", { name }));
/**
 * Reads every box in the document, so an old secret left beside the new one would show up as a
 * second item.
 */
const secrets = () => [...document.querySelectorAll(".secret-box code")].map((code) => code.textContent);

test("only the newest token is shown, after a question if another would be lost, and a full shelf says what to do", async () => {
  const made = { bot: dice, token: "first" };
  const full = new ApiError(403, "limit_reached", "No", { details: { limit: 3 } });
  // Taken off one by one: the first creation gets a token, the second runs into the limit.
  const answers = [made, full];
  await render(["bots"], {
    [`GET ${BOTS}`]: { bots: [dice], limit: 3 },
    [`POST ${BOTS}`]: () => answers.shift(),
    [`POST ${BOTS}/b1/token`]: { bot: dice, token: "second" },
  });
  await screen.findByText(/1 command · in 2 communities/);
  // Works only while no uncopied secret is on show; otherwise "New bot" would open the question
  // instead of the form.
  const make = async () => {
    await press("New bot");
    await userEvent.type(screen.getByLabelText("Bot name"), "Dice");
    await press("Make bot");
  };
  await make();
  await vi.waitFor(() => expect(secrets()).toEqual(["first"]));
  await press("New token");
  // The row's button and the one that confirms share a name, so the click is kept within the
  // dialog. No question about a copy comes up, as the new token belongs to the same bot and makes
  // the first worthless.
  await userEvent.click(within(screen.getByRole("dialog")).getByRole("button", { name: "New token" }));
  await vi.waitFor(() => expect(secrets()).toEqual(["second"]));
  expect(document.activeElement).toBe(screen.getByRole("button", { name: "Copy dice's new token" }));

  // A new bot is another owner, and "second" was never copied, so now the question does come.
  // Going back must leave the form closed; going on must open it with the cursor in the name
  // field.
  await press("New bot");
  const question = within(screen.getByRole("dialog", { name: "Go on without a copy?" }));
  await userEvent.click(question.getByRole("button", { name: "Go back" }));
  expect(screen.queryByLabelText("Bot name")).toBeNull();
  await press("New bot");
  await press("Go on");
  expect(document.activeElement).toBe(screen.getByLabelText("Bot name"));
  await press("Cancel");
  // Empties the shelf, so the second creation starts without a question and meets the limit.
  await press("I've saved it");
  expect(secrets()).toEqual([]);
  await make();
  await screen.findByText("You can have 3 bots at most. Delete one first.");
});

test("a private bot can't be listed, and a category from the future counts as another", async () => {
  const engine = await render(["bots", "bot-directory"], {
    [`GET ${BOTS}`]: { bots: [dice], limit: 3 },
    [`GET ${BOTS}/b1/listing`]: { listing: { ...listing, public: false } },
    [`PUT ${BOTS}/b1/listing`]: { listing: { ...listing, category: "other", public: false } },
  });
  const show = await screen.findByRole("switch", { name: "List Dice in the directory" });
  expect(show).toHaveProperty("disabled", true);
  const save = screen.getByRole("button", { name: "Save" });
  await userEvent.click(save);
  // The button turns off again once the save is through, so waiting for that makes the last
  // request the PUT.
  await vi.waitFor(() => expect(save).toHaveProperty("disabled", true));
  // The unknown category goes out as "other", since a listing can be saved only with a category
  // the client knows.
  expect(engine.requests.at(-1)?.body).toEqual({ listed: false, category: "other", description: "Rolls" });
});

test("an app's addresses are saved once all of them are allowed", async () => {
  const engine = await render(["oauth-apps"], {
    [`GET ${APPS}`]: { apps: [app] },
    [`PATCH ${APPS}/a1`]: { app },
  });
  await screen.findByText("https://one.test/");
  await press("Redirect URIs");
  const field = screen.getByLabelText("Redirect URIs, one per line");
  // Replaces the whole text at once, line breaks included.
  const change = (value: string) => fireEvent.change(field, { target: { value } });
  change("http://elsewhere.test");
  await press("Save");
  expect(screen.getByRole("alert").textContent).toContain("use https");
  change("https://one.test/\nhttps://two.test/\nhttps://mine.test/");
  await press("Save");
  await vi.waitFor(() => expect(screen.queryByLabelText("Redirect URIs, one per line")).toBeNull());
  // Finds the first PATCH, so if the refused address had been sent after all, its body would turn
  // up here and fail the comparison.
  const saved = engine.requests.find(({ route }) => route.startsWith("PATCH"));
  expect(saved?.body).toEqual({
    redirectUris: ["https://one.test/", "https://two.test/", "https://mine.test/"],
  });
});
