/** Tickets: private channels between a member and those who keep order. */
import { memberId } from "../rights/access";
import type { Standing } from "../rights/standing";
import { placeTables } from "../rights/tables";
import type { Service } from "../service";
import { isOn, officialBot } from "./official-bots";

export interface TicketRecord {
  /** Of its channel. */
  id: string;
  orgId: string;
  number: number;
  panelId: string | null;
  panelName: string | null;
  openerId: string;
  about: string;
  openedAt: number;
  isOpen: boolean;
  closedAt: number | null;
  closedBy: string | null;
}

export function ticketTables({ store }: Pick<Service, "store">) {
  const tickets = store.largeTable<TicketRecord>("tickets");
  return {
    tickets,
    ticketsIn: tickets.index("orgId", "isOpen", "openedAt"),
    ticketsOf: tickets.index("orgId", "openerId", "isOpen"),
    ticketsByNumber: tickets.index("orgId", "number"),
  };
}

/** A kind of ticket, with the message from which members open one. */
export interface PanelRecord {
  id: string;
  name: string;
  postChannelId: string | null;
  categoryId: string | null;
  logChannelId: string | null;
  supportRoleId: string | null;
  welcomeMessage: string | null;
  postedMessageId: string | null;
}

export interface TicketSettings {
  maxOpenPerPerson: number;
  panels: readonly PanelRecord[];
  transcripts: boolean;
}

const NEW_SETTINGS: TicketSettings = { maxOpenPerPerson: 1, panels: [], transcripts: false };

export function ticketSettings(service: Pick<Service, "store">, orgId: string): TicketSettings {
  return { ...NEW_SETTINGS, ...officialBot(service, orgId, "tickets")?.settings };
}

/** Who looks after channels can also end one by archiving or deleting its channel. */
function isStillOpen(service: Pick<Service, "store">, { id }: TicketRecord): boolean {
  return placeTables(service).conversations.get(id)?.archived === false;
}

/** Who has waited longest comes first. */
export function openTicketsIn(service: Pick<Service, "store">, orgId: string): TicketRecord[] {
  const known = ticketTables(service).ticketsIn.list({ orgId, isOpen: true });
  return known.filter((ticket) => isStillOpen(service, ticket));
}

/** Whoever has left the community, or a ticket, is in it no more, and may open another. */
export function countOpenTickets(service: Pick<Service, "store">, { org, userId }: Standing): number {
  const { members } = placeTables(service);
  const own = ticketTables(service).ticketsOf.list({ orgId: org.id, openerId: userId, isOpen: true });
  return own.filter((ticket) => isStillOpen(service, ticket) && members.get(memberId(ticket.id, userId)))
    .length;
}

/** Whether a channel is a ticket of this person's, open or closed. */
export function hasOpened(service: Pick<Service, "store">, channelId: string, userId: string): boolean {
  return ticketTables(service).tickets.get(channelId)?.openerId === userId;
}

/** Its channel has been restored. */
export function reopenTicket(service: Pick<Service, "store">, channelId: string): void {
  const { tickets } = ticketTables(service);
  if (tickets.get(channelId)) tickets.update(channelId, { isOpen: true, closedAt: null, closedBy: null });
}

/** What members need to know to open one; null where they can't. */
export function describeTickets(service: Pick<Service, "store">, standing: Standing) {
  const { org } = standing;
  if (!isOn(service, officialBot(service, org.id, "tickets"))) return null;
  const { panels, maxOpenPerPerson } = ticketSettings(service, org.id);
  return {
    panels: panels.map(({ id, name }) => ({ id, name })),
    maxOpenPerPerson,
    openByMe: countOpenTickets(service, standing),
  };
}
