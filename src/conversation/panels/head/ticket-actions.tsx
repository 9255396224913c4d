/** In the channel of a ticket: taking it on, and closing it. */
import { useState } from "react";
import { errorMessageOr } from "../../../application/readable-error";
import type { Conversation } from "../../../application/records/conversations";
import { useEngine, useServerFeature } from "../../../application/state/engine-context";
import { useAction } from "../../../application/ui/action";
import { useOnlineData } from "../../../application/ui/online-data";
import { fetchTickets, joinTicket } from "../../../community/channels/tickets-api";
import { CloseTicketDialog } from "../../text/ticket-dialogs";

/** The service names them so. */
const TICKET_CHANNEL_NAME = /^ticket-\d+-/;

export function TicketChannelActions({ channel }: { channel: Conversation }) {
  const { orgId, archived, name } = channel;
  const hasTickets = useServerFeature("community-tickets");
  const isTicket = hasTickets && !archived && TICKET_CHANNEL_NAME.test(name ?? "");
  return isTicket && orgId ? <Actions orgId={orgId} channelId={channel.id} /> : null;
}

function Actions({ orgId, channelId }: { orgId: string; channelId: string }) {
  const engine = useEngine();
  const { busy, run } = useAction();
  const [isClosing, setClosing] = useState(false);
  const { data, reload } = useOnlineData(() => fetchTickets(engine, orgId), [engine, orgId]);
  const ticket = data?.find((one) => one.channelId === channelId);
  if (!ticket) return null;
  const join = async () => {
    try {
      await joinTicket(engine, orgId, channelId);
      reload();
    } catch (error) {
      engine.notice("error", errorMessageOr(error, "That didn't work. Try again."));
    }
  };
  return (
    <>
      {!ticket.joined && (
        <button
          type="button"
          className="button secondary small"
          disabled={busy}
          onClick={() => void run(join)}
        >
          Join
        </button>
      )}
      {CloseTicketDialog && (
        <button
          type="button"
          className="button secondary small"
          title="Close this ticket"
          onClick={() => setClosing(true)}
        >
          Close
        </button>
      )}
      {CloseTicketDialog && isClosing && (
        <CloseTicketDialog
          orgId={orgId}
          channelId={channelId}
          onClose={() => {
            setClosing(false);
            reload();
          }}
        />
      )}
    </>
  );
}
