/** At the end of a person's card: what is between them and the user, and the questions before that ends. */
import { type ReactNode, useEffect, useRef } from "react";
import type { Relation } from "./use-relation";

/**
 * The card's own state has "invite" and "report" as well, but it returns other dialogs for those
 * before this component is drawn.
 */
export type RelationView = "main" | "confirmRemove" | "confirmBlock";

interface ProfileRelationProps {
  name: string;
  relation: Relation;
  view: RelationView;
  busy: boolean;
  /**
   * Starts a step under the card's shared action and returns nothing, so whatever must follow the
   * step has to be part of it.
   */
  act: (step: () => Promise<unknown>) => void;
  onView: (view: RelationView) => void;
}

export function ProfileRelation({ name, relation, view, busy, act, onView }: ProfileRelationProps) {
  const { connection, isBlocked, accept, disconnect, block } = relation;
  // The view goes back only after the step has succeeded. If it throws, onView isn't reached and
  // the question stays, ready for another try. Both lie inside one action, so the buttons stay
  // disabled until the change is through.
  const thenBack = (step: () => Promise<void>) =>
    act(async () => {
      await step();
      onView("main");
    });
  const question = { busy, onCancel: () => onView("main") };
  if (view === "confirmRemove") {
    return (
      <Question {...question} cancel="Keep" confirm="Remove" onConfirm={() => thenBack(disconnect)}>
        Remove <bdi>{name}</bdi> from your connections? They aren't told.
      </Question>
    );
  }
  if (view === "confirmBlock") {
    return (
      <Question {...question} cancel="Cancel" confirm="Block" onConfirm={() => thenBack(block)}>
        Block <bdi>{name}</bdi>? Their messages are dropped before they reach you, and they aren't told.
      </Question>
    );
  }
  // Stands below the questions on purpose: blocking has to be possible with somebody who is no
  // connection. Null means not known yet. A block that is still unknown doesn't hide the button,
  // only a certain one does.
  if (!connection || connection === "none" || isBlocked) return null;
  // A request that was sent is withdrawn by the same call that removes a connection, but at once.
  // Only an existing connection is asked about first.
  const choices = {
    sent: { label: "Request sent", press: () => act(disconnect) },
    received: { label: "Accept connection", press: () => act(accept) },
    connected: { label: "Connected", press: () => onView("confirmRemove") },
  };
  // The return above has ruled out null and "none", so the three keys cover whatever is left. A
  // new connection state would need its own entry here.
  const { label, press } = choices[connection];
  return (
    <div>
      <button
        // Whoever accepts by two clicks doesn't want to remove them.
        key={connection}
        type="button"
        className={connection === "received" ? "button small" : "button secondary small"}
        title={connection === "sent" ? "Cancel request" : undefined}
        disabled={busy}
        onClick={press}
      >
        {label}
      </button>
    </div>
  );
}

interface QuestionProps {
  children: ReactNode;
  cancel: string;
  confirm: string;
  busy: boolean;
  onCancel: () => void;
  onConfirm: () => void;
}

function Question({ children, cancel, confirm, busy, onCancel, onConfirm }: QuestionProps) {
  // Focus goes to the button that cancels, so pressing Enter as the question appears changes
  // nothing.
  const wayOut = useRef<HTMLButtonElement>(null);
  // It may stand below what can be seen of a long card.
  useEffect(() => wayOut.current?.focus(), []);
  return (
    <div className="profile-pop-question" role="alertdialog" aria-label={confirm}>
      <p>{children}</p>
      <button
        ref={wayOut}
        type="button"
        className="button secondary small"
        disabled={busy}
        onClick={onCancel}
      >
        {cancel}
      </button>
      <button type="button" className="button danger small" disabled={busy} onClick={onConfirm}>
        {confirm}
      </button>
    </div>
  );
}
