/*
 * Renders the advanced page with two trusted sites and removes them one after the other, checking
 * the stored list after the first and the empty text after the second.
 */
import { screen } from "@testing-library/react";
import userEvent from "@testing-library/user-event";
import { expect, test } from "vitest";
import { getPreferences, updatePreferences } from "../../application/preferences/prefs";
import { renderSignedIn } from "../../testing/signed-in";
import AdvancedPage from "./advanced-page";

test("a site that isn't trusted any more asks again", async () => {
  updatePreferences({ trustedSites: ["example.org", "vantro.example"] });
  await renderSignedIn(<AdvancedPage title="Advanced" />);
  await userEvent.click(screen.getByRole("button", { name: "Stop trusting example.org" }));
  expect(getPreferences().trustedSites).toEqual(["vantro.example"]);
  await userEvent.click(screen.getByRole("button", { name: "Stop trusting vantro.example" }));
  // getByText throws when nothing matches, so this line is itself the assertion that the empty
  // text has replaced the list.
  screen.getByText(/^Links to sites you trust open without asking\./);
});
