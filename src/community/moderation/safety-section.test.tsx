/*
 * Renders the safety section for a community whose record has null as its safety settings, so they
 * have to be fetched, and changes two of them against a small service kept in a variable. It
 * checks that each saved answer reaches the screen and that the changes add up.
 */
import { screen } from "@testing-library/react";
import userEvent from "@testing-library/user-event";
import { expect, it } from "vitest";
import { makeOrg } from "../../testing/records";
import { renderSignedIn } from "../../testing/signed-in";
import { serverWith } from "../testing/server";
import { SafetySection } from "./safety-section";

it("shows what was saved, also where the community's own record doesn't tell", async () => {
  // Stands for what the service has stored. The GET answer is a function, so it reads the value of
  // the moment.
  let safety = { verificationLevel: "none", newAccountGate: "off", raidProtection: false };
  await renderSignedIn(
    <SafetySection
      org={{ ...makeOrg("o1"), safety: null }}
      permissions={{ canManageOrg: true, canBan: true } as never}
    />,
    {
      state: { server: serverWith("community-safety") },
      answers: {
        "GET /v1/orgs": { orgs: [] },
        "GET /v1/orgs/o1/safety": () => safety,
        "PUT /v1/orgs/o1/safety": ({ body }: { body: object }) => {
          // Merges as a partial update does: a field missing from the body keeps its value.
          safety = { ...safety, ...body };
          return safety;
        },
      },
    },
  );
  // The checked switch is awaited before the next change, so the first answer is on screen by
  // then.
  await userEvent.click(await screen.findByRole("switch", { name: "Automatic raid protection" }));
  await screen.findByRole("switch", { name: "Automatic raid protection", checked: true });
  await userEvent.selectOptions(screen.getByLabelText("Verification level"), "High");
  // The hint of "High" appears only once the saved level has come back.
  await screen.findByText(/^Low, plus an account 5 minutes old and a membership 10/);
  expect(safety).toEqual({ verificationLevel: "high", newAccountGate: "off", raidProtection: true });
});
