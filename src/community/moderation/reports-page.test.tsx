import { screen, waitFor } from "@testing-library/react";
import { userEvent } from "@testing-library/user-event";
import * as v from "valibot";
import { expect, test } from "vitest";
import { makeOrg } from "../../testing/records";
import { renderSignedIn } from "../../testing/signed-in";
import { OrgDetail } from "../org-records";
import ReportsPage from "./reports-page";

const detail = v.parse(OrgDetail, { org: makeOrg("o1"), permissions: {} });
const report = (id: string, targetId: string) => ({
  id,
  reason: "spam",
  status: "open",
  createdAt: 1,
  target: { id: targetId, username: targetId, displayName: targetId },
});

test("what is written about a report outlasts a look at the closed ones, and goes along with the decision", async () => {
  let open = [report("r1", "ben"), report("r2", "me")];
  const { requests } = await renderSignedIn(<ReportsPage title="Reports" detail={detail} />, {
    answers: {
      "GET /v1/orgs/o1/reports": ({ route }: { route: string }) => ({
        reports: route.endsWith("open") ? open : [],
        open: open.length,
      }),
      "PATCH /v1/reports/r1": () => {
        open = open.slice(1);
        return { report: { ...report("r1", "ben"), status: "actioned" } };
      },
    },
  });
  await screen.findByText("This report is about you, so another moderator handles it.");
  // Only one of the two is for this moderator.
  await userEvent.type(screen.getByLabelText("Note for other moderators (optional)"), "Warned");
  await userEvent.click(screen.getByRole("tab", { name: "Closed" }));
  await screen.findByText("No closed reports in the last 90 days.");
  await userEvent.click(screen.getByRole("tab", { name: "Open (2)" }));
  await userEvent.click(await screen.findByRole("button", { name: "Mark as handled" }));
  await waitFor(() => expect(screen.queryByRole("button", { name: "Mark as handled" })).toBeNull());
  expect(requests.find(({ route }) => route.startsWith("PATCH"))?.body).toEqual({
    status: "actioned",
    note: "Warned",
  });
});
