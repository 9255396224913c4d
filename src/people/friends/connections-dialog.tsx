/*
 * Shows the user's connections in a dialog: requests to answer, requests sent and people
 * connected, below a field for asking somebody by username. The rows come from the list that
 * useConnections serves, and the dialog keeps no copy of it, so a row changes its section when
 * that list is fetched again. For this reason sending, accepting, declining and cancelling all go
 * through run, which does the step, refreshes the list and then sets the message. What is typed
 * and the last message are the dialog's own state, while busy and error come from the shared
 * action.
 */
import { type ReactElement, type ReactNode, useState } from "react";
import type { UserSummary } from "../../../contract/people/people-records";
import { useEngine } from "../../application/state/engine-context";
import { useAction } from "../../application/ui/data/action";
import { ModalDialog } from "../../application/ui/dialogs/dialog";
import { ErrorBanner, Form, InfoBanner } from "../../application/ui/forms/forms";
import { StillList } from "../../application/ui/lists/still-list";
import { SkeletonRows } from "../../application/ui/skeleton";
import { formatListTime } from "../../i18n/dates";
import {
  acceptConnection,
  normalizeUsernameInput,
  removeConnection,
  requestConnection,
} from "../connections";
import { PersonAvatar } from "../person-summary";
import { openProfileCard } from "../profile/open-profile";
import { refreshConnections, useConnections } from "./known-connections";
import "./friends-view.css";

/**
 * Counts the raw text in the field, before normalizeUsernameInput has worked on it.
 */
const LONGEST_INPUT = 65;
export default function ConnectionsDialog({ onClose }: { onClose: () => void }) {
  const engine = useEngine();
  const [typed, setTyped] = useState("");
  // Message of the last step that went well. Null also stands for steps that end without words, as
  // accepting and declining do.
  const [done, setDone] = useState<string | null>(null);
  // The error is shown while there is no list. Once a list is there, a failed fetch leaves the
  // rows standing without a banner.
  const { value: list, error } = useConnections();
  const action = useAction();
  // Clears the old message first, so that it can't stand beside the error of a new step. A step
  // that rejects skips both the refresh and the message, and its error is left to the action.
  const run = (step: () => Promise<string | null>) => {
    setDone(null);
    void action.run(async () => {
      const answer = await step();
      // Comes before the message, so that "Request sent" appears when the fetch that should bring
      // the new row is over.
      await refreshConnections(engine);
      setDone(answer);
    });
  };
  const ask = () => {
    const username = normalizeUsernameInput(typed);
    // Nothing usable was typed, so no request is made. The old message goes too, because run,
    // which otherwise clears it, isn't reached.
    if (!username) {
      setDone(null);
      action.setError("Type their username.");
      return;
    }
    run(async () => {
      // The field is emptied after the request has gone through. If it is refused, the line below
      // is never reached and the name stays to be corrected.
      const state = await requestConnection(engine, { username });
      setTyped("");
      // Any state other than "accepted" reads as a request that was sent.
      return state === "accepted" ? `You're connected with @${username}.` : `Request sent to @${username}.`;
    });
  };
  // A plain function that returns markup, not a component. Declining and cancelling both pass
  // removeConnection, which takes the same engine and id as acceptConnection. The result of the
  // step is turned into null, so run shows no message and the changed rows are the answer. One
  // busy action disables these buttons in all rows.
  const button = (label: string, id: string, step: typeof acceptConnection) => (
    <button
      type="button"
      className="button secondary small"
      disabled={action.busy}
      onClick={() => run(() => step(engine, id).then(() => null))}
    >
      {label}
    </button>
  );
  return (
    <ModalDialog title="Connections" wide onClose={onClose}>
      <div className="friends-column">
        <Form onSubmit={ask}>
          <div className="friends-add">
            <input
              className="input"
              placeholder="Add by username"
              aria-label="Add by username"
              maxLength={LONGEST_INPUT}
              autoComplete="off"
              data-autofocus
              value={typed}
              onChange={(event) => setTyped(event.target.value)}
            />
            <button type="submit" className="button" disabled={action.busy}>
              Send
            </button>
          </div>
        </Form>
        <ErrorBanner text={action.error ?? (list ? null : error)} />
        <InfoBanner text={done} />
        {!list && !error && <SkeletonRows count={3} />}
        {list && (
          <>
            <Section title="Requests for you" count={list.incoming.length} emptyText="No requests.">
              {list.incoming.map(({ user, at }) => (
                <Row key={user.id} person={user} line={`Asked ${formatListTime(at)}`}>
                  {button("Accept", user.id, acceptConnection)}
                  {button("Decline", user.id, removeConnection)}
                </Row>
              ))}
            </Section>
            <Section title="Sent" count={list.outgoing.length} emptyText="No requests waiting.">
              {list.outgoing.map(({ user, at }) => (
                <Row key={user.id} person={user} line={`Sent ${formatListTime(at)}`}>
                  {button("Cancel", user.id, removeConnection)}
                </Row>
              ))}
            </Section>
            <Section
              title="Connected"
              count={list.connected.length}
              emptyText="No connections yet. Connected people can always message you directly."
            >
              {list.connected.map((user) => (
                <Row key={user.id} person={user} />
              ))}
            </Section>
          </>
        )}
      </div>
    </ModalDialog>
  );
}

interface SectionProps {
  title: string;
  /**
   * Given apart from the rows, for the heading.
   */
  count: number;
  emptyText: string;
  children: readonly ReactElement[];
}

/**
 * Leaves the number out of the heading when nobody is in the section: two sent requests give "Sent
 * · 2", none give just "Sent".
 */
function Section({ title, count, emptyText, children }: SectionProps) {
  return (
    <section aria-label={title}>
      <h3 className="group-heading">{count > 0 ? `${title} · ${count}` : title}</h3>
      <StillList className="plain-list" empty={<p className="muted">{emptyText}</p>}>
        {children}
      </StillList>
    </section>
  );
}

/**
 * People already connected have neither line nor children, so their rows show the username alone
 * and no buttons.
 */
interface RowProps {
  person: UserSummary;
  line?: string;
  children?: ReactNode;
}

function Row({ person, line, children }: RowProps) {
  const { id, displayName, username } = person;
  return (
    <div className="person-row">
      <PersonAvatar person={person} size={36} withPresence />
      <span className="two-lines">
        <button
          type="button"
          className="link-button"
          dir="auto"
          onClick={(event) => openProfileCard(id, displayName, { anchor: event.currentTarget })}
        >
          {displayName}
        </button>
        <small>{line ? `@${username} · ${line}` : `@${username}`}</small>
      </span>
      {children}
    </div>
  );
}
