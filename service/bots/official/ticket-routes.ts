/** Opening, joining and closing tickets, and the settings in the form in which older clients know them. */
import * as v from "valibot";
import { TICKETS_LIMITS } from "../../../contract/bots/ticket-rules";
import { signedInUser } from "../../accounts/sessions";
import { namedUser } from "../../accounts/users";
import { isOn, officialBot } from "../../bot-records/official-bots";
import { openTicketsIn, type TicketRecord, ticketSettings, ticketTables } from "../../bot-records/tickets";
import { conversationTables } from "../../conversations/tables";
import { ApiFailure, unlessRefused } from "../../failure";
import type { Call } from "../../http";
import { visibleWords } from "../../names";
import { membershipOf, visibleConversation } from "../../rights/access";
import { keepsOrder } from "../../rights/rights";
import { orgMemberId, type Standing, standingIn } from "../../rights/standing";
import { orgTables } from "../../rights/tables";
import type { Routes } from "../../router";
import type { Service } from "../../service";
import { changeOfficialBot } from "./changing-bots";
import { mayEdit } from "./setting-up";
import { ticketChanges } from "./ticket-settings";
import { closeTicket, joinTicket, openTicket, postPanel } from "./tickets";

/**
 * The length of about is counted in code points, since spreading a string splits it that way: an
 * emoji that takes two UTF-16 units counts as one. A body without notABugReport reads as false,
 * which the handler for opening a ticket refuses.
 */
const openBody = v.object({
  panelId: v.optional(v.string()),
  about: v.pipe(
    visibleWords,
    v.check((text) => [...text].length <= TICKETS_LIMITS.about),
  ),
  notABugReport: v.optional(v.boolean(), false),
});
/**
 * Borrows its rules from ticketChanges, so a value has the same limits here as in
 * keepTicketSettings. The schema drops members that it doesn't list, so transcripts sent by this
 * way never gets into the change.
 */
const configBody = v.object({
  enabled: v.boolean(),
  maxOpenPerPerson: ticketChanges.maxOpenPerPerson,
  panels: ticketChanges.panels,
});

export function ticketRoutes(service: Service): Routes {
  const place = "/v1/orgs/:org/tickets";
  // The routes that a plain member may use start here; those that touch the settings or the panels
  // go through mayEdit instead.
  const open = (call: Call) => standingIn(service, call.param("org"), signedInUser(service, call).user.id);
  // A ticket has the id of its channel, so the channel in the path finds it directly. One that
  // belongs to another community gets the same 404 as one that doesn't exist, so the answer
  // doesn't give it away.
  const ticketIn = (call: Call, { org }: Standing): TicketRecord => {
    const ticket = ticketTables(service).tickets.get(call.param("channel"));
    if (ticket?.orgId === org.id) return ticket;
    throw new ApiFailure(404, "not_found", "There is no such ticket.");
  };
  /** Whoever opened one may have been shut out of it since. */
  const isFor = (standing: Standing, { id, openerId }: TicketRecord) =>
    keepsOrder(standing) ||
    (openerId === standing.userId &&
      unlessRefused(() => visibleConversation(service, id, openerId)) !== null);
  return {
    [`GET ${place}`]: (call) => {
      const standing = open(call);
      // Those who keep order get every open ticket; others get only their own, and only while they
      // can still see its channel.
      const known = openTicketsIn(service, standing.org.id).filter((ticket) => isFor(standing, ticket));
      return { tickets: known.map((ticket) => describe(service, standing, ticket)) };
    },

    [`POST ${place}`]: async (call) => {
      const { notABugReport, panelId, about } = await call.json(openBody);
      // Read after the body has arrived. From here to the stored ticket nothing waits, so a right
      // that was lost while the body was on its way is already gone in this standing.
      const standing = open(call);
      if (!notABugReport) {
        const message = "Tick the box to say it isn't a bug report, feedback or a suggestion.";
        throw new ApiFailure(400, "ticket_confirm_required", message);
      }
      return { ticket: describe(service, standing, openTicket(service, standing, { panelId, about })) };
    },

    // Reading the settings takes the same right as saving them.
    [`GET ${place}/config`]: (call) => describeConfig(service, mayEdit(service, call).org.id),

    [`PUT ${place}/config`]: async (call) => {
      const { enabled, ...settings } = await call.json(configBody);
      const standing = mayEdit(service, call);
      changeOfficialBot(service, standing, "tickets", { settings, enabled });
      // Read again from the records, so the client sees what is stored and not an echo of what it
      // sent.
      return describeConfig(service, standing.org.id);
    },

    [`POST ${place}/panels/:panel/post`]: (call) =>
      postPanel(service, mayEdit(service, call).org.id, call.param("panel")),

    [`POST ${place}/:channel/join`]: (call) => {
      const standing = open(call);
      const ticket = ticketIn(call, standing);
      // The ticket is looked up first, so a wrong channel gives 404 whoever asks, and this 403 is
      // only for tickets that exist.
      if (!keepsOrder(standing)) throw new ApiFailure(403, "forbidden", "Only moderators can join tickets.");
      joinTicket(service, standing, ticket);
      // Has to come after joinTicket: describe looks up the membership of the caller, and that is
      // what turns joined to true. The ticket record itself doesn't change.
      return { ticket: describe(service, standing, ticket) };
    },

    [`POST ${place}/:channel/close`]: (call) => {
      const standing = open(call);
      const ticket = ticketIn(call, standing);
      if (!isFor(standing, ticket)) {
        throw new ApiFailure(403, "forbidden", "Only whoever opened it and moderators can close a ticket.");
      }
      // Described from the record that closeTicket gives back, because that one carries closedAt
      // and closedBy. Closing one that is already closed ends in its 409 instead.
      return { ticket: describe(service, standing, closeTicket(service, standing, ticket)) };
    },
  };
}

/**
 * Joins two sources: whether the bot is on comes from its record, the rest from the ticket
 * settings. The limit on panels is a constant of the contract, sent along so that clients needn't
 * know it.
 */
function describeConfig(service: Service, orgId: string) {
  const { maxOpenPerPerson, panels } = ticketSettings(service, orgId);
  const enabled = isOn(service, officialBot(service, orgId, "tickets"));
  return { enabled, maxOpenPerPerson, panels, panelLimit: TICKETS_LIMITS.panels };
}

/**
 * The answer depends on who asks: joined is about the caller in the standing, everything else is
 * about the ticket.
 */
function describe(service: Service, { org, userId }: Standing, ticket: TicketRecord) {
  const { id, number, panelId, panelName, openerId, about, openedAt, closedAt, closedBy } = ticket;
  // Without a member record in this community the opener is given as null, though the ticket keeps
  // their id.
  const isHere = orgTables(service).members.get(orgMemberId(org.id, openerId)) !== undefined;
  // The name is that of the channel as it is now, so renaming the channel shows here. If the
  // channel's record is gone, ticket number 12 is called "ticket-12-".
  return {
    channelId: id,
    number,
    name: conversationTables(service).conversations.get(id)?.name ?? `ticket-${number}-`,
    panelId,
    panelName,
    opener: isHere ? namedUser(service, openerId) : null,
    about,
    openedAt,
    closedAt,
    closedBy: namedUser(service, closedBy),
    joined: membershipOf(service, id, userId) !== undefined,
  };
}
