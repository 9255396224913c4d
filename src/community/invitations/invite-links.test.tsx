import { screen } from "@testing-library/react";
import { userEvent } from "@testing-library/user-event";
import { expect, test } from "vitest";
import { renderSignedIn } from "../../testing/signed-in";
import { QuickInviteBox } from "./invite-links";

test("a quick link is made under the usual terms, and made anew under others", async () => {
  const press = (name: string) => userEvent.click(screen.getByRole("button", { name }));
  const { requests } = await renderSignedIn(<QuickInviteBox orgId="o1" />, {
    answers: {
      "POST /v1/orgs/o1/invites": ({ body }: { body: object }) => ({
        invite: { id: "i1", code: "ABCD-EFGH-JKMN", role: "MEMBER", expiresAt: 0, ...body },
      }),
    },
  });
  screen.getByText("Your link will expire after 7 days and admit up to 10 people.");
  await press("Create link");
  await screen.findByRole("button", { name: "Copy" });
  expect(screen.getByLabelText<HTMLInputElement>("Invitation link").value).toMatch(
    /\/invite\/ABCD-EFGH-JKMN$/,
  );
  await press("Change");
  await userEvent.selectOptions(screen.getByLabelText("Max uses"), "1 person");
  await press("Make a new link");
  await screen.findByText(/^Admits one person · expires /);
  expect(requests.map(({ body }) => body)).toEqual(
    [10, 1].map((maxUses) => ({
      role: "MEMBER",
      branchId: null,
      teamId: null,
      maxUses,
      expiresInHours: 168,
    })),
  );
});
