import { screen } from "@testing-library/react";
import { userEvent } from "@testing-library/user-event";
import { expect, test } from "vitest";
import { makeUser } from "../../testing/records";
import { renderSignedIn } from "../../testing/signed-in";
import type { MemberRecord } from "../org-records";
import MemberDialog, { type MemberQuestion } from "./member-dialog";

const member = { ...makeUser("ben"), expiresAt: null, title: null } as MemberRecord;

test.each<MemberQuestion>(["ban", "remove", "timeout", "voiceBan"])(
  "a second Enter on the entry of the menu answers no question: %s",
  async (about) => {
    const { requests } = await renderSignedIn(
      <MemberDialog about={about} orgId="o1" member={member} onClose={() => {}} />,
    );
    expect(screen.getByRole("dialog").contains(document.activeElement)).toBe(true);
    await userEvent.keyboard("{Enter}");
    expect(requests).toEqual([]);
  },
);
