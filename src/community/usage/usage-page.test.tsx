/*
 * Renders the usage page for a signed-in person with prepared answers for usage and limits. It
 * checks the wording for a workspace, the text shown when no limits are set, and the heights of
 * the daily bars.
 */
import { screen } from "@testing-library/react";
import * as v from "valibot";
import { expect, test } from "vitest";
import { makeOrg } from "../../testing/records";
import { renderSignedIn } from "../../testing/signed-in";
import { OrgDetail } from "../org-records";
import UsagePage from "./usage-page";

const detail = v.parse(OrgDetail, { org: makeOrg("o1"), permissions: { canViewDirectory: true } });

test("usage speaks of a workspace where there are no categories, and draws a bar for every day", async () => {
  // Categories are left out on purpose, since their absence selects the card titled Structure.
  // Departments are absent too and count as zero.
  const usage = {
    members: { total: 2, owners: 1, admins: 0, members: 1, guests: 0 },
    structure: { branches: 3, teams: 4, channels: 5, archivedChannels: 0 },
    files: { count: 1, bytes: 2048 },
    invitations: { active: 0 },
    roles: { custom: 0 },
    metered: {
      days: 3,
      metrics: [
        {
          metric: "api.requests",
          label: "Requests",
          kind: "counter",
          total: 1001,
          daily: [0, 1, 1000].map((value, day) => ({ day, value })),
        },
      ],
    },
  };
  await renderSignedIn(<UsagePage title="Usage" detail={detail} />, {
    answers: { "GET /v1/orgs/o1/usage": usage, "GET /v1/orgs/o1/plan": {} },
  });
  await screen.findByRole("region", { name: "Structure" });
  screen.getByText("1 owner and 0 admins · 1 member and 0 guests");
  // The limits come from a second request and are drawn only when both answers are there, hence
  // the waiting. The empty plan answer reads as an empty list.
  await screen.findByText("No plan or limits apply to this community.");
  const bars = screen.getByRole("img", { name: "Requests per day" }).querySelectorAll("rect");
  // The heights cover three cases: a day with nothing, a tiny value raised to the minimum, and the
  // largest filling the height.
  expect([...bars].map((bar) => Number(bar.getAttribute("height")))).toEqual([1, 2, 20]);
});
