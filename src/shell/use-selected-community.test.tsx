import { act, screen } from "@testing-library/react";
import { beforeEach, expect, test, vi } from "vitest";
import type { DeviceRecord } from "../application/account/keys/device-record";
import { updatePreferences } from "../application/preferences/prefs";
import { makeEngine } from "../testing/engine";
import { makeOrg } from "../testing/records";
import { renderSignedIn } from "../testing/signed-in";
import { useSelectedCommunity } from "./use-selected-community";

const SELECT = "PUT /v2/account/preferences";

function Selected() {
  return <output>{useSelectedCommunity()?.id}</output>;
}

/** The service's answer to what is selected waits until the test gives it. */
async function start() {
  let answer = (_id: string) => {};
  const selected = new Promise((resolve) => {
    answer = (selectedWorkspaceId) => resolve({ workspaces: [], selectedWorkspaceId });
  });
  const engine = await makeEngine({
    state: { orgs: [makeOrg("garden"), makeOrg("kitchen"), makeOrg("attic")], synced: true },
    answers: { "GET /v2/workspaces": () => selected, [SELECT]: { selectedWorkspaceId: null } },
  });
  await engine.saveDevice({ ...engine.device, account: {} } as DeviceRecord);
  await renderSignedIn(<Selected />, engine);
  const shown = () => screen.getByRole("status").textContent;
  const told = () => engine.requests.filter(({ route }) => route === SELECT).map(({ body }) => body);
  return { answer, shown, told };
}

beforeEach(() => updatePreferences({ orgId: "garden" }));

test("the community chosen on another device shows, and only later choices are told", async () => {
  const { answer, shown, told } = await start();
  answer("kitchen");
  await vi.waitFor(() => expect(shown()).toBe("kitchen"));
  expect(told()).toEqual([]);
  act(() => updatePreferences({ orgId: "attic" }));
  await vi.waitFor(() => expect(told()).toEqual([{ selectedWorkspaceId: "attic" }]));
});

test("who has none keeps the place when they are added to one, until they choose it", async () => {
  const engine = await makeEngine({ state: { orgs: [], synced: true } });
  await renderSignedIn(<Selected />, engine);
  const shown = () => screen.getByRole("status").textContent;
  act(() => engine.state.update((state) => ({ ...state, orgs: [makeOrg("garden")] })));
  expect(shown()).toBe("");
  act(() => updatePreferences({ orgId: "garden" }));
  expect(shown()).toBe("garden");
});

test("a choice made before the service has answered stays, and is told", async () => {
  const { answer, shown, told } = await start();
  act(() => updatePreferences({ orgId: "attic" }));
  answer("kitchen");
  await vi.waitFor(() => expect(told()).toEqual([{ selectedWorkspaceId: "attic" }]));
  expect(shown()).toBe("attic");
});
