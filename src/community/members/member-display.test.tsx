/*
 * Renders two components that ask for the display data of one community and checks that they share
 * a single request. Invalidating the data must then bring a second request and put the new
 * nickname in both.
 */
import { act, screen } from "@testing-library/react";
import { expect, it, vi } from "vitest";
import { makeOrg, makeUser } from "../../testing/records";
import { renderSignedIn } from "../../testing/signed-in";
import { invalidateMemberDisplay, useCommunityMemberDisplay } from "./member-display";

function Names() {
  const { nicknames, bots } = useCommunityMemberDisplay("o1");
  return <p>{[...nicknames.values(), ...bots.map(({ id }) => id)].join(" ") || "none"}</p>;
}

it("fetches the members once for all who ask, and again when the user has changed them", async () => {
  // Ben's nickname is blank once trimmed, so he is left out. Ada counts by nickname and Pip as a
  // bot, which gives "Duchess pip".
  const members = [
    { ...makeUser("ada"), nickname: "Duchess" },
    { ...makeUser("ben"), nickname: "  " },
    { ...makeUser("pip"), bot: true },
  ];
  const engine = await renderSignedIn(
    <>
      <Names />
      <Names />
    </>,
    { state: { orgs: [makeOrg("o1")] }, answers: { "GET /v1/orgs/o1/members": () => ({ members }) } },
  );
  expect(await screen.findAllByText("Duchess pip")).toHaveLength(2);
  expect(engine.requests).toHaveLength(1);
  // The answer reads this same array, so the next request returns the new entry.
  members[0] = { ...makeUser("ada"), nickname: "Countess" };
  act(() => invalidateMemberDisplay(engine, "o1"));
  expect(await screen.findAllByText("Countess pip")).toHaveLength(2);
  await vi.waitFor(() => expect(engine.requests).toHaveLength(2));
});
