import { expect, test, vi } from "vitest";
import { beginAfresh } from "../../../../service/testing/fresh-start";
import { liveAccount } from "../../../testing/two-people";
import { servePage } from "../../account/testing/served-page";
import { removeDevice } from "../../api/devices-api";
import { openDirectConversation } from "../conversations";
import type { Engine } from "../engine";
import { acceptIdentity } from "../identity-alerts";
import { sendText } from "../messages/compose";
import { outboxSettled } from "../messages/outbox";

const page = servePage();

const alertsOf = ({ state }: Engine) => state.get().identityAlerts.map(({ userId }) => userId);
const soon = (check: () => unknown) => vi.waitFor(check, { timeout: 100_000, interval: 20 });

test("whoever begins afresh shows another key to those whom they talk with, also to who was away", async () => {
  const ada = await liveAccount(page.service, "Ada");
  const [ben, cleo] = [await liveAccount(page.service, "Ben"), await liveAccount(page.service, "Cleo")];
  for (const { engine } of [ben, cleo]) {
    const id = await openDirectConversation(engine, ada.userId);
    await sendText(engine, id, "Hello");
    await outboxSettled(engine);
    await soon(async () => expect(await engine.store.pin(ada.userId)).not.toBeNull());
  }
  cleo.engine.stop();
  await removeDevice(ada.engine, ada.engine.device.deviceId);
  const account = { name: "Ada", email: "ada@example.test", password: "Ada likes long walks" };
  await beginAfresh(page.service, account);
  await soon(() => expect(alertsOf(ben.engine)).toEqual([ada.userId]));

  const restarted = await cleo.restart();
  await soon(() => expect(alertsOf(restarted)).toEqual([ada.userId]));
  await acceptIdentity(restarted, ada.userId);
  expect(alertsOf(restarted)).toEqual([]);
});
