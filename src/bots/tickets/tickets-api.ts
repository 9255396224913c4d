/** Tickets: a member's private channel with those who run the community. */
import * as v from "valibot";
import { integer, orNull, record, shownName, shownWords } from "../../../contract/reading/record";
import type { ApiOwner } from "../../application/api/api";
import { path } from "../../application/api/path";
import { refreshCommunities } from "../../application/engine/connection/places";
import { conversationChanged, ensureConversation } from "../../application/engine/conversations";
import type { Engine } from "../../application/engine/engine";

/**
 * Describes a panel as the server sends it. Category, channels and posted message can each be
 * null, while the id is always there, unlike in a panel that is about to be saved.
 */
const TicketPanel = record({
  id: v.string(),
  name: shownName,
  postChannelId: orNull(v.string()),
  categoryId: orNull(v.string()),
  logChannelId: orNull(v.string()),
  postedMessageId: orNull(v.string()),
});
type TicketPanel = v.InferOutput<typeof TicketPanel>;

/**
 * An answer without panelLimit is read as one that allows 2 panels.
 */
const TicketConfig = record({
  enabled: v.boolean(),
  maxOpenPerPerson: integer,
  panels: v.array(TicketPanel),
  panelLimit: v.optional(integer, 2),
});
type TicketConfig = v.InferOutput<typeof TicketConfig>;

/**
 * Shared by opener and closedBy; null is a valid answer for both, so whoever shows them needs
 * words for nobody.
 */
const person = orNull(record({ id: v.string(), username: shownName, displayName: shownName }));

/**
 * When the server leaves out joined, it counts as false, and the list of open tickets then offers
 * "Join" rather than "Open".
 */
export const TicketRecord = record({
  channelId: v.string(),
  number: integer,
  name: shownName,
  panelId: orNull(v.string()),
  panelName: orNull(v.string()),
  opener: person,
  about: shownWords,
  openedAt: v.number(),
  closedAt: orNull(v.number()),
  closedBy: person,
  /** The user is among those who answer it. */
  joined: v.optional(v.boolean(), false),
});
export type TicketRecord = v.InferOutput<typeof TicketRecord>;

const TicketAnswer = record({ ticket: TicketRecord });
const TicketsAnswer = record({ tickets: v.array(TicketRecord) });
const PostedPanel = record({ messageId: v.string(), channelId: v.string() });

export function fetchTicketConfig({ api }: ApiOwner, orgId: string): Promise<TicketConfig> {
  return api.json("GET", path`/v1/orgs/${orgId}/tickets/config`, TicketConfig);
}

/**
 * The id decides what a panel is: with one it is a panel the server knows, without one it is new.
 * The posted message is left out of the type, as it isn't something a form sets.
 */
interface SavedTicketConfig extends Pick<TicketConfig, "enabled" | "maxOpenPerPerson"> {
  /** New ones have no id yet. */
  panels: readonly (Omit<TicketPanel, "id" | "postedMessageId"> & { id?: string })[];
}

export async function saveTicketConfig(
  engine: Engine,
  orgId: string,
  config: SavedTicketConfig,
): Promise<TicketConfig> {
  const place = path`/v1/orgs/${orgId}/tickets/config`;
  // The answer holds the configuration after saving, so callers get the server's version and not
  // an echo of what they sent.
  const saved = await engine.api.json("PUT", place, TicketConfig, { body: config });
  // Awaited, so the refresh of the communities is over before the caller goes on; the dialog for
  // opening a ticket reads its panels from there.
  await refreshCommunities(engine);
  return saved;
}

export function postTicketPanel(
  { api }: ApiOwner,
  orgId: string,
  panelId: string,
): Promise<v.InferOutput<typeof PostedPanel>> {
  return api.json("POST", path`/v1/orgs/${orgId}/tickets/panels/${panelId}/post`, PostedPanel);
}

interface NewTicket {
  panelId: string | null;
  about: string;
  notABugReport: boolean;
}

export async function openTicket(
  engine: Engine,
  orgId: string,
  { panelId, about, notABugReport }: NewTicket,
): Promise<TicketRecord> {
  // Spreading null adds nothing, so without a panel the body has no panelId at all instead of one
  // that is null.
  const body = { ...(panelId && { panelId }), about, notABugReport };
  const { ticket } = await engine.api.json("POST", path`/v1/orgs/${orgId}/tickets`, TicketAnswer, { body });
  // Not awaited: the caller wants to go to the new channel, and for that ensureConversation on the
  // next step is what counts.
  void refreshCommunities(engine);
  await ensureConversation(engine, ticket.channelId);
  return ticket;
}

export async function fetchTickets({ api }: ApiOwner, orgId: string): Promise<TicketRecord[]> {
  return (await api.json("GET", path`/v1/orgs/${orgId}/tickets`, TicketsAnswer)).tickets;
}

/**
 * Joining and closing differ only in the address; both go through moveTicket.
 */
export function joinTicket(engine: Engine, orgId: string, channelId: string): Promise<TicketRecord> {
  return moveTicket(engine, path`/v1/orgs/${orgId}/tickets/${channelId}/join`);
}

export function closeTicket(engine: Engine, orgId: string, channelId: string): Promise<TicketRecord> {
  return moveTicket(engine, path`/v1/orgs/${orgId}/tickets/${channelId}/close`);
}

/**
 * Posts the step, then waits until the app has caught up with it before giving the ticket back.
 * Callers can therefore navigate or reload as soon as this resolves.
 */
async function moveTicket(engine: Engine, place: string): Promise<TicketRecord> {
  const { ticket } = await engine.api.json("POST", place, TicketAnswer);
  await showTicket(engine, ticket);
  return ticket;
}

/** Its channel, and how many of them the user has open in the community. */
async function showTicket(engine: Engine, { channelId }: TicketRecord): Promise<void> {
  // Neither refresh needs the other, so they run side by side, and the slower one sets how long
  // the caller waits.
  await Promise.all([conversationChanged(engine, channelId), refreshCommunities(engine)]);
}
