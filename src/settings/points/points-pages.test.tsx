/*
 * Renders the Embers and leaderboards pages as a signed-in person and checks what can be seen and
 * pressed, with prepared answers in the place of the service. Each answer is keyed by method and
 * route, and openEmbers puts a test's own answers over the common POINTS. Because it waits until
 * the first points are on screen, a test can then change engine.answers and so decide what the
 * next load gets. Sent requests are read back from engine.requests. The rule for a counted visit
 * is tested directly, without a page.
 */
import { screen, within } from "@testing-library/react";
import userEvent from "@testing-library/user-event";
import { expect, it, vi } from "vitest";
import { DAY_MS } from "../../../contract/time/durations";
import { ApiError } from "../../application/api/api";
import { renderSignedIn } from "../../testing/signed-in";
import EmbersPage from "./embers-page";
import LeaderboardsPage from "./leaderboards-page";
import { isVisitCounted } from "./ways-to-earn";

/**
 * The numbers sit on edges: the balance covers the next level, the streak is one day past a full
 * week, and a quest has more progress than its goal. The kinds "weekly" and "gift" aren't among
 * those the record knows, so the whole answer must still be readable with them in it.
 */
const POINTS = {
  balance: 160,
  earnedToday: 0,
  earnedTotal: 160,
  level: 1,
  nextLevelCost: 150,
  streak: 8,
  chatMinutesToday: 1,
  chatPointsToday: 0,
  chatDailyCap: 50,
  earning: true,
  resetsAt: Date.now() + DAY_MS,
  quests: [
    { id: "daily-reactions", kind: "daily", reward: 10, progress: 5, goal: 3, state: "open" },
    { id: "bio", kind: "once", reward: 20, progress: 1, goal: 1, state: "claimed" },
    { id: "pronouns", kind: "once", reward: 10, progress: 1, goal: 1, state: "open" },
    { id: "friend", kind: "once", reward: 30, progress: 0, goal: 1, state: "open" },
    { id: "new", kind: "weekly", reward: 20, progress: 1, goal: 1, state: "claimed" },
  ],
  invites: { pending: 0, credited: 0, creditedThisMonth: 0, monthlyLimit: 10 },
  history: [{ kind: "gift", amount: 5, detail: null, at: 1 }],
};
/**
 * Looks the button up anew at each call, so a second press uses the one that is on the page by
 * then.
 */
const levelUp = () => userEvent.click(screen.getByRole("button", { name: "Level up" }));

async function openEmbers(answers: object) {
  const engine = await renderSignedIn(<EmbersPage title="Embers" />, {
    state: { server: { features: ["points"] } as never },
    answers: { "GET /v2/points": POINTS, ...answers },
  });
  // Without this wait, a test that changes the answers next could change the first load too.
  await screen.findByRole("heading", { name: "Level 1" });
  return engine;
}

it("marks a quest as done once it is rewarded, counts all that are finished, and knows only its own kinds", async () => {
  await openEmbers({});
  // The reactions quest has 5 of 3 and must read "3 of 3". Other list items on the page are
  // allowed.
  expect(screen.getAllByRole("listitem").map(({ textContent }) => textContent)).toEqual(
    expect.arrayContaining([
      expect.stringMatching(/React to 3 messages.*3 of 3$/),
      expect.stringMatching(/About me.*Done$/),
    ]),
  );
  // Of the three one-time quests, "bio" is claimed and "pronouns" is at 1 of 1 though still open;
  // "friend" is at 0. The "weekly" one is in neither number.
  screen.getByText("2 of 3 done");
  screen.getByRole("img", { name: "8-day streak" });
});

it("takes no second level for who presses on before the first one shows", async () => {
  const engine = await openEmbers({ "POST /v2/points/level-up": { level: 2 } });
  // From here on loading the points fails, so the page can't learn the new balance or level from
  // them after the level-up.
  engine.answers["GET /v2/points"] = new ApiError(503, "busy", "Come back later.");
  await levelUp();
  await screen.findByText("A brighter chapter. You're level 2 now.");
  await levelUp();
  // The second press must send nothing: with the old points of 160 against 150, another level
  // would still look affordable.
  expect(engine.requests.filter(({ route }) => route.startsWith("POST"))).toHaveLength(1);
});

