/*
 * Renders the audit log page against a faked server and checks that choosing an author starts the
 * paged log again from its first page. The faked log answers by the query it is sent, so the
 * entries on screen tell which request the page made.
 */
import { screen, waitFor } from "@testing-library/react";
import { userEvent } from "@testing-library/user-event";
import * as v from "valibot";
import { expect, test } from "vitest";
import { makeOrg, makeUser } from "../../testing/records";
import { renderSignedIn } from "../../testing/signed-in";
import { OrgDetail } from "../org-records";
import { serverWith } from "../testing/server";
import AuditLogPage from "./audit-page";

const detail = v.parse(OrgDetail, { org: makeOrg("o1"), permissions: { canViewDirectory: true } });
const server = serverWith("community-channels");

const entry = (id: number, actorName: string) => ({
  id,
  at: 0,
  action: "member.pin_give",
  actorId: "ada",
  actorName,
  target: null,
  detail: `Entry ${id}`,
});

test("another author begins the log anew, without the older pages of before", async () => {
  const log = ({ route }: { route: string }) => {
    // The route is a method and a path with a space between, so the second part is parsed. The
    // host is there only because URL needs an absolute address.
    const query = new URL(route.split(" ")[1] ?? "", "http://x").searchParams;
    if (query.get("actorId")) return { entries: [entry(7, "Ada")], nextBefore: null };
    // The first page's nextBefore of 9 comes back as "9" and brings Entry 8, whose null ends the
    // log.
    return query.get("before") === "9"
      ? { entries: [entry(8, "Ben")], nextBefore: null }
      : { entries: [entry(9, "Ben")], nextBefore: 9 };
  };
  const answers = {
    "GET /v1/orgs/o1/audit": log,
    "GET /v1/orgs/o1/members": { members: [makeUser("ada")] },
  };
  await renderSignedIn(<AuditLogPage title="Audit log" detail={detail} />, { state: { server }, answers });
  await userEvent.click(await screen.findByRole("button", { name: "Older" }));
  await screen.findByText("Entry 8");
  // Entries 9 and 8 stand together now, each showing "member.pin_give" with spaces for its dot and
  // underscore.
  expect(screen.getAllByText("member pin give")).toHaveLength(2);
  await userEvent.click(screen.getByRole("button", { name: "Made by: Anyone" }));
  await userEvent.click(await screen.findByRole("option", { name: /Ada/ }));
  await screen.findByText("Entry 7");
  await waitFor(() => expect(screen.queryByText("Entry 8")).toBeNull());
});
