/*
 * Drives the card, its windows and their editors as a person would, against answers held in
 * memory. A test starts with show, which renders the card over a small service with one bot, then
 * uses open to get to that bot's window. The service writes what is saved into the test's kept
 * object, so a test can check it there or alter it to play another person. Tests replace entries
 * of engine.answers after the first load to make later requests fail or answer differently.
 */
import { act, fireEvent, screen, waitFor, within } from "@testing-library/react";
import { userEvent } from "@testing-library/user-event";
import * as v from "valibot";
import { expect, test } from "vitest";
import { ApiError } from "../../application/api/api";
import { OrgDetail } from "../../community/org-records";
import { serverWith } from "../../community/testing/server";
import { makeConversation, makeOrg } from "../../testing/records";
import { renderSignedIn } from "../../testing/signed-in";
import { OfficialBotsCard } from "./official-bots-card";

/**
 * Read through the real schema, so a record that no longer fits fails here at once and not
 * somewhere within a component.
 */
const detail = v.parse(OrgDetail, { org: makeOrg("o1"), permissions: {} });
/**
 * Leaves out features, sample and commands on purpose of the schema's defaults: the window must
 * cope with a catalog entry that has none of them.
 */
const words = { tagline: "Says hello", description: "Long", color: "#112233", icon: "👋" };

/**
 * Shared and mutable: the PUT answer writes to the same object that the test holds, and the next
 * GET reads from it.
 */
interface Kept {
  enabled: boolean;
  settings: object | null;
}

/** A service that keeps what is saved of its one bot. */
async function show(key: string, kept: Kept, { canEdit = true, reason = null as string | null } = {}) {
  // Availability follows from the reason, so the two can't contradict each other in the answers.
  const available = reason === null;
  // Goes into both the catalog entry and the community's bot, which is how the two are matched by
  // key. The name equals the key, so tests can find things by one word.
  const state = { key, name: key, available, unavailableReason: reason };
  // A function, so each answer is put together from what kept holds at that moment. A constant
  // would go on showing the first state after a save.
  const bot = () => {
    return {
      ...state,
      ...kept,
      userId: null,
      look: { name: null, displayName: key, photoRev: null },
      updatedAt: 1,
    };
  };
  // The catalog is a fixed object, while the community's bots are answered by a function that runs
  // per request. That is what lets the reload after a PUT bring back the saved values.
  return renderSignedIn(<OfficialBotsCard detail={detail} />, {
    state: { server: serverWith("community-bots", "community-tickets"), orgs: [detail.org] },
    answers: {
      "GET /v1/official-bots": { bots: [{ ...state, ...words }] },
      "GET /v1/orgs/o1/official-bots": () => ({ canEdit, bots: [bot()] }),
      // Settings are merged by their top keys: { messages } leaves channelId alone, but a list
      // that is sent replaces the old list whole.
      [`PUT /v1/orgs/o1/official-bots/${key}`]: ({ body }: { body: Partial<Kept> }) => {
        // Compared with undefined, because false is a real value here: it turns the bot off.
        if (body.enabled !== undefined) kept.enabled = body.enabled;
        // Spreading null adds nothing, so the first save works for a bot whose settings are still
        // null.
        if (body.settings) kept.settings = { ...kept.settings, ...body.settings };
        return { bot: bot() };
      },
    },
  });
}

/**
 * Returns queries that look within the dialog alone, as the row behind it has a switch with the
 * same name.
 */
const open = async (key: string) => {
  await userEvent.click(await screen.findByRole("button", { name: `${key}: details` }));
  return within(await screen.findByRole("dialog", { name: key }));
};

