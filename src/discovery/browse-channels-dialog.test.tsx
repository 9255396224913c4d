import { screen } from "@testing-library/react";
import userEvent from "@testing-library/user-event";
import { expect, test } from "vitest";
import { ArchivedChannels } from "../community/channels/archived-channels";
import { makeConversation, makeOrg } from "../testing/records";
import { renderSignedIn } from "../testing/signed-in";
import BrowseChannelsDialog from "./browse-channels-dialog";

const channels = [
  { id: "ticket", kind: "PRIVATE", archived: true, joined: true },
  { id: "attic", archived: true, joined: false },
  { id: "general", joined: false },
].map(({ id, ...given }) => makeConversation(id, { type: "CHANNEL", name: id, orgId: "club", ...given }));
const answers = {
  "GET /v1/orgs/club/channels": ({ route }: { route: string }) => ({
    channels: channels.filter(({ archived }) => !archived || route.endsWith("?includeArchived=true")),
  }),
};
const buttons = () =>
  screen.getAllByRole<HTMLButtonElement>("button", { name: /^(Open|Join|Restore) / }).map((button) => {
    return `${button.getAttribute("aria-label")}${button.disabled ? " (disabled)" : ""}`;
  });

test("whoever is in an archived channel opens it again, and nobody joins one", async () => {
  await renderSignedIn(<BrowseChannelsDialog orgId="club" onClose={() => {}} />, {
    state: { orgs: [makeOrg("club")] },
    answers,
  });
  await screen.findByText("ticket");
  expect(buttons()).toEqual(["Open ticket", "Join attic (disabled)", "Join general"]);
  await userEvent.click(screen.getByRole("button", { name: "Open ticket" }));
  expect(location.pathname).toBe("/home/c/ticket");
});

test("a closed ticket is found again from the list of channels", async () => {
  await renderSignedIn(<ArchivedChannels orgId="club" />, { state: { orgs: [makeOrg("club")] }, answers });
  await screen.findByText("#ticket");
  expect(buttons()).toEqual(["Open ticket"]);
});
