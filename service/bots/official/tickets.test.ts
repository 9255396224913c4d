/*
 * Runs tickets against one service that all tests in this file share, with a new community in each
 * test so that their tickets and limits don't mix. The first test writes its many closed tickets
 * straight into the records; the others turn the bot on and go through requests, as clients do.
 * Together they hold down how a ticket depends on its channel: whether it counts, whether it is
 * open, who hears of its end, and what is left of it for a member who went away.
 */
import { expect, test } from "vitest";
import { ticketTables } from "../../bot-records/tickets";
import { MOST_CHANNELS } from "../../communities/channels";
import { placeTables } from "../../rights/tables";
import type { Store } from "../../store/store";
import { turnOnBot } from "../../testing/bots";
import { request } from "../../testing/client";
import { newPerson, type Person } from "../../testing/people";
import { editRecords } from "../../testing/records";
import { serviceForFile } from "../../testing/running";
import { ask, newCommunity } from "../../testing/talk";

const service = await serviceForFile();

test("closed tickets take no room from the channels of a community", async () => {
  const ada = await newPerson(service, "Ada");
  const { orgId, channels } = await newCommunity(service, ada);
  // What the tickets have in common; the loop adds the rest to each.
  const closed = { panelId: null, panelName: null, isOpen: false, openedAt: 1, closedAt: 2, closedBy: null };
  const addTickets = (store: Store) => {
    const { conversations } = placeTables({ store });
    const general = conversations.get(channels.general ?? "");
    if (!general) throw new Error("There is no #general");
    // Makes exactly as many as a community may have channels. If closed tickets counted, there
    // would be no room for the channel that is asked for at the end.
    for (let number = 1; number <= MOST_CHANNELS; number++) {
      const id = `chn_ticket${number}`;
      // A ticket and its channel share an id, so both records need the same one. The channel is a
      // copy of #general, archived as closing a ticket would leave it.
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
  };
  await service.restart(() => editRecords(service.data, addTickets));
  // Needs no expect: ask rejects when the service refuses, so the test fails here if the channel
  // can't be made.
  await ask(service, ada, `POST /v1/orgs/${orgId}/channels`, { name: "more", kind: "PUBLIC" });
});

test("a ticket isn't among the busiest channels, and is open again once its channel is restored", async () => {
  const ada = await newPerson(service, "Bea");
  const community = await newCommunity(service, ada);
  await turnOnBot(service, community, "tickets");
  const place = `/v1/orgs/${community.orgId}/tickets`;
  const { ticket } = await ask(service, ada, `POST ${place}`, { about: "Help", notABugReport: true });
  const close = `POST ${place}/${ticket.channelId}/close`;
  const listed = async () => (await ask(service, ada, `GET ${place}`)).tickets.length;
  const lobby = await ask(service, ada, `GET /v1/orgs/${community.orgId}/lobby`);
  // The ticket already exists at this point, so an empty list shows that it was left out.
  expect(lobby.mainChannels).toEqual([]);
  await ask(service, ada, close);
  expect(await listed()).toBe(0);
  // Restores the channel by the route for conversations, not by one for tickets. The list of open
  // tickets has to follow all the same.
  await ask(service, ada, `PATCH /v1/conversations/${ticket.channelId}`, { archived: false });
  expect(await listed()).toBe(1);
  await ask(service, ada, close);
  // The close before this one worked because the ticket was open again; this one comes second and
  // is refused. Here request is used because it gives back the refusal for its code to be read,
  // where ask would reject.
  expect((await request(service.origin, close, {}, ada.token)).code).toBe("ticket_closed");
});

test("whoever opened a ticket is told that it was closed, and nobody else", async () => {
  const { owner, ...community } = await newCommunity(service, await newPerson(service, "Eve"), "Finn");
  const [finn] = community.members as [Person];
  await turnOnBot(service, { owner, ...community }, "tickets");
  const place = `/v1/orgs/${community.orgId}/tickets`;
  const { ticket } = await ask(service, finn, `POST ${place}`, { about: "Help", notABugReport: true });
  const seenBy = async (person: Person) => {
    const { conversation } = await ask(service, person, `GET /v1/conversations/${ticket.channelId}`);
    return conversation.closedTicket;
  };
  expect(await seenBy(finn)).toBe(false);
  await ask(service, owner, `POST ${place}/${ticket.channelId}/close`);
  // The owner can read the closed channel too but gets false, since only the opener is to be told.
  expect([await seenBy(finn), await seenBy(owner)]).toEqual([true, false]);
});

test("whoever left with an open ticket doesn't find it again when they come back, and opens another", async () => {
  const community = await newCommunity(service, await newPerson(service, "Cem"), "Dora");
  const [dora] = community.members as [Person];
  await turnOnBot(service, community, "tickets");
  const place = `/v1/orgs/${community.orgId}`;
  const open = () => ask(service, dora, `POST ${place}/tickets`, { about: "Help", notABugReport: true });
  const { ticket } = await open();
  // The limit was never set in this test, so this also shows that a community starts with one open
  // ticket for each person.
  await expect(open()).rejects.toThrow("ticket_limit");
  await ask(service, dora, `DELETE ${place}/members/${dora.userId}`);
  await ask(service, community.owner, `POST ${place}/members`, { userIds: [dora.userId] });
  // Being a member of the community again doesn't bring back the private channel.
  await expect(ask(service, dora, `GET /v1/conversations/${ticket.channelId}`)).rejects.toThrow("not_found");
  // Passes only if the ticket from before no longer counts towards the limit that refused the
  // second one above.
  await open();
});
