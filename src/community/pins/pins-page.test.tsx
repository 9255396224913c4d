/*
 * Drives the pins page against faked service answers, from the first count of holders through
 * giving the pin away to the new count, and checks which image files are turned away. The answers
 * share one set of holders that the PUT adds to, so a request made after it gets the higher count.
 * The second test calls the file check directly, without a page.
 */
import { screen, waitFor, within } from "@testing-library/react";
import { userEvent } from "@testing-library/user-event";
import * as v from "valibot";
import { expect, test } from "vitest";
import { makeOrg, makeUser } from "../../testing/records";
import { renderSignedIn } from "../../testing/signed-in";
import { OrgDetail } from "../org-records";
import { checkPinImage } from "./pin-file";
import PinsPage from "./pins-page";

const detail = v.parse(OrgDetail, { org: makeOrg("o1"), permissions: {} });
const pin = { id: "p_0123456789abcdef", name: "Top helper", createdAt: 1 };

test("a pin is given to who doesn't have it, and the page counts them", async () => {
  const held = new Set(["ada"]);
  const holder = (userId: string) => ({ userId, displayName: userId, awardedAt: 1 });
  await renderSignedIn(<PinsPage title="Pins" detail={detail} />, {
    answers: {
      "GET /v2/orgs/o1/pins": () => ({ pins: [{ ...pin, holders: held.size }], canManage: true, limit: 1 }),
      "GET /v2/orgs/o1/pins/*/holders": () => ({ holders: [...held].map(holder) }),
      "PUT /v2/orgs/o1/pins/*/holders/ben": () => held.add("ben"),
      "GET /v1/orgs/o1/members": { members: [makeUser("ada"), makeUser("ben")] },
    },
  });
  await screen.findByText("1 member has it");
  // One pin at a limit of 1 uses up the places, so a manager sees the button but can't press it.
  expect(screen.getByRole("button", { name: "Make a pin" }).hasAttribute("disabled")).toBe(true);
  await userEvent.click(screen.getByRole("button", { name: "Give or take back Top helper" }));
  const dialog = await screen.findByRole("dialog", { name: "Top helper" });
  await within(dialog).findByRole("button", { name: "Take back from ada" });
  // Ada has the pin already, so of the two members just Ben may be offered.
  const [only, ...others] = await within(dialog).findAllByRole("option");
  expect(others).toEqual([]);
  if (only) await userEvent.click(only);
  await within(dialog).findByRole("button", { name: "Take back from ben" });
  await waitFor(() => screen.getByText("2 members have it"));
});

test.each([
  ["image/jpeg", 10, "Pins are PNG, WebP or GIF images."],
  ["image/gif", 600 * 1024, "Pins can be up to 512 KB."],
])("a file of the type %s with %i bytes is refused before it is opened", async (type, size, problem) => {
  // Ten bytes fail on the type alone, while the GIF has an allowed type and fails on its 614,400
  // bytes, as 512 KB is 524,288.
  expect(await checkPinImage(new File([new Uint8Array(size)], "pin", { type }))).toBe(problem);
});
