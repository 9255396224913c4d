/** Asks the people who run a community for help, in a private channel. */
import { useState } from "react";
import { TICKETS_LIMITS } from "../../../contract/bots/ticket-rules";
import { isVisibleText } from "../../../contract/text/visible-text";
import { navigateTo } from "../../application/navigation/routes";
import { useAppState, useEngine } from "../../application/state/engine-context";
import { useAction } from "../../application/ui/data/action";
import { wayOut } from "../../application/ui/data/way-out";
import { FormDialog } from "../../application/ui/dialogs/form-dialog";
import { SelectField } from "../../application/ui/forms/select-field";
import { TextArea } from "../../application/ui/forms/text-area";
import type { GoTo } from "../../application/ui/keys/message-boxes";
import { ticketErrorText } from "./ticket-errors";
import { openTicket } from "./tickets-api";
import "./open-ticket-dialog.css";

interface OpenTicketDialogProps {
  orgId: string;
  /** The kind of ticket, where the button for one was pressed. */
  panelId: string | null;
  onClose: () => void;
}

export default function OpenTicketDialog({ orgId, panelId: given, onClose }: OpenTicketDialogProps) {
  const engine = useEngine();
  // Read from the app's state, not fetched; a community that isn't there or has no tickets entry
  // counts as one without panels.
  const panels = useAppState(({ orgs }) => orgs.find(({ id }) => id === orgId)?.tickets?.panels) ?? [];
  // The panel whose button was pressed wins, then the first one of the community. With neither it
  // is null, and openTicket leaves the panel out of the request.
  const [panelId, setPanelId] = useState(given ?? panels[0]?.id ?? null);
  const [about, setAbout] = useState("");
  const [isMeant, setMeant] = useState(false);
  const action = useAction(ticketErrorText);
  // One flag both disables the submit button and guards submit, so text without anything visible
  // or an unticked box can't open a ticket.
  const isReady = isVisibleText(about) && isMeant;
  const submit = () => {
    // Past this check the box is known to be ticked, which is why the request below can state
    // notABugReport as a plain true.
    if (!isReady) return;
    const open = async (goTo: GoTo) => {
      // Resolves after ensureConversation has run for the new channel, so the conversation is
      // looked after before goTo leads there. A failure skips both steps below: the dialog stays
      // open with what was typed.
      const { channelId } = await openTicket(engine, orgId, {
        panelId,
        about: about.trim(),
        notABugReport: true,
      });
      // Closes the dialog first and moves to the ticket's channel second.
      onClose();
      goTo({ section: "home", conversationId: channelId });
    };
    // The action hands its "left" to wayOut, which supplies the goTo that open uses; navigation
    // after the wait therefore doesn't call navigateTo directly.
    void action.run((left) => wayOut(left, open));
  };
  return (
    <FormDialog
      title="Open a ticket"
      submit={{ label: "Open ticket", busyLabel: "Opening…", disabled: !isReady }}
      action={action}
      onSubmit={submit}
      onClose={onClose}
    >
      <div className="banner warning open-ticket-dialog-note">
        <p>
          Tickets go to this community's moderators, not to Vantro. They aren't for bug reports, feedback or
          suggestions.
        </p>
        <button
          type="button"
          className="link-button"
          onClick={() => navigateTo({ section: "settings", settingsPage: "account" })}
        >
          Report a bug or get verified instead
        </button>
      </div>
      {given === null && panels.length > 1 && (
        <SelectField
          label="Kind of ticket"
          value={panelId ?? ""}
          options={panels.map(({ id, name }) => ({ value: id, label: name }))}
          onValue={setPanelId}
        />
      )}
      <TextArea
        label="What is it about?"
        hint={`${[...about].length}/${TICKETS_LIMITS.about}`}
        rows={4}
        maxLength={TICKETS_LIMITS.about}
        data-autofocus
        value={about}
        onValue={setAbout}
      />
      <label className="check">
        <input type="checkbox" checked={isMeant} onChange={(event) => setMeant(event.target.checked)} />
        This isn't a bug report, feedback or a suggestion
      </label>
    </FormDialog>
  );
}
