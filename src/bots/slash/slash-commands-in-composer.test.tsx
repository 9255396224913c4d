import { act, cleanup, screen } from "@testing-library/react";
import { expect, test, vi } from "vitest";
import { ApiError } from "../../application/api/api";
import { CHANGE_NOTICES } from "../../application/engine/connection/change-notices";
import { serverWith } from "../../community/testing/server";
import type { ComposerProps } from "../../conversation/composer/composer";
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
import { channelCommands } from "./channel-commands";

const option = { name: "sides", description: "How many", type: "number", required: false };
const commandOf = (botId: string, name = "roll") => {
  return { name, description: "Rolls", options: [option], botId, botUsername: botId, botDisplayName: botId };
};
const answers = { "GET /v1/orgs/o1/commands": { commands: [commandOf("dice"), commandOf("casino")] } };
const state = { server: { ...serverWith("bots"), attachmentMaxBytes: 1_000_000 } };

test("the command that was picked runs, and stays in its field where it can't", async () => {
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
  press("Escape");
  expect(screen.queryAllByRole("option")).toEqual([]);
  type("/ro");
  press("Enter");
  expect(field().value).toBe("/roll ");
  type("/roll sides:six");
  press("Enter");
  await vi.waitFor(() => expect(engine.state.get().notices).toHaveLength(1));
  type("/roll sides:6");
  press("Enter");
  await vi.waitFor(() => expect(engine.state.get().notices).toHaveLength(2));
  expect(field().value).toBe("/roll sides:6");
  await vi.waitFor(() => {
    press("Enter");
    expect(field().value).toBe("");
  });
  expect(engine.state.get().notices.map(({ text }) => text)).toEqual([
    "sides should be a number.",
    "casino isn't running right now.",
  ]);
  const asked = engine.requests.filter(({ route }) => route === "POST /v2/interactions");
  expect(asked.at(-1)?.body).toEqual({
    channelId: "c1",
    botId: "casino",
    command: "roll",
    options: { sides: 6 },
  });
  type("/shrug");
  press("Enter");
  await vi.waitFor(() => expect(sent(engine)).toMatchObject([{ text: "/shrug" }]));
});

const OFFLINE = new ApiError(0, "network", "Can't reach the server.");
const WITH_BOT = { ...CHANNEL, members: [makeUser("me"), makeUser("dice", { bot: true })], memberCount: 2 };
const LIST = "GET /v1/orgs/o1/commands";
const UNKNOWN =
  "/roll may be meant for a bot, and the list of commands can't be loaded. Send it again in a moment.";
const GONE = "/roll isn't there any more. Send it again to post it for everybody.";
const NOT_HERE = "Commands run in the channel itself, not in a thread or with files.";

interface Road {
  list?: unknown;
  /** What the service says of the list after "/" was typed once. */
  later?: unknown;
  /** The bot goes before the command comes to it. */
  isLeaving?: boolean;
  /** False where the app hasn't heard yet what the service offers. */
  knowsService?: boolean;
  props?: Partial<ComposerProps>;
  told: string;
}

test.each<[string, Road]>([
  ["the list can't be loaded", { list: OFFLINE, told: UNKNOWN }],
  ["nor what the service offers, as after a restart", { list: OFFLINE, knowsService: false, told: UNKNOWN }],
  ["the connection goes after the list has come", { later: OFFLINE, told: "Can't reach the server." }],
  ["its bot has just gone", { later: { commands: [] }, told: GONE }],
  ["its bot goes while it is sent", { isLeaving: true, told: GONE }],
  ["it is typed in a thread", { props: { threadRoot: "m1" }, told: NOT_HERE }],
  ["a thread can't know it", { list: OFFLINE, props: { threadRoot: "m1" }, told: UNKNOWN }],
  ["a file goes with it", { props: { dropped: [new File(["1"], "dice.txt")] }, told: NOT_HERE }],
])("nobody else reads a command when %s", async (_road, road) => {
  const { list = answers[LIST], later, isLeaving, knowsService = true, props, told } = road;
  const engine = await openComposer(WITH_BOT, {
    state: knowsService ? state : {},
    answers: { [LIST]: list, "POST /v2/interactions": OFFLINE },
    props,
  });
  if (later) {
    type("/");
    await screen.findAllByRole("option");
    type("");
    engine.answers[LIST] = later;
    await channelCommands(engine).refresh("c1");
  }
  if (isLeaving) {
    engine.answers["POST /v2/interactions"] = () => {
      engine.answers[LIST] = { commands: [] };
      return new ApiError(404, "command_gone", "Gone.");
    };
  }
  if (props?.dropped) await screen.findByRole("button", { name: "Remove dice.txt" });
  type("/roll sides:6");
  press("Enter");
  await vi.waitFor(() => expect(engine.state.get().notices.map(({ text }) => text)).toEqual([told]));
  expect(field().value).toBe("/roll sides:6");
  expect(sent(engine)).toEqual([]);
  if (told !== GONE) return;
  press("Enter");
  await vi.waitFor(() => expect(sent(engine)).toMatchObject([{ text: "/roll sides:6" }]));
});

test("a command that is sent while the list still loads waits for it, and a text without a bot for nothing", async () => {
  let answerList = (_answer: object) => {};
  const list = new Promise((resolve) => {
    answerList = resolve;
  });
  const engine = await openComposer(WITH_BOT, {
    state,
    answers: { [LIST]: () => list, "POST /v2/interactions": {} },
  });
  type("/roll");
  press("Enter");
  type("/etc/hosts is a file");
  press("Enter");
  await vi.waitFor(() => expect(engine.requests.map(({ route }) => route)).toContain(`${LIST}?channelId=c1`));
  expect(sent(engine)).toEqual([]);
  answerList(answers[LIST]);
  await vi.waitFor(() => expect(sent(engine)).toMatchObject([{ text: "/etc/hosts is a file" }]));
  expect(engine.requests.filter(({ route }) => route === "POST /v2/interactions")).toHaveLength(1);
  cleanup();

  const alone = await openComposer(CHANNEL, { state, answers: { [LIST]: OFFLINE } });
  type("/shrug");
  press("Enter");
  await vi.waitFor(() => expect(sent(alone)).toMatchObject([{ text: "/shrug" }]));
});

test("private answers stand there until they are dismissed", async () => {
  const engine = await makeEngine({ areas: [CHANGE_NOTICES], state: { users: byId(makeUser("dice")) } });
  await renderSignedIn(<BotRepliesList conversationId="c1" />, engine);
  const reply = { t: "interaction.reply", conversationId: "c1", command: "roll", at: 1 } as const;
  await act(async () => {
    for (const [interactionId, botId] of [
      ["1", "dice"],
      ["2", "gone"],
    ] as const) {
      await engine.receive({ ...reply, interactionId, botId, content: "**4**" });
    }
  });
  const [first, second] = screen.getAllByRole("listitem");
  expect(first?.textContent).toContain("answered /roll**4**");
  expect(second?.textContent).toContain("A bot");
  act(() => screen.getAllByRole("button", { name: "Dismiss" })[0]?.click());
  expect(screen.getAllByRole("listitem")).toEqual([second]);
});