test("a bot is turned on, and its settings go out together as far as they have changed", async () => {
  // The channel is gone by now, which is no reason to lose it.
  const kept: Kept = { enabled: false, settings: { channelId: "gone", messages: ["Hi"] } };
  // The requests are kept to see what was sent, which can differ from what the service then holds.
  const { requests } = await show("welcomer", kept);
  await userEvent.click(await screen.findByRole("switch", { name: "welcomer on" }));
  // Waits for the list to show the switch's outcome, so the window opens on a bot that is already
  // on.
  await screen.findByText("On · tap for details");
  const dialog = await open("welcomer");
  // getByRole throws when nothing matches, so this line is a check by itself: the lost channel is
  // still shown as chosen.
  dialog.getByRole("button", { name: "Welcome channel: #deleted channel" });
  await userEvent.click(dialog.getByRole("button", { name: "Add a greeting" }));
  // Saving with the new row still empty is answered by a message about it, which the next line
  // waits for.
  await userEvent.click(dialog.getByRole("button", { name: "Save" }));
  await dialog.findByText("A greeting is empty: write it or remove it.");
  // The space at the end is there to be trimmed: "Hello" is what gets saved below.
  await userEvent.type(dialog.getByRole("textbox", { name: "Greeting 2" }), "Hello ");
  // The new greeting isn't saved yet, and a test would use the saved ones.
  expect(dialog.getByRole("button", { name: "Send a test" }).hasAttribute("disabled")).toBe(true);
  await userEvent.click(dialog.getByRole("button", { name: "Save" }));
  // The channelId is still there because the service merged the change, not because it was sent
  // again.
  await waitFor(() => expect(kept.settings).toEqual({ channelId: "gone", messages: ["Hi", "Hello"] }));
  // The last PUT is the save; the first was the switch.
  const sent = requests.findLast(({ route }) => route.startsWith("PUT"));
  // Guards against sending the settings whole, which would overwrite what somebody else has set in
  // the meantime.
  expect(sent?.body).toEqual({ settings: { messages: ["Hi", "Hello"] } });
});

// The window opens with one command, another person adds "times", and this one adds "shop" without
// having seen it.
test("what two people add at the same time is all there", async () => {
  const command = (name: string) => ({ name, response: `About ${name}` });
  const kept: Kept = { enabled: true, settings: { commands: [command("rules")] } };
  await show("helper", kept);
  const dialog = await open("helper");
  await userEvent.click(dialog.getByRole("button", { name: "Add a command" }));
  await userEvent.type(dialog.getByRole("textbox", { name: "Command 2 name" }), "shop");
  await userEvent.type(dialog.getByRole("textbox", { name: "Command 2 answer" }), "About shop");
  // Plays the other person's save: the service now holds "times", while the open window still has
  // its older list.
  kept.settings = { commands: [command("rules"), command("times")] };
  await userEvent.click(dialog.getByRole("button", { name: "Save" }));
  await dialog.findByRole("button", { name: "Saved" });
  // The service replaces the list of commands whole, so "times" can survive just because the save
  // sent it along with "shop". The other person's command comes before the new one.
  expect(kept.settings).toEqual({ commands: [command("rules"), command("times"), command("shop")] });
});

