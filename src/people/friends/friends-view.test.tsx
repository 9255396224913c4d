/*
 * Runs the whole friends' page against prepared server answers: recovering from a failed load,
 * searching, adding by username and finding one's own username. The answers object can be changed
 * during a test, so the same request can fail first and succeed later. Each test waits for
 * something on the page before it goes on, because the list arrives after the first render.
 */
import { act, screen } from "@testing-library/react";
import userEvent from "@testing-library/user-event";
import { expect, it } from "vitest";
import { ApiError } from "../../application/api/api";
import { makeUser } from "../../testing/records";
import { renderSignedIn } from "../../testing/signed-in";
import FriendsView from "./friends-view";

it("fills a page that was opened without a connection as soon as there is one", async () => {
  const { state, answers } = await renderSignedIn(<FriendsView />, {
    state: { connection: "offline", server: { features: ["connections"] } as never },
    answers: { "GET /v1/connections": new ApiError(0, "offline", "Can't reach the server.") },
  });
  // Waits until the first fetch has failed. Otherwise the new answer below could serve that fetch,
  // and the recovery wouldn't be tested.
  await screen.findByRole("button", { name: "Try again" });
  answers["GET /v1/connections"] = { connected: [], incoming: [], outgoing: [] };
  // The button isn't pressed: the change of the connection alone has to bring the list.
  act(() => state.update((current) => ({ ...current, connection: "online" })));
  expect(await screen.findByText(/^No friends yet\./)).toBeDefined();
});

it("doesn't tell somebody with friends that they have none when a search finds nobody", async () => {
  const list = { connected: [makeUser("ada")], incoming: [], outgoing: [] };
  await renderSignedIn(<FriendsView />, {
    state: { server: { features: ["connections"] } as never },
    answers: { "GET /v1/connections": list },
  });
  // Ada is connected but not online, so the first tab is empty for another reason than having no
  // friends.
  await screen.findByText("Nobody's online right now.");
  await userEvent.click(screen.getByRole("tab", { name: "All" }));
  // Makes sure that her row is there before the search takes it away.
  await screen.findByRole("button", { name: "Message Ada" });
  await userEvent.type(screen.getByRole("searchbox"), "zoe");
  // The heading and the empty text are separate elements, so their words meet without a space.
  expect(screen.getByRole("tabpanel").textContent).toBe("All friends — 0No one matches.");
});

it("leaves a name that nobody has in its field, to be corrected", async () => {
  // Only the request to add fails. The list itself loads, so the error on the page belongs to the
  // form.
  const { answers } = await renderSignedIn(<FriendsView />, {
    state: { server: { features: ["connections"] } as never },
    answers: {
      "GET /v1/connections": { connected: [], incoming: [], outgoing: [] },
      "POST /v1/connections": new ApiError(404, "not_found", "Nobody has this username."),
    },
  });
  await userEvent.click(await screen.findByRole("button", { name: "Add Friend" }));
  const field = screen.getByLabelText("Username");
  await userEvent.type(field, "halvick");
  await userEvent.click(screen.getByRole("button", { name: "Send Friend Request" }));
  await screen.findByText("Nobody has this username.");
  expect(field).toHaveProperty("value", "halvick");
  // The focus is back in the field after the click on the button, which lets the keys below go
  // there without another click.
  expect(document.activeElement).toBe(field);
  answers["POST /v1/connections"] = { state: "pending" };
  // Two steps back turn "halvick" into "halvi", and the k makes it "halvik". Enter sends the form
  // this time instead of the button.
  await userEvent.keyboard("{Backspace}{Backspace}k{Enter}");
  await screen.findByText(/^Friend request sent to @halvik\./);
  // The field is emptied after a success, unlike after the refusal above.
  expect(field).toHaveProperty("value", "");
});

it("tells people where they add friends by which name these find them", async () => {
  await renderSignedIn(<FriendsView />, {
    state: { server: { features: ["connections"] } as never, me: makeUser("user7") as never },
    answers: { "GET /v1/connections": { connected: [], incoming: [], outgoing: [] } },
  });
  await userEvent.click(await screen.findByRole("button", { name: "Add Friend" }));
  expect(screen.getByText(/^Others add you as/).textContent).toContain("@user7");
  // Leaves the page for the account settings, which shows in the path of the location.
  await userEvent.click(screen.getByRole("button", { name: "Change your username" }));
  expect(location.pathname).toBe("/settings/account");
});
