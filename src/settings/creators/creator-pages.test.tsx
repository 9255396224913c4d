/*
 * Runs the creator card against prepared answers, from loading through a missing screenshot and a
 * refusal to an attempt to leave. It shows that values unknown to the app are tolerated, that a
 * refused application keeps what was entered, and that leaving then asks first. The steps build on
 * each other within one test, so their order matters.
 */
import { act, screen } from "@testing-library/react";
import userEvent from "@testing-library/user-event";
import { expect, it } from "vitest";
import { ApiError } from "../../application/api/api";
import { navigateTo } from "../../application/navigation/routes";
import { renderSignedIn } from "../../testing/signed-in";
import { CreatorVerificationCard } from "./verification-card";

/**
 * The platform "new" and the status "later" are deliberately not among the known values: the first
 * must vanish from the choice, the second must be shown as "Unknown".
 */
const VERIFICATION = {
  codeLine: "Vantro creator 1",
  rules: {
    minFollowers: 1000,
    nameMatches: ["username"],
    platforms: ["new", "tiktok", "x"],
    notesMax: 500,
    proofMaxBytes: 5 * 1024 * 1024,
    proofTypes: ["image/png"],
  },
  verified: false,
  applications: [
    { id: "1", platform: "new", channelName: "Pots", status: "later", reason: "Why", createdAt: 1 },
  ],
};

it("sends what is offered, and keeps it when it is refused", async () => {
  const engine = await renderSignedIn(<CreatorVerificationCard />, {
    state: { server: { features: ["creator-verification"] } as never },
    answers: {
      "GET /v2/creators/verification": VERIFICATION,
      "POST /v2/creators/verification": new ApiError(403, "name_mismatch", "That isn't your name."),
    },
  });
  // Waits for the first answer; only then can the next lines look things up without waiting.
  await screen.findByText("Channel · Pots");
  screen.getByText("Unknown");
  await userEvent.type(screen.getByRole("textbox", { name: "Channel name" }), "Pots");
  await userEvent.type(screen.getByRole("textbox", { name: "Link to the channel" }), "https://pots.example");
  await userEvent.click(screen.getByRole("checkbox"));
  await userEvent.click(screen.getByRole("button", { name: "Apply" }));
  // The typed fields are all valid at this point, so the missing screenshot is the problem that is
  // told.
  screen.getByText("Add a screenshot of your channel.");
  const file = new File(["picture"], "channel.png", { type: "image/png" });
  await userEvent.upload(
    document.querySelector<HTMLInputElement>("input[type=file]") as HTMLInputElement,
    file,
  );
  await userEvent.click(screen.getByRole("button", { name: "Apply" }));
  await screen.findByText("That isn't your name.");
  // The file's name is still there, so the refusal hasn't emptied the form.
  screen.getByText("channel.png");
  // Nobody touched the platform, so the first known one was sent: "new" is dropped from the
  // offered list and "tiktok" moves up.
  expect(engine.requests.at(-1)?.route).toMatch(/\?platform=tiktok&channelName=Pots&link=/);
  // The navigation comes from outside a user event, so act lets React finish its updates before
  // the question is looked for.
  act(() => navigateTo({ section: "home" }));
  await userEvent.click(screen.getByRole("button", { name: "Keep editing" }));
  expect(window.location.pathname).not.toBe("/home");
});
