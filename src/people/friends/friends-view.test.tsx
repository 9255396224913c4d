import { act, screen } from "@testing-library/react";
import { expect, it } from "vitest";
import { ApiError } from "../../application/api/api";
import { renderSignedIn } from "../../testing/signed-in";
import FriendsView from "./friends-view";

it("fills a page that was opened without a connection as soon as there is one", async () => {
  const { state, answers } = await renderSignedIn(<FriendsView />, {
    state: { connection: "offline", server: { features: ["connections"] } as never },
    answers: { "GET /v1/connections": new ApiError(0, "offline", "Can't reach the server.") },
  });
  await screen.findByRole("button", { name: "Try again" });
  answers["GET /v1/connections"] = { connected: [], incoming: [], outgoing: [] };
  act(() => state.update((current) => ({ ...current, connection: "online" })));
  expect(await screen.findByText("Nobody's online right now.")).toBeDefined();
});
