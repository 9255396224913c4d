import { expect, test } from "vitest";
import {
  buildLobbyPatch,
  type LobbyDraft,
  listLobbyChanges,
  moveLobbySection,
  newFaqRow,
  newLobbyButton,
  toggleListValue,
  updateLobbySection,
  validateLobbyDraft,
} from "./lobby-draft";

const SAVED: LobbyDraft = {
  enabled: true,
  tagline: null,
  buttons: [],
  about: "Pots",
  mainChannelIds: [],
  faq: [{ id: "faq_1", question: "Who?", answer: "You" }],
  showWhoRunsIt: true,
  sections: [
    { key: "about", shown: true, column: "main" },
    { key: "who_runs_it", shown: true, column: "side" },
    { key: "links", shown: true, column: "side" },
  ],
  leaderboards: ["levels"],
  layout: "classic",
  accent: "auto",
  background: "glow",
  cards: "filled",
  font: "default",
  bannerHeight: "normal",
  title: "left",
};
const button = (more: object) => ({ ...newLobbyButton(), ...more });

test.each<[string, Partial<LobbyDraft>, object | null]>([
  ["blanks alone", { tagline: "  ", about: "Pots ", buttons: [button({ url: " " })] }, null],
  ["an empty question", { faq: [...SAVED.faq, newFaqRow()] }, null],
  ["a new look", { font: "serif", accent: "#22d3ee" }, { look: { font: "serif", accent: "#22d3ee" } }],
  ["a text that is gone", { about: "" }, { about: null }],
  [
    "a question without an id of the service's",
    { faq: [{ ...newFaqRow(), question: "How?", answer: "So " }, ...SAVED.faq] },
    { faq: [{ question: "How?", answer: "So" }, ...SAVED.faq] },
  ],
  [
    "buttons, of which each has one way to go",
    {
      buttons: [
        button({ label: "A", url: "https://a.example", channelId: "c" }),
        button({ label: "B", url: "https://b.example" }),
      ],
    },
    {
      buttons: [
        { label: "A", channelId: "c" },
        { label: "B", url: "https://b.example" },
      ],
    },
  ],
])("sends %s", (_, changes, sent) => {
  const draft = { ...SAVED, ...changes };
  expect(buildLobbyPatch(SAVED, draft, 7)).toEqual({ rev: 7, ...sent });
  expect(listLobbyChanges(SAVED, draft).length > 0).toBe(sent !== null);
});

test.each<[Partial<LobbyDraft>, string | null]>([
  [{}, null],
  [{ tagline: "x".repeat(121) }, "Keep the tagline to 120 characters."],
  [{ buttons: [button({}), button({ url: "https://a.example" })] }, "Button 1 needs a label."],
  [{ buttons: [button({ label: "A" })] }, "Button 1 needs a link or a channel."],
  [{ buttons: [button({ label: "A", url: "https://" })] }, "Button 1's link must start with https://"],
  [{ buttons: [button({ label: "A", url: "HTTPS://a.example" })] }, null],
  [{ buttons: [button({ label: "A", url: "http://a.example", channelId: "c" })] }, null],
  [{ faq: [{ id: "1", question: "Who?", answer: " " }] }, "Question 1 needs both a question and an answer."],
  [{ leaderboards: [], about: "x".repeat(2001) }, "Keep the about text to 2000 characters."],
  [{ leaderboards: [] }, "Keep at least one leaderboard."],
])("says of %j: %s", (changes, problem) => {
  expect(validateLobbyDraft({ ...SAVED, ...changes })).toBe(problem);
});

test("a moved card goes into the column of its neighbour", () => {
  const moved = moveLobbySection(SAVED.sections, "about", "who_runs_it", "after");
  expect(moved.map(({ key, column }) => `${key} ${column}`)).toEqual([
    "who_runs_it side",
    "about side",
    "links side",
  ]);
  expect(moveLobbySection(SAVED.sections, "about", "about", "before")).toEqual(SAVED.sections);
  expect(moveLobbySection(SAVED.sections, "about", "faq", "before")).toEqual(SAVED.sections);
});

test("a list keeps its last value", () => {
  expect([toggleListValue(["a"], "a"), toggleListValue(["a"], "b")]).toEqual([["a"], ["a", "b"]]);
});

test("hiding who runs it is the same in both places that offer it", () => {
  const { sections, showWhoRunsIt } = updateLobbySection(SAVED, "who_runs_it", { shown: false });
  expect([sections[1]?.shown, showWhoRunsIt]).toEqual([false, false]);
  expect(updateLobbySection(SAVED, "links", { shown: false }).showWhoRunsIt).toBe(true);
});
