/*
 * Runs bot commands through the real composer field, from the first slash to the request or
 * message that results, and then shows the bots' private answers. The composer tests type and
 * press keys, and compare what the engine was asked with what was sent as a message. The service's
 * answers are prepared per route, some as lists that are used up and one as a promise that the
 * test resolves by hand. The last test feeds the engine events instead and looks at the list over
 * the field.
 */
import { act, cleanup, screen } from "@testing-library/react";
import { expect, test, vi } from "vitest";
import { ApiError } from "../../application/api/api";
import { CHANGE_NOTICES } from "../../application/engine/connection/change-notices";
import { serverWith } from "../../community/testing/server";
import {
  CHANNEL,
  field,
  openComposer,
  press,
  sent,
  type,
} from "../../conversation/composer/testing/composer-page";
import { makeEngine } from "../../testing/engine";
import { byId, makeUser } from "../../testing/records";
import { renderSignedIn } from "../../testing/signed-in";
import { BotRepliesList } from "./bot-replies-list";

/**
 * Optional, so that a bare "/roll" can run, and a number, so that "six" can be refused.
 */
const option = { name: "sides", description: "How many", type: "number", required: false };
const commandOf = (botId: string, name = "roll") => {
  return { name, description: "Rolls", options: [option], botId, botUsername: botId, botDisplayName: botId };
};
/**
 * Both bots offer "roll", and dice comes first here, so casino leading the suggestions proves that
 * they are sorted.
 */
const answers = { "GET /v1/orgs/o1/commands": { commands: [commandOf("dice"), commandOf("casino")] } };
const state = { server: { ...serverWith("bots"), attachmentMaxBytes: 1_000_000 } };

test("the command that was picked runs, and stays in its field where it can't", async () => {
  // One outcome for each request: a refusal, then a success. A command that is refused before it
  // is sent uses up neither.
  const outcomes = [new ApiError(409, "bot_away", "casino isn't running right now."), {}];
  const engine = await openComposer(CHANNEL, {
    state,
    answers: { ...answers, "POST /v2/interactions": () => outcomes.shift() },
  });
  type("/r");
  // By name, and then by the names of the bots.
  const [first] = await screen.findAllByRole("option");
  expect([first?.textContent, field().getAttribute("aria-activedescendant")]).toEqual([
    "/roll [sides:]Rollscasino",
    first?.id,
  ]);
  // Escape closes the suggestions for the text as it stands; typing on brings them back.
  press("Escape");
  expect(screen.queryAllByRole("option")).toEqual([]);
  type("/ro");
  // With the suggestions open, Enter picks the first, casino's, instead of sending. The optional
  // "sides" isn't filled in.
  press("Enter");
  expect(field().value).toBe("/roll ");
  // This fails on the option's type, before any request, and gives the first notice.
  type("/roll sides:six");
  press("Enter");
  await vi.waitFor(() => expect(engine.state.get().notices).toHaveLength(1));
  // This one reaches the service, which refuses it with the 409. The text stays in the field to be
  // sent again.
  type("/roll sides:6");
  press("Enter");
  await vi.waitFor(() => expect(engine.state.get().notices).toHaveLength(2));
  expect(field().value).toBe("/roll sides:6");
  // The press is repeated until the field empties, since the notice alone doesn't tell that the
  // composer is ready for another Enter.
  await vi.waitFor(() => {
    press("Enter");
    expect(field().value).toBe("");
  });
  expect(engine.state.get().notices.map(({ text }) => text)).toEqual([
    "sides should be a number.",
    "casino isn't running right now.",
  ]);
  // Both bots know "roll", so casino here shows that the earlier pick is remembered after the text
  // was edited.
  const asked = engine.requests.filter(({ route }) => route === "POST /v2/interactions");
  expect(asked.at(-1)?.body).toEqual({
    channelId: "c1",
    botId: "casino",
    command: "roll",
    options: { sides: 6 },
  });
  // No bot offers this name, so the text goes out as an ordinary message.
  type("/shrug");
  press("Enter");
  await vi.waitFor(() => expect(sent(engine)).toMatchObject([{ text: "/shrug" }]));
});

const LIST = "GET /v1/orgs/o1/commands";

test("a command that is sent while the list still loads waits for it, and without a list it is a message", async () => {
  // Keeps the list of commands open until the test answers it, so that both texts are sent before
  // anyone knows what is a command.
  let answerList = (_answer: object) => {};
  const list = new Promise((resolve) => {
    answerList = resolve;
  });
  const engine = await openComposer(CHANNEL, {
    state,
    answers: { [LIST]: () => list, "POST /v2/interactions": {} },
  });
  type("/roll");
  press("Enter");
  type("/etc/hosts is a file");
  press("Enter");
  await vi.waitFor(() => expect(engine.requests.map(({ route }) => route)).toContain(`${LIST}?channelId=c1`));
  // Neither text may go out as a message yet: "/roll" would then be posted for everybody to read.
  expect(sent(engine)).toEqual([]);
  answerList(answers[LIST]);
  await vi.waitFor(() => expect(sent(engine)).toMatchObject([{ text: "/etc/hosts is a file" }]));
  // With the list there, "/roll" became one request to a bot although two offer it, and only the
  // path became a message.
  expect(engine.requests.filter(({ route }) => route === "POST /v2/interactions")).toHaveLength(1);
  // Takes the first composer away, so that field() finds the one opened next.
  cleanup();

  // A list that can't be had must not hold messages back.
  const unserved = new ApiError(503, "down", "Down.");
  const alone = await openComposer(CHANNEL, { state, answers: { [LIST]: unserved } });
  type("/shrug");
  press("Enter");
  await vi.waitFor(() => expect(sent(alone)).toMatchObject([{ text: "/shrug" }]));
});

test("private answers stand there until they are dismissed", async () => {
  // The engine gets the area that takes in the replies, and knows only one of the two bots by
  // name.
  const engine = await makeEngine({ areas: [CHANGE_NOTICES], state: { users: byId(makeUser("dice")) } });
  await renderSignedIn(<BotRepliesList conversationId="c1" />, engine);
  const reply = { t: "interaction.reply", conversationId: "c1", command: "roll", at: 1 } as const;
  // Receiving changes state that the rendered list reads, so it happens within act and the rows
  // are there right after.
  await act(async () => {
    for (const [interactionId, botId] of [
      ["1", "dice"],
      ["2", "gone"],
    ] as const) {
      await engine.receive({ ...reply, interactionId, botId, content: "**4**" });
    }
  });
  const [first, second] = screen.getAllByRole("listitem");
  // The asterisks are still there: a bot's answer is shown as plain text.
  expect(first?.textContent).toContain("answered /roll**4**");
  expect(second?.textContent).toContain("A bot");
  act(() => screen.getAllByRole("button", { name: "Dismiss" })[0]?.click());
  expect(screen.getAllByRole("listitem")).toEqual([second]);
});
