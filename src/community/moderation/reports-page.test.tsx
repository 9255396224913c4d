import { screen, waitFor } from "@testing-library/react";
import { userEvent } from "@testing-library/user-event";
import * as v from "valibot";
import { expect, test } from "vitest";
import { ApiError } from "../../application/api/api";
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

test("words that only the reporter vouches for say so, and others don't", async () => {
  const said = (text: string, claimed?: boolean) => ({ senderUserId: "ben", text, sentAt: 1, claimed });
  const content = (text: string, claimed?: boolean) => ({
    ...said(text, claimed),
    context: [said("Kept before"), said("Told before", true)],
  });
  const reports = [
    { ...report("r1", "ben"), content: content("Kept") },
    { ...report("r2", "ben"), content: content("Told", true) },
    // Nobody says anything about what was deleted.
    { ...report("r3", "ben"), content: { text: null, sentAt: 1, claimed: true } },
  ];
  await renderSignedIn(<ReportsPage title="Reports" detail={detail} />, {
    answers: { "GET /v1/orgs/o1/reports": { reports, open: 3 } },
  });
  await screen.findByText("Kept");
  const [kept, told, silent] = screen.getAllByRole("article").map(({ textContent }) => textContent);
  expect(kept).toMatch(/Someone: Kept before.*Someone \(claimed by the reporter\): Told before/);
  expect(kept).not.toContain("Claimed by the reporter:");
  expect(told).toContain("Claimed by the reporter:Told");
  expect(silent).not.toContain("Claimed");
});

test("whoever handles a report that somebody else has just handled is told which answer counts", async () => {
  const message = "Ben has dismissed it already, and that counts.";
  let open = [report("r1", "ben")];
  const { state } = await renderSignedIn(<ReportsPage title="Reports" detail={detail} />, {
    answers: {
      "GET /v1/orgs/o1/reports": () => ({ reports: open, open: open.length }),
      "PATCH /v1/reports/r1": () => {
        open = [];
        throw new ApiError(409, "already_handled", message);
      },
    },
  });
  await userEvent.click(await screen.findByRole("button", { name: "Mark as handled" }));
  // The report is gone from the page, and with it the place where its failures stand.
  await screen.findByText("No open reports.");
  expect(state.get().notices).toMatchObject([{ text: message }]);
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
