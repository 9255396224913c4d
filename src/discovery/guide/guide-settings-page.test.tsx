/*
 * Runs the guide's settings page against a served page with a real account and community, rather
 * than prepared answers. It saves a guide with one unfinished task, then compares what the service
 * holds with what the page still shows.
 */
import { render, screen } from "@testing-library/react";
import { userEvent } from "@testing-library/user-event";
import { expect, test } from "vitest";
import { servePage } from "../../application/account/testing/served-page";
import { newRequestId } from "../../application/api/request-id";
import { EngineProvider } from "../../application/state/engine-context";
import { createOrg, fetchOrgDetail } from "../../community/org-api";
import { liveAccount } from "../../testing/two-people";
import GuideSettingsPage from "./guide-settings-page";

const page = servePage();

test("a task without a channel isn't saved, and stays to be finished", async () => {
  const { engine } = await liveAccount(page.service, "Ada");
  const club = { name: "Windowsill Club", description: "", kind: "community" } as const;
  const { id } = await createOrg(engine, club, newRequestId());
  render(
    <EngineProvider engine={engine}>
      <GuideSettingsPage title="Community guide" detail={await fetchOrgDetail(engine, id)} />
    </EngineProvider>,
  );
  const type = (name: string, text: string) => userEvent.type(screen.getByRole("textbox", { name }), text);
  await type("Welcome", "Hello");
  await userEvent.click(screen.getByRole("button", { name: "Add a task" }));
  // Only the title is given. Without a channel the row is "unfinished", so it is left out of what
  // is saved.
  await type("Task 1", "Say hi");
  await userEvent.click(screen.getByRole("button", { name: "Save" }));
  // The button appears once there is a saved guide, so waiting for it keeps the next fetch from
  // coming too early.
  await screen.findByRole("button", { name: "Remove the guide" });

  expect((await fetchOrgDetail(engine, id)).org.guide).toMatchObject({ welcome: "Hello", tasks: [] });
  // The task that was left out still counts as a change, and its title must survive the save.
  await screen.findByText("Unsaved changes");
  expect(screen.getByRole<HTMLInputElement>("textbox", { name: "Task 1" }).value).toBe("Say hi");
});