it("says why a level was refused, and what there is now", async () => {
  const details = { cost: 150, balance: 120 };
  // The code and both numbers in the details are what levelUpErrorText needs for its own sentence;
  // otherwise the bare "No." would show.
  const engine = await openEmbers({
    "POST /v2/points/level-up": new ApiError(409, "not_enough_points", "No.", { details }),
  });
  // The page first showed 160. Only a fresh load after the refusal can bring 120, and with it the
  // missing 150 - 120 = 30.
  engine.answers["GET /v2/points"] = { ...POINTS, balance: 120 };
  await levelUp();
  await screen.findByText("The next level costs 150 Embers and you have 120.");
  await screen.findByText("30 Embers to level 2");
});

it("counts a visit from the very beginning of the day", () => {
  const visitAt = (at: number) => [{ kind: "visit" as const, amount: 5, detail: null, at }];
  const resetsAt = 10 * DAY_MS;
  // The day that ends at 10 days began at 9. That very millisecond belongs to it, and the one
  // before belongs to yesterday.
  expect(isVisitCounted({ resetsAt, history: visitAt(9 * DAY_MS) })).toBe(true);
  expect(isVisitCounted({ resetsAt, history: visitAt(9 * DAY_MS - 1) })).toBe(false);
});

/**
 * The value falls as the rank grows, so rank 1 has 9 and reads "Level 9". The name is also the id,
 * which is what the opened profile is checked against.
 */
const entry = (rank: number, name: string) => ({
  rank,
  value: 10 - rank,
  user: {
    id: name,
    username: name,
    displayName: name,
    avatarColor: 1,
    photoRev: null,
    avatarMedia: null,
    decoration: null,
  },
});
const board = (metric: string, entries: object[]) => {
  return { metric, period: "all", scope: "vantro", generatedAt: 1, total: entries.length, entries, me: null };
};

it("shows a leaderboard under its own name alone, with three on the podium", async () => {
  // Ties share a rank and the next one is skipped: 1, 1, 3, 4, 4. The podium therefore shows two
  // firsts and no second, and the list shows 4 twice.
  const ranked = [entry(1, "Ada"), entry(1, "Ben"), entry(3, "Cat"), entry(4, "Dan"), entry(4, "Eve")];
  // Holds the promise's resolve function, so the test itself decides when the second board
  // arrives. A promise runs its callback at once, so this is set before it is used.
  let answerLater = (_board: object) => {};
  const later = new Promise<object>((resolve) => {
    answerLater = resolve;
  });
  const engine = await renderSignedIn(<LeaderboardsPage title="Leaderboards" />, {
    answers: {
      "GET /v2/leaderboards": ({ route }: { route: string }) =>
        route.endsWith("=level") ? board("level", ranked) : later,
    },
  });
  const podium = await screen.findByRole("region", { name: "Top three people" });
  expect(
    within(podium)
      .getAllByRole("img", { name: /^Rank/ })
      .map((medal) => medal.getAttribute("aria-label")),
  ).toEqual(["Rank 1", "Rank 1", "Rank 3"]);
  expect(within(screen.getByRole("list", { name: "Ranked people" })).getAllByText("4")).toHaveLength(2);
  const opened = vi.fn();
  // The listener goes after one event, so it doesn't stay on the window for later tests.
  window.addEventListener("vantro:open-profile", opened, { once: true });
  await userEvent.click(screen.getByRole("button", { name: "Rank 1, Ada, Level 9" }));
  expect(opened.mock.calls[0]?.[0].detail).toMatchObject({ userId: "Ada", name: "Ada" });

  await userEvent.click(screen.getByRole("tab", { name: "Voice" }));
  // The voice board hasn't been answered yet, so the old people must be gone at once and not stand
  // under the new tab's name.
  expect(screen.queryByText("Ada")).toBeNull();
  screen.getByText("Gathering the glow…");
  answerLater(board("voice", []));
  await screen.findByText("Be part of the first glow");
  expect(screen.queryByRole("button", { name: "Explore Embers" })).toBeNull();
  // One request for each of the two boards that were opened, and none besides.
  expect(engine.requests).toHaveLength(2);
});
