/*
 * Runs the lobby calls against a test engine whose answers are keyed by method and path, and can
 * be swapped between calls. An ApiError set as an answer makes the call fail with it. The three
 * tests follow the data both ways: a settings document read through its contract, writes that are
 * refused or accepted, and a feed token turned into an address.
 */
import { expect, test, vi } from "vitest";
import { makeEngine } from "../../testing/engine";
import { ApiError } from "./api";
import {
  applyLobbyTemplate,
  createLobbyFeed,
  fetchLobbySettings,
  LobbyStale,
  lobbyFeedUrl,
  saveLobbySettings,
} from "./lobby-api";

const settings = (given: object = {}) => ({ enabled: true, look: {}, sections: [], ...given });
const document = (given?: object) => ({ settings: settings(given), rev: 3, canEdit: true });

test("a lobby that a newer service describes still reads", async () => {
  const section = (key: string, column = "main") => ({ key, shown: true, column });
  // The values are chosen so that each falls back in its own way: "cube" becomes "classic", null
  // cards become "filled", the column "top" becomes "main", and "hologram" and the second "faq"
  // are dropped.
  const sent = document({
    look: { layout: "cube", accent: "#AABBCC", font: "serif", cards: null },
    sections: [section("faq", "side"), section("hologram"), section("about", "top"), section("faq")],
    leaderboards: ["longest_name", "levels"],
  });
  const engine = await makeEngine({ answers: { "GET /v1/orgs/org/lobby/settings": sent } });
  const { settings: read, feed } = await fetchLobbySettings(engine, "org");
  expect(feed).toBeNull();
  expect(read).toMatchObject({
    look: { layout: "classic", accent: "#aabbcc", font: "serif", cards: "filled", title: "left" },
    sections: [section("faq", "side"), section("about")],
    leaderboards: ["levels"],
    showWhoRunsIt: true,
  });
});

test("a template that came second says so, and only what is saved loads the communities again", async () => {
  const engine = await makeEngine();
  const stale = new ApiError(409, "lobby_stale", "Stale");
  const refreshes = () => engine.requests.filter(({ route }) => route === "GET /v1/orgs").length;
  engine.answers["POST /v1/orgs/org/lobby/template"] = stale;
  await expect(applyLobbyTemplate(engine, "org", "study", 3)).rejects.toThrow(LobbyStale);
  engine.answers["PUT /v1/orgs/org/lobby/settings"] = stale;
  // Saving passes the very same error object on, while the template call above turns it into a
  // LobbyStale.
  await expect(saveLobbySettings(engine, "org", { rev: 3 })).rejects.toBe(stale);
  expect(refreshes()).toBe(0);
  engine.answers["PUT /v1/orgs/org/lobby/settings"] = document();
  expect((await saveLobbySettings(engine, "org", { rev: 3 })).rev).toBe(3);
  // The save doesn't wait for the refresh, so the request may come after its answer and has to be
  // polled for.
  await vi.waitFor(() => expect(refreshes()).toBe(1));
});

test("the feed's address is that of the service", async () => {
  const feed = { createdAt: 1, lastPostAt: null };
  const answer = { token: "secret/token", feed };
  const engine = await makeEngine({ answers: { "POST /v1/orgs/org/lobby/feed": answer } });
  const url = `${location.origin}/v1/lobby-feed/secret%2Ftoken`;
  expect(await createLobbyFeed(engine, "org")).toEqual({ url, feed });
  expect(lobbyFeedUrl("https://api.test//", "token")).toBe("https://api.test/v1/lobby-feed/token");
});
