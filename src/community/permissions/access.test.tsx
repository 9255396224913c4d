/*
 * Checks how community permissions are fetched, shared and summed up. Two copies of a small
 * component read the same community through both hooks while the test hands out answers one by
 * one, and every text drawn is recorded so that a brief gap would show. The owner test calls the
 * plain functions directly.
 */
import { screen } from "@testing-library/react";
import { expect, it, vi } from "vitest";
import { ApiError } from "../../application/api/api";
import { makeOrg } from "../../testing/records";
import { renderSignedIn } from "../../testing/signed-in";
import type { OrgDetail } from "../org-records";
import { holdsPermission, orgPermissionSummary, useCommunityAccess, useOrgDetail } from "./access";

const detailAnswer = (effective: string[], isOwner = false) => ({
  org: makeOrg("o1"),
  permissions: { isOwner, effective },
  myRoles: [{ id: "r1", name: "Helper" }],
});

const drawn: string[] = [];

function Offered() {
  const access = useCommunityAccess("o1");
  const { perms } = useOrgDetail("o1");
  const text = access ? `${access.effective} ${access.myRoleIds} ${perms.canCreateTop}` : "nothing";
  drawn.push(text);
  return <p>{text}</p>;
}

it("asks once for each change, and offers what it knew until the answer is there", async () => {
  // Lets the test hold the second answer back until it has seen the request go out.
  let resolve = (_answer: object) => {};
  const promise = new Promise<object>((settle) => {
    resolve = settle;
  });
  // One answer for each round, although two components are mounted: if each asked for itself, the
  // request counts below would be too high.
  const answers = [detailAnswer(["channels.create"]), promise, new ApiError(500, "down", "Down")];
  const engine = await renderSignedIn(
    <>
      <Offered />
      <Offered />
    </>,
    { state: { orgs: [makeOrg("o1")] }, answers: { "GET /v1/orgs/o1": () => answers.shift() } },
  );
  expect(await screen.findAllByText("channels.create r1 true")).toHaveLength(2);

  // Forgets the first draws, where "nothing" was right because no answer had come yet.
  drawn.length = 0;
  const refresh = () => {
    engine.state.update((state) => ({ ...state, communitiesRev: performance.now() }));
  };
  refresh();
  await vi.waitFor(() => expect(engine.requests).toHaveLength(2));
  resolve(detailAnswer(["members.ban"]));
  expect(await screen.findAllByText("members.ban r1 false")).toHaveLength(2);
  refresh();
  await vi.waitFor(() => expect(engine.requests).toHaveLength(3));
  expect(drawn).not.toContain("nothing");

  // Without the community in the state, useOrgDetail has no id to ask for, so the rights go too.
  engine.state.update((state) => ({ ...state, orgs: [] }));
  expect(await screen.findAllByText("nothing")).toHaveLength(2);
});

it("lets an owner do everything, whatever is listed", () => {
  const { permissions } = detailAnswer([], true);
  expect(holdsPermission(permissions, "channels.manage")).toBe(true);
  expect(orgPermissionSummary({ permissions } as OrgDetail)).toMatchObject({
    canCreateTop: true,
    canManageChannels: true,
  });
  expect(orgPermissionSummary(null)).toMatchObject({ isOwner: false, effective: [] });
});
