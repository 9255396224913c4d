import { mkdtemp, rm } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { test } from "vitest";
import { ticketTables } from "../../bot-records/tickets";
import { MOST_CHANNELS } from "../../communities/channels";
import { placeTables } from "../../rights/tables";
import { startService } from "../../server";
import { newPerson } from "../../testing/people";
import { editRecords } from "../../testing/records";
import { ask, newCommunity } from "../../testing/talk";

test("closed tickets take no room from the channels of a community", async () => {
  const data = await mkdtemp(join(tmpdir(), "vantro-service-"));
  const service = await startService({ data, passwordCost: 2 });
  const ada = await newPerson(service, "Ada");
  const { orgId, channels } = await newCommunity(service, ada);
  await service.stop();
  const closed = { panelId: null, panelName: null, isOpen: false, openedAt: 1, closedAt: 2, closedBy: null };
  editRecords(data, (store) => {
    const { conversations } = placeTables({ store });
    const general = conversations.get(channels.general ?? "");
    if (!general) throw new Error("There is no #general");
    for (let number = 1; number <= MOST_CHANNELS; number++) {
      const id = `chn_ticket${number}`;
      conversations.put({ ...general, id, archived: true });
      ticketTables({ store }).tickets.put({
        ...closed,
        id,
        orgId,
        number,
        openerId: ada.userId,
        about: "Help",
      });
    }
  });

  const later = await startService({ data, passwordCost: 2 });
  await ask(later, ada, `POST /v1/orgs/${orgId}/channels`, { name: "more", kind: "PUBLIC" });
  await later.stop();
  await rm(data, { recursive: true });
});
