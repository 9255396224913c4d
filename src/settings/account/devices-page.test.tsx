import { screen, waitFor } from "@testing-library/react";
import userEvent from "@testing-library/user-event";
import { expect, it } from "vitest";
import { identityPublicKeyFromSeed } from "../../../contract/crypto/device-keys";
import { encodeRecoveryKey } from "../../../contract/crypto/recovery-key";
import { runHistory } from "../../application/history/live-history";
import { makeEngine } from "../../testing/engine";
import { renderSignedIn } from "../../testing/signed-in";
import DevicesPage from "./devices-page";

it("lets a browser back up its messages that was set up without the keys to it", async () => {
  const seed = () => new Uint8Array(32).fill(7);
  const engine = await makeEngine({
    answers: {
      "GET /v1/devices": { devices: [] },
      "GET /v1/history/items": { items: [], next: 0, more: false },
    },
  });
  await engine.saveDevice({ ...engine.device, identityKey: await identityPublicKeyFromSeed(seed()) });
  await renderSignedIn(<DevicesPage title="Devices" />, engine);
  const field = () => screen.queryByLabelText("Recovery key");
  expect(field()).toBeNull();
  await runHistory(engine);
  await waitFor(() => expect(field()).toBeTruthy());
  await userEvent.type(field() as HTMLElement, "VANTRO");
  const unlock = screen.getByRole("button", { name: "Unlock message history" });
  await userEvent.click(unlock);
  await screen.findByText("That isn't a recovery key. Check it and try again.");
  await userEvent.clear(field() as HTMLElement);
  await userEvent.type(field() as HTMLElement, await encodeRecoveryKey(seed()));
  await userEvent.click(unlock);
  await waitFor(() => expect(field()).toBeNull());
  expect(engine.device.history?.enc.usages).toContain("encrypt");
});