test("a placeholder comes to where the cursor is, and the text keeps the focus", async () => {
  // jsdom has no execCommand, so this does the part that is needed: it puts the text in place of
  // the selection of the focused field. It stays set for the tests that follow.
  document.execCommand = (_command, _showUi, text = "") => {
    const field = document.activeElement as HTMLTextAreaElement;
    // With "end" the cursor goes behind the inserted text, so a second placeholder lands after the
    // first.
    field.setRangeText(text, field.selectionStart, field.selectionEnd, "end");
    // Setting the text by script fires no event, and without this one React wouldn't hear of the
    // change.
    return fireEvent.input(field);
  };
  await show("welcomer", { enabled: true, settings: { messages: ["Hi !", "Bye"] } });
  const dialog = await open("welcomer");
  const greeting = (number: number) =>
    dialog.getByRole<HTMLTextAreaElement>("textbox", { name: `Greeting ${number}` });
  // Position 3 in "Hi !" is just before the exclamation mark. Typing gives "Hi dear !" with the
  // cursor at 8, where {user} then goes in.
  await userEvent.type(greeting(1), "dear ", { initialSelectionStart: 3, initialSelectionEnd: 3 });
  await userEvent.click(dialog.getByRole("button", { name: "{user}" }));
  expect(greeting(1).value).toBe("Hi dear {user}!");
  // A click would normally move the focus to the chip; here the text must still have it.
  expect(document.activeElement).toBe(greeting(1));
  // By keys one comes there from the last text.
  dialog.getByRole("button", { name: "{name}" }).focus();
  // The first greeting was edited last, yet the text goes to the second, which stands right before
  // the chips, at its end.
  await userEvent.keyboard("{Enter}");
  expect(greeting(2).value).toBe("Bye{name}");
  // Had the focus stayed in the text, this Enter would add a line break. A second {name} shows
  // that the focus was back on the chip.
  await userEvent.keyboard("{Enter}");
  expect(greeting(2).value).toBe("Bye{name}{name}");
});

// The field may be empty while one is typing, but not once it is left.
test("a reward's level can be cleared and written anew", async () => {
  await show("levels", { enabled: true, settings: { roleRewards: [{ level: 5, roleId: "r1" }] } });
  const level = (await open("levels")).getByRole<HTMLInputElement>("spinbutton", { name: "Level" });
  await userEvent.clear(level);
  // If clearing had put the 5 back at once, the field would now say "520".
  await userEvent.type(level, "20");
  expect(level.value).toBe("20");
  await userEvent.clear(level);
  // Leaving the empty field brings back 20, the last number written, and not the 5 it began with.
  await userEvent.tab();
  expect(level.value).toBe("20");
});

test("a refusal leaves the switch as it was and says why", async () => {
  const engine = await show("helper", { enabled: false, settings: null });
  // Set after the first load, so just the switch is refused. The text looked for below differs
  // from "Full.", which shows that the words are chosen by the code limit_reached.
  engine.answers["PUT /v1/orgs/o1/official-bots/helper"] = new ApiError(403, "limit_reached", "Full.");
  await userEvent.click(await screen.findByRole("switch", { name: "helper on" }));
  await screen.findByText("This community is full, so the bot can't join it.");
  // Comes after the message has been found, when the refusal has been dealt with. One switch is on
  // the page, so it needs no name.
  expect(screen.getByRole("switch").getAttribute("aria-checked")).toBe("false");
});

test("a bot that can't be had shows what it would offer, locked", async () => {
  // The reason makes the bot unavailable in both answers, though this person may edit.
  await show("starboard", { enabled: false, settings: null }, { reason: "no stars left" });
  await screen.findByText("Unavailable · tap for details");
  const dialog = await open("starboard");
  dialog.getByText("starboard isn't available here: no stars left.");
  const stars = dialog.getByRole("combobox", { name: "Stars needed" });
  // The lock is on the fieldset around the controls, which disables them without each having to
  // know.
  expect(stars.closest("fieldset")?.disabled).toBe(true);
  // queryByRole gives null for a missing button, where getByRole would throw.
  expect(dialog.queryByRole("button", { name: "Save" })).toBeNull();
});

