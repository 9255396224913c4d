import { act, screen } from "@testing-library/react";
import { expect, it, vi } from "vitest";
import { makeUser } from "../testing/records";
import { renderSignedIn } from "../testing/signed-in";
import { invalidateMemberDisplay, useCommunityMemberDisplay } from "./member-display";

function Names() {
  const { nicknames, bots } = useCommunityMemberDisplay("o1");
  return <p>{[...nicknames.values(), ...bots.map(({ id }) => id)].join(" ") || "none"}</p>;
}

it("fetches the members once for all who ask, and again when a nickname has changed", async () => {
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
    { answers: { "GET /v1/orgs/o1/members": () => ({ members }) } },
  );
  expect(await screen.findAllByText("Duchess pip")).toHaveLength(2);
  expect(engine.requests).toHaveLength(1);
  members[0] = { ...makeUser("ada"), nickname: "Countess" };
  act(() => invalidateMemberDisplay(engine, "o1"));
  expect(await screen.findAllByText("Countess pip")).toHaveLength(2);
  await vi.waitFor(() => expect(engine.requests).toHaveLength(2));
});
