/*
 * Checks the rules for ticket panels and the texts for refusals directly, then drives the settings
 * card and the dialog for opening a ticket as a user would. The two rendered tests run against
 * answers keyed by method and route, and read the recorded requests to see what was sent. In the
 * settings test the PUT answer replaces what the next GET returns, so a save can be followed
 * through a reload.
 */
import { screen, waitFor } from "@testing-library/react";
import { userEvent } from "@testing-library/user-event";
import { expect, test } from "vitest";
import { isTicketChannelName, validateTicketPanels } from "../../../contract/bots/ticket-rules";
import { ApiError } from "../../application/api/api";
import { serverWith } from "../../community/testing/server";
import { makeOrg } from "../../testing/records";
import { renderSignedIn } from "../../testing/signed-in";
import OpenTicketDialog from "./open-ticket-dialog";
import { ticketErrorText } from "./ticket-errors";
import { TicketsCard } from "./tickets-card";

/**
 * Stands for a panel without problems; the cases below each spoil one thing.
 */
const panel = { name: "Help", postChannelId: "c1", welcomeMessage: null };

// The limit is compared with the number of panels, and undefined sets none. Forty ticket signs are
// eighty UTF-16 units, yet such a name passes. Messages count panels from one, so the second entry
// is "Panel 2".
test.each([
  [[panel, panel], 2, null],
  [[panel, panel], 1, "A community has 1 panels at most."],
  [[panel, panel], undefined, null],
  [[{ ...panel, name: "🎫".repeat(40) }], 1, null],
  [[panel, { ...panel, name: " " }], 2, "Panel 2 needs a name."],
  [[{ ...panel, postChannelId: null }], 1, "Panel 1: pick the channel its message goes in."],
])("panels %#: %s", (panels, limit, problem) => {
  expect(validateTicketPanels(panels, limit)).toBe(problem);
});

test("a ticket's channel is known by its name, and a refusal by its number", () => {
  // The second lacks a number and the third has the wrong first word; null stands for a channel
  // without a name.
  const names = ["ticket-12-help", "ticket-x-help", "tickets-1-a", null];
  expect(names.map(isTicketChannelName)).toEqual([true, false, false, false]);
  // The number in the text comes from the error's details, and it also decides between "ticket"
  // and "tickets".
  const limit = (max: number) => ticketErrorText(new ApiError(403, "ticket_limit", "", { details: { max } }));
  expect([limit(1), limit(3)]).toEqual([
    "You can have 1 ticket open here at once. Close one first.",
    "You can have 3 tickets open here at once. Close one first.",
  ]);
});

test("a service without the bot takes the settings that it knows, a panel that was just written among them", async () => {
  // Has no welcomeMessage that matters to this service: the field must not come back in the PUT.
  let config: object = { enabled: false, maxOpenPerPerson: 1, panels: [{ ...panel, id: "p1" }] };
  const { requests } = await renderSignedIn(<TicketsCard orgId="o1" hasSwitch />, {
    state: { server: serverWith("community-tickets") },
    answers: {
      "GET /v1/orgs/o1/tickets/config": () => config,
      "PUT /v1/orgs/o1/tickets/config": ({ body }: { body: object }) => {
        config = body;
        return config;
      },
      "GET /v1/orgs": { orgs: [] },
    },
  });
  await userEvent.click(await screen.findByRole("radio", { name: "3" }));
  // With only "community-tickets" on, the settings come the older way, where a welcome line can't
  // be kept.
  expect(screen.queryByText("Welcome line")).toBeNull();
  await userEvent.click(screen.getByRole("button", { name: "Add another panel" }));
  // This click meets the new panel, which has no name yet. Only after that panel is removed does
  // the second click turn tickets on.
  await userEvent.click(screen.getByRole("switch", { name: "Let members open tickets" }));
  await screen.findByText("Panel 2 needs a name.");
  await userEvent.click(screen.getByRole("button", { name: "Remove panel 2" }));
  await userEvent.click(screen.getByRole("switch", { name: "Let members open tickets" }));
  await waitFor(() => expect(config).toMatchObject({ enabled: true, maxOpenPerPerson: 3 }));
  const sent = requests.find(({ route }) => route.startsWith("PUT"))?.body;
  expect(sent).toMatchObject({ panels: [{ id: "p1", name: "Help", postChannelId: "c1" }] });
  // toMatchObject lets extra keys pass, so the text of the body is searched: the key must be gone,
  // not merely null.
  expect(JSON.stringify(sent)).not.toContain("welcomeMessage");
});

test("a ticket needs a matter and the tick, and goes to the kind that was chosen", async () => {
  const tickets = {
    panels: [
      { id: "p1", name: "Help" },
      { id: "p2", name: "Trade" },
    ],
    maxOpenPerPerson: 1,
    openByMe: 0,
  };
  // A null panelId leaves the kind open, so the combobox has to be used.
  const { requests } = await renderSignedIn(
    <OpenTicketDialog orgId="o1" panelId={null} onClose={() => {}} />,
    {
      state: { orgs: [{ ...makeOrg("o1"), tickets }] },
      answers: { "POST /v1/orgs/o1/tickets": new ApiError(403, "tickets_off", "") },
    },
  );
  await userEvent.selectOptions(screen.getByRole("combobox", { name: "Kind of ticket" }), "Trade");
  await userEvent.type(screen.getByRole("textbox"), " Lost seeds ");
  const submit = screen.getByRole("button", { name: "Open ticket" });
  // The matter is already written here, so the missing tick alone keeps the button disabled.
  expect(submit.hasAttribute("disabled")).toBe(true);
  await userEvent.click(screen.getByRole("checkbox"));
  await userEvent.click(submit);
  await screen.findByText("This community has turned tickets off.");
  // "Trade" is sent as its id p2 and the matter without its outer spaces. toEqual would also fail
  // on any further field.
  expect(requests[0]?.body).toEqual({ panelId: "p2", about: "Lost seeds", notABugReport: true });
});
