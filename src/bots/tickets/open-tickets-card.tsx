/** All tickets that wait for somebody, for those who keep order. */
import { navigateTo } from "../../application/navigation/routes";
import { useEngine } from "../../application/state/engine-context";
import { useAction } from "../../application/ui/data/action";
import { Loaded } from "../../application/ui/data/loaded";
import { useServedData } from "../../application/ui/data/served-data";
import { useOwnDialog } from "../../application/ui/dialogs/own-dialog";
import { Facts } from "../../application/ui/facts";
import { ErrorBanner } from "../../application/ui/forms/forms";
import { Setting, SettingList } from "../../application/ui/settings/setting";
import { Card } from "../../application/ui/settings/settings-card";
import { formatTimeAgo } from "../../i18n/dates";
import { NameAndUsername } from "../../people/person-summary";
import CloseTicketDialog from "./close-ticket-dialog";
import { openTickets } from "./open-tickets";
import { ticketErrorText } from "./ticket-errors";
import { joinTicket, type TicketRecord } from "./tickets-api";

/**
 * Lists the open tickets of one community from the openTickets cache. A ticket that the user has
 * joined opens at once, another is joined first, and both kinds can be closed from here.
 */
export function OpenTicketsCard({ orgId }: { orgId: string }) {
  const engine = useEngine();
  const known = useServedData(openTickets, orgId);
  // One action serves the join buttons of all rows, so they are disabled together while a join is
  // under way.
  const { busy, error, run } = useAction(ticketErrorText);
  const { show, ui } = useOwnDialog();
  const open = (conversationId: string) => navigateTo({ section: "home", conversationId });
  // joinTicket waits for the channel and the communities to be brought up to date, so the channel
  // is opened after that. When joining fails, the error goes to the banner and the user stays
  // here.
  const join = (channelId: string) =>
    run(async () => {
      await joinTicket(engine, orgId, channelId);
      open(channelId);
    });
  const close = (channelId: string) =>
    show((onClose) => (
      <CloseTicketDialog
        orgId={orgId}
        channelId={channelId}
        onClose={() => {
          // CloseTicketDialog has one callback for both a closed ticket and a cancelled dialog, so
          // the list is loaded again in either case; after a close this lets the ticket drop out
          // of it.
          onClose();
          known.reload();
        }}
      />
    ));
  // The banner prefers the error of a join. An error in loading gets there only when there is data
  // to show beneath it, and an empty list counts as data.
  return (
    <Card
      title="Open tickets"
      sub="Every open ticket in this community. Moderators who weren't one yet when a ticket opened can join it."
    >
      <ErrorBanner text={error ?? (known.data && known.error)} />
      <Loaded from={known}>
        {(tickets) =>
          tickets.length === 0 ? (
            <p className="faint">No open tickets.</p>
          ) : (
            <SettingList>
              {tickets.map(({ channelId, joined, ...ticket }) => (
                <Setting
                  key={channelId}
                  title={<Facts of={[`#${ticket.name}`, ticket.panelName]} />}
                  hint={<Facts of={factsOf(ticket)} />}
                >
                  <button
                    type="button"
                    className="button secondary small"
                    disabled={busy}
                    onClick={() => (joined ? open(channelId) : void join(channelId))}
                  >
                    {joined ? "Open" : "Join"}
                  </button>
                  <button type="button" className="button secondary small" onClick={() => close(channelId)}>
                    Close
                  </button>
                </Setting>
              ))}
            </SettingList>
          )
        }
      </Loaded>
      {ui}
    </Card>
  );
}

/**
 * The opener can be null, so the first fact falls back to plain words instead of spreading nothing
 * into NameAndUsername.
 */
function factsOf({ opener, openedAt, about }: Pick<TicketRecord, "opener" | "openedAt" | "about">) {
  const who = opener ? <NameAndUsername {...opener} /> : "Someone who left";
  return [who, formatTimeAgo(openedAt), about];
}
