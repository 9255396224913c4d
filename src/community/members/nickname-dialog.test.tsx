/*
 * Checks that pressing Save after a failed lookup closes the dialog without sending a nickname.
 */
import { screen } from "@testing-library/react";
import userEvent from "@testing-library/user-event";
import { expect, it, vi } from "vitest";
import { ApiError } from "../../application/api/api";
import { renderSignedIn } from "../../testing/signed-in";
import NicknameDialog from "./nickname-dialog";

it("takes no nickname away that it couldn't look up", async () => {
  const onClose = vi.fn();
  // No nickname is passed in, so the dialog has to ask for the members, and that request fails.
  const { requests } = await renderSignedIn(<NicknameDialog orgId="o1" userId="me" onClose={onClose} />, {
    answers: { "GET /v1/orgs/o1/members": new ApiError(503, "down", "The server had a problem.") },
  });
  await screen.findByText("The server had a problem.");
  await userEvent.click(screen.getByRole("button", { name: "Save" }));
  await vi.waitFor(() => expect(onClose).toHaveBeenCalled());
  // An empty nickname sent here would have removed the stored one.
  expect(requests.filter(({ route }) => route.startsWith("PUT"))).toEqual([]);
});