test("a bot that can't be had any more is locked as soon as the service says so", async () => {
  // Starts as available, so the window opens with a form that can be edited and saved.
  const engine = await show("starboard", { enabled: true, settings: null });
  const dialog = await open("starboard");
  const refusal = new ApiError(
    409,
    "official_bot_unavailable",
    "starboard isn't available here: no stars left.",
  );
  // From here the service refuses the save, and the catalog below gives the reason. The
  // community's own answer still says available, so the lock has to come from the reloaded
  // catalog.
  engine.answers["PUT /v1/orgs/o1/official-bots/starboard"] = refusal;
  const gone = { key: "starboard", name: "starboard", available: false, unavailableReason: "no stars left" };
  engine.answers["GET /v1/official-bots"] = { bots: [{ ...gone, ...words }] };
  // A change is needed first, so that there is something to save.
  await userEvent.selectOptions(dialog.getByRole("combobox", { name: "Stars needed" }), "7 stars");
  await userEvent.click(dialog.getByRole("button", { name: "Save" }));
  await dialog.findByText("starboard isn't available here: no stars left.");
  // Waits, because the reload after a refusal runs on its own and can end after the error is
  // shown.
  await waitFor(() => expect(dialog.queryByRole("button", { name: "Save" })).toBeNull());
  expect(dialog.getByRole("switch", { name: "starboard on" }).hasAttribute("disabled")).toBe(true);
});

test("whoever picks a log channel hears that others can read it, also where they haven't joined it", async () => {
  const engine = await show("logger", { enabled: true, settings: { channelId: "c1" } });
  const channel = makeConversation("c1", { type: "CHANNEL", orgId: "o1", name: "garden", kind: "PUBLIC" });
  const communities = { o1: { categories: [], channels: [channel] } };
  // The channel reaches the state after the card is rendered, and act lets React take it in before
  // the test goes on.
  act(() => engine.state.update((state) => ({ ...state, communities })));
  const dialog = await open("logger");
  // A pattern for the beginning of the text, so the rest of the sentence can change without
  // breaking the test.
  dialog.getByText(/^#garden isn't private/);
});

// Flipping the switch reloads the list beneath a form with unsaved text, and the form must not
// start over from the saved settings.
test("what was typed in a bot's window stays through the bot's switch, and isn't left without a question", async () => {
  await show("tickets", { enabled: false, settings: { maxOpenPerPerson: 1, panels: [] } });
  const dialog = await open("tickets");
  await userEvent.click(await dialog.findByRole("button", { name: "Add a panel" }));
  await userEvent.type(dialog.getByRole("textbox", { name: "Panel 1 name" }), "Help");
  await userEvent.click(dialog.getByRole("switch", { name: "tickets on" }));
  // Seen once the switch has gone through and the list is new, which is the moment when the draft
  // could be lost.
  await dialog.findByText("On");
  await userEvent.keyboard("{Escape}");
  // Escape must lead to a question and not close the window; staying then has to keep the typed
  // name.
  await userEvent.click(await screen.findByRole("button", { name: "Keep editing" }));
  expect(dialog.getByRole<HTMLInputElement>("textbox", { name: "Panel 1 name" }).value).toBe("Help");
});

test("somebody else's change leaves what one is just writing", async () => {
  const watch = {
    ...{ id: "w1", source: "@ada", youtubeChannelId: "UC1", creator: "Ada", channelId: "c1" },
    ...{ createdAt: 1, active: true },
  };
  const engine = await show("alerts", { enabled: true, settings: null });
  // Makes an answer for a given list of watches, so the two loads below differ in nothing else.
  const answer = (watches: object[]) => ({ watches, limit: 25, defaultMessage: "New!" });
  const route = "GET /v1/orgs/o1/official-bots/alerts/watches";
  engine.answers[route] = answer([watch]);
  const dialog = await open("alerts");
  // Looks the field up anew each time, so the last check reads the one on the page and not one
  // that React has replaced.
  const source = () =>
    dialog.findByRole<HTMLInputElement>("textbox", { name: "YouTube channel link or @handle" });
  await userEvent.type(await source(), "@ben");
  engine.answers[route] = answer([]);
  // A higher communitiesRev is how the app learns that something has changed elsewhere, and it
  // sets off the reload.
  act(() => engine.state.update((state) => ({ ...state, communitiesRev: performance.now() + 1 })));
  // Proves that the new, empty list has arrived. Without waiting for it, the check below could
  // pass before anything was reloaded.
  await dialog.findByText("YouTube channels · 0 of 25");
  expect((await source()).value).toBe("@ben");
});
