import { screen } from "@testing-library/react";
import userEvent from "@testing-library/user-event";
import { expect, it, vi } from "vitest";
import { makeOrg } from "../../testing/records";
import { renderSignedIn } from "../../testing/signed-in";
import InvitationsPage from "./invitations-page";

const detail = {
  org: { ...makeOrg("o1"), myRole: "OWNER" },
  permissions: { isOwner: true, canManageOrg: true, canInvite: true },
  branches: [],
  teams: [],
} as never;

it("shows an invitation to share as long as somebody could come in by it", async () => {
  const terms = { role: "MEMBER", maxUses: 1, expiresAt: Date.now() + 3_600_000 };
  let status: string | null = null;
  await renderSignedIn(<InvitationsPage title="Invitations" detail={detail} />, {
    answers: {
      "GET /v1/orgs/o1/invites": () => ({
        invites: status ? [{ ...terms, id: "i1", hint: "MNPQ", createdAt: 1, status }] : [],
      }),
      "POST /v1/orgs/o1/invites": () => {
        status = "active";
        return { invite: { ...terms, id: "i1", code: "ABCD-EFGH-MNPQ" } };
      },
      "DELETE /v1/invites/i1": () => {
        status = "revoked";
      },
    },
  });
  await userEvent.click(await screen.findByRole("button", { name: "Make invitation" }));
  await screen.findByText("ABCD-EFGH-MNPQ");
  await userEvent.click(await screen.findByRole("button", { name: "Revoke …MNPQ" }));
  await userEvent.click(await screen.findByRole("button", { name: "Revoke" }));
  await screen.findByText("Revoked");
  await vi.waitFor(() => expect(screen.queryByText("ABCD-EFGH-MNPQ")).toBeNull());
});
