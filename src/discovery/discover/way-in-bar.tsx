/** At the foot of a community that somebody looks at: the button that lets them in, or why there is none. */
import type { ReactNode } from "react";
import type { CommunityPreview } from "../../../contract/communities/discovery-records";
import { useEngine } from "../../application/state/engine-context";
import { InfoBanner } from "../../application/ui/forms/forms";
import { useRedrawAt } from "../../application/ui/redraw-at";
import { openCommunity } from "../../community/open-community";
import type { Application } from "./application-form";
import { withdrawApplication } from "./discover-api";
import { useJoinOpenCommunity } from "./joining";
import { type WayIn, wayInto } from "./way-in";

interface WayIntoProps {
  preview: CommunityPreview;
  /**
   * Shared with the form itself: whether it is open, its id, and the action whose `busy` locks the
   * buttons here.
   */
  application: Application;
  onClose: () => void;
}

/**
 * Asks `wayInto` which way applies and draws that one. Joining and withdrawing both run through
 * the application's `action`, so while one of them is busy its button can't be pressed again.
 */
export function WayInto({ preview, application, onClose }: WayIntoProps) {
  const engine = useEngine();
  const { community, application: last } = preview;
  const { action } = application;
  const join = useJoinOpenCommunity();
  // The end of a pause changes no state by itself. Without a redraw at that moment, the bar would
  // go on saying "paused" until something else drew it.
  useRedrawAt(community.invitesPausedUntil);
  const enter = () => {
    onClose();
    openCommunity(community.id);
  };
  // Offered only while the last application is pending. If the request fails, `onChanged` isn't
  // reached and the error goes to `action.run`.
  const withdraw = async () => {
    if (last) await withdrawApplication(engine, last.id);
    application.onChanged();
  };
  // Typed as a record over WayIn, so a way added there without a drawing here doesn't compile.
  // They are functions so that only the chosen one is built.
  const draw: Record<WayIn, () => ReactNode> = {
    banned: () => (
      <p className="banner error" role="alert">
        You've been banned from this community.
      </p>
    ),
    open: () => <WideButton label="Open community" onClick={enter} />,
    paused: () => <InfoBanner text="This community has paused new members for now. Try again later." />,
    waiting: () => (
      <>
        <InfoBanner text="Your application is waiting for the moderators." />
        <button
          type="button"
          className="button secondary"
          disabled={action.busy}
          onClick={() => void action.run(withdraw)}
        >
          Withdraw application
        </button>
      </>
    ),
    // A denied application isn't pending, so `wayInto` passes over it and one may apply again,
    // with a note about the last time.
    apply: () => <ApplyingBar application={application} wasDenied={last?.status === "denied"} />,
    // `left` tells `join` whether the person has gone meanwhile. If so, they get a notice instead
    // of being taken to the community.
    join: () => (
      <WideButton
        label={action.busy ? "Joining…" : "Join community"}
        disabled={action.busy}
        onClick={() => void action.run((left) => join(community.id, left))}
      />
    ),
    invitation: () => <InfoBanner text="This community is invite-only. Ask a member for an invitation." />,
  };
  // The clock is read at each drawing, which is what makes the redraw above useful.
  return draw[wayInto(preview, Date.now())]();
}

interface WideButtonProps {
  label: string;
  disabled?: boolean;
  onClick: () => void;
}

function WideButton({ label, disabled, onClick }: WideButtonProps) {
  return (
    <button type="button" className="button wide" disabled={disabled} onClick={onClick}>
      {label}
    </button>
  );
}

/**
 * Before the form is open, one button that opens it; after that, Cancel and Send. Cancel only
 * closes the form.
 */
function ApplyingBar({ application, wasDenied }: { application: Application; wasDenied: boolean }) {
  const { formId, isOpen, setOpen, action } = application;
  if (!isOpen) {
    return (
      <>
        {wasDenied && <InfoBanner text="Your last application wasn't accepted. You can apply again." />}
        <WideButton label="Apply to join" disabled={action.busy} onClick={() => setOpen(true)} />
      </>
    );
  }
  // The send button stands outside the form and is tied to it by `formId`. It submits nothing
  // unless the form carries that same id.
  return (
    <>
      <p className="faint">The community's moderators read your answers.</p>
      <button type="button" className="button secondary" onClick={() => setOpen(false)}>
        Cancel
      </button>
      <button type="submit" form={formId} className="button" disabled={action.busy}>
        Send application
      </button>
    </>
  );
}
