/** In the channel of a ticket: taking it on. */
import { errorMessageOr } from "../../../application/readable-error";
import type { Conversation } from "../../../application/records/conversations";
import { useEngine, useServerFeature } from "../../../application/state/engine-context";
import { useAction } from "../../../application/ui/action";
import { useOnlineData } from "../../../application/ui/online-data";
import { fetchTickets, joinTicket } from "../../../community/channels/tickets-api";

/** The service names them so. */
const TICKET_CHANNEL_NAME = /^ticket-\d+-/;

export function TicketChannelActions({ channel }: { channel: Conversation }) {
  const { orgId, archived, name } = channel;
  const hasTickets = useServerFeature("community-tickets");
  const isTicket = hasTickets && !archived && TICKET_CHANNEL_NAME.test(name ?? "");
  return isTicket && orgId ? <JoinTicketButton orgId={orgId} channelId={channel.id} /> : null;
}

function JoinTicketButton({ orgId, channelId }: { orgId: string; channelId: string }) {
  const engine = useEngine();
  const { busy, run } = useAction();
  const { data, reload } = useOnlineData(() => fetchTickets(engine, orgId), [engine, orgId]);
  const ticket = data?.find((one) => one.channelId === channelId);
  if (!ticket || ticket.joined) return null;
  const join = async () => {
    try {
      await joinTicket(engine, orgId, channelId);
      reload();
    } catch (error) {
      engine.notice("error", errorMessageOr(error, "That didn't work. Try again."));
    }
  };
  return (
    <button type="button" className="button secondary small" disabled={busy} onClick={() => void run(join)}>
      Join
    </button>
  );
}
