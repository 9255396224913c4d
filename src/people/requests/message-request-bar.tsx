/** Somebody whom the user's settings don't let write to them: the answer stands where one would write. */
import type { Conversation } from "../../../contract/conversations/conversation-records";
import { path } from "../../application/api/path";
import { conversationChanged } from "../../application/engine/conversations";
import type { Engine } from "../../application/engine/engine";
import { otherDmMember } from "../../application/lists/conversation-names";
import { navigateTo } from "../../application/navigation/routes";
import { describeWith } from "../../application/readable-error";
import { useEngine, useServerFeature } from "../../application/state/engine-context";
import { useAction } from "../../application/ui/data/action";
import { lazyDialog } from "../../application/ui/dialogs/lazy-dialog";
import { useOwnDialog } from "../../application/ui/dialogs/own-dialog";
import { ErrorBanner } from "../../application/ui/forms/forms";
import "./message-requests.css";

/**
 * Imported only when needed, so the bar doesn't bring the report dialog's code along.
 */
const ReportPersonDialog = lazyDialog(() => import("../profile/report-person-dialog"));

/**
 * These words go to the service as they stand, as the action in the request's body.
 */
type Answer = "accept" | "decline" | "block";

/**
 * The service is told first. If it refuses, the call throws before anything else happens: the user
 * stays in the conversation, and the error reaches the banner through the action.
 */
async function answerMessageRequest(engine: Engine, conversationId: string, action: Answer): Promise<void> {
  await engine.api.call("POST", path`/v1/conversations/${conversationId}/request`, { body: { action } });
  // Before it goes, so that nobody is told that the conversation they are in isn't available.
  if (action !== "accept") navigateTo({ section: "dms" }, true);
  // Runs after each of the three answers, and is awaited, so the buttons stay disabled until the
  // conversation has been looked up again.
  await conversationChanged(engine, conversationId);
}

/**
 * Made once outside the component, so each render hands useAction the same function.
 */
const describeFailure = describeWith("Couldn't answer the request.");

interface MessageRequestBarProps {
  conversation: Conversation;
  name: string;
}

export function MessageRequestBar({ conversation, name }: MessageRequestBarProps) {
  const engine = useEngine();
  // Carries the answers only. Reporting opens a dialog and doesn't go through it.
  const action = useAction(describeFailure);
  const dialog = useOwnDialog();
  // The report button needs both this feature on the service and a known other member, because the
  // report is filed under that member's id.
  const canReport = useServerFeature("reports");
  // Found by leaving out the user's own id. The name on the bar comes from the caller instead, so
  // the bar can be drawn and answered without this member.
  const other = otherDmMember(conversation, engine.device.userId);
  // The three answers share one action, and its busy state disables every button on the bar, so a
  // second answer can't be clicked while the first is under way. Blocking here is an answer to the
  // request, sent to the same address as the other two.
  const answer = (choice: Answer) =>
    void action.run(() => answerMessageRequest(engine, conversation.id, choice));
  return (
    <section className="message-request" aria-label="Message request">
      <ErrorBanner text={action.error} />
      <p>
        <b>
          <bdi>{name}</bdi> wants to message you.
        </b>{" "}
        They can't see whether you've read this. Accept to reply; decline and they aren't told.
      </p>
      <div>
        <button type="button" className="button" disabled={action.busy} onClick={() => answer("accept")}>
          Accept
        </button>
        <button
          type="button"
          className="button secondary"
          disabled={action.busy}
          onClick={() => answer("decline")}
        >
          Decline
        </button>
        <button
          type="button"
          className="button plain message-request-block"
          disabled={action.busy}
          onClick={() => answer("block")}
        >
          Block
        </button>
        {canReport && other && (
          <button
            type="button"
            className="button secondary"
            disabled={action.busy}
            onClick={() =>
              dialog.show((onClose) => (
                <ReportPersonDialog person={{ id: other.id, name }} onClose={onClose} />
              ))
            }
          >
            Report…
          </button>
        )}
      </div>
      {dialog.ui}
    </section>
  );
}
