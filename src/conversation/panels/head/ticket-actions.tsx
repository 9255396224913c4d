/** In the channel of a ticket: taking it on, and closing it. */
import { isTicketChannelName } from "../../../../contract/bots/ticket-rules";
import type { Conversation } from "../../../../contract/conversations/conversation-records";
import { useEngine, useServerFeature } from "../../../application/state/engine-context";
import { useServed } from "../../../application/state/use-served";
import { useAction } from "../../../application/ui/data/action";
import { lazyDialog } from "../../../application/ui/dialogs/lazy-dialog";
import { useOwnDialog } from "../../../application/ui/dialogs/own-dialog";
import { openTickets } from "../../../bots/tickets/open-tickets";
import { ticketErrorText } from "../../../bots/tickets/ticket-errors";
import { joinTicket } from "../../../bots/tickets/tickets-api";

/**
 * Its code is fetched only when the dialog is wanted, which keeps it out of what each channel
 * loads.
 */
const CloseTicketDialog = lazyDialog(() => import("../../../bots/tickets/close-ticket-dialog"));

/**
 * Settles by feature, archive and name whether this can be a ticket before mounting the buttons,
 * so other channels don't ask for the workspace's tickets.
 */
export function TicketChannelActions({ channel }: { channel: Conversation }) {
  const { id, orgId, archived, name } = channel;
  const hasTickets = useServerFeature("community-tickets");
  const isTicket = hasTickets && !archived && isTicketChannelName(name);
  return isTicket && orgId ? <TicketButtons orgId={orgId} channelId={id} /> : null;
}

function TicketButtons({ orgId, channelId }: { orgId: string; channelId: string }) {
  const engine = useEngine();
  const { busy, run } = useAction();
  const { show, ui } = useOwnDialog();
  const { value: tickets } = useServed(openTickets, orgId);
  // The name alone isn't enough: until the list has arrived, or if the channel isn't in it, there
  // is no ticket and neither button is drawn.
  const ticket = tickets?.find((one) => one.channelId === channelId);
  const reload = () => openTickets(engine).refresh(orgId);
  // The error handler is the second argument of the same call, so it covers a failed join but not
  // a failed reload. The reload is part of the returned promise, which keeps the join action going
  // until the list is fresh and can hide the button.
  const join = () =>
    joinTicket(engine, orgId, channelId).then(reload, (error) =>
      engine.notice("error", ticketErrorText(error)),
    );
  const close = () =>
    show((onClose) => (
      <CloseTicketDialog
        orgId={orgId}
        channelId={channelId}
        onClose={() => {
          onClose();
          // Reloads whenever the dialog closes, without asking whether the ticket was closed, so
          // the buttons follow the server's list.
          void reload();
        }}
      />
    ));
  return (
    <>
      {ticket && !ticket.joined && (
        <button
          type="button"
          className="button secondary small"
          disabled={busy}
          onClick={() => void run(join)}
        >
          Join
        </button>
      )}
      {ticket && (
        <button type="button" className="button secondary small" title="Close this ticket" onClick={close}>
          Close
        </button>
      )}
      {ui}
    </>
  );
}
