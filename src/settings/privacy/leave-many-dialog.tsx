/** Leaving several communities: which, whether really, and what came of it. */
import { useState } from "react";
import type { Org } from "../../../contract/communities/community-records";
import { describeWith } from "../../application/readable-error";
import { useEngine } from "../../application/state/engine-context";
import { useAction } from "../../application/ui/data/action";
import { ModalDialog } from "../../application/ui/dialogs/dialog";
import { CancelButton } from "../../application/ui/dialogs/leaving-dialogs";
import { ErrorBanner } from "../../application/ui/forms/forms";
import { CommunityAvatar } from "../../application/ui/pictures/user-photos";
import { LEAVE_MANY_MAX, type LeaveResult, leaveCommunities } from "../../community/org-api";
import { pluralize } from "../../i18n/pluralize";
import { leaveManyResultLines } from "./leave-results";
import "./leave-many-dialog.css";

const TITLE = "Leave several communities";

const describeFailure = describeWith("Couldn't leave those communities. Try again.");

/**
 * The result is itself the third step, so there can be no last page without one.
 */
type Step = "pick" | "confirm" | LeaveResult;

/**
 * Holds what outlives a single step and shows one of three dialogs: picking, confirming, and the
 * result. Picking and confirming can go back and forth; from the result there is only closing.
 */
export function LeaveManyDialog({ onClose }: { onClose: () => void }) {
  const engine = useEngine();
  // As they were at first: the ones that are left go from the state, and still have to be named.
  const [orgs] = useState(() =>
    [...engine.state.get().orgs].sort((one, other) => one.name.localeCompare(other.name)),
  );
  // Kept here and not in Picking, which is gone during the confirmation; that way Back finds the
  // same boxes ticked.
  const [ticked, setTicked] = useState<readonly string[]>([]);
  const [step, setStep] = useState<Step>("pick");
  if (step === "pick") {
    return <Picking {...{ orgs, ticked, onClose }} onTick={setTicked} onNext={() => setStep("confirm")} />;
  }
  if (step === "confirm") {
    // Filtering the sorted list, rather than looking up the ticked ids, names the communities in
    // alphabetical order and not in the order they were ticked.
    const chosen = orgs.filter(({ id }) => ticked.includes(id));
    // Setting the step to the result is what leads on to the last page.
    return <Confirming {...{ chosen, onClose }} onBack={() => setStep("pick")} onLeft={setStep} />;
  }
  // Both words are dealt with above, so the step can only be a result here.
  return <Left result={step} orgs={orgs} onClose={onClose} />;
}

interface PickingProps {
  orgs: readonly Org[];
  ticked: readonly string[];
  onTick: (ticked: readonly string[]) => void;
  onNext: () => void;
  onClose: () => void;
}

function Picking({ orgs, ticked, onTick, onNext, onClose }: PickingProps) {
  const footer = (
    <>
      <CancelButton />
      <button type="button" className="button danger" disabled={ticked.length === 0} onClick={onNext}>
        Next
      </button>
    </>
  );
  // The dialog counts as written in once something is ticked. The confirmation always does, since
  // it can't be reached without a tick.
  return (
    <ModalDialog title={TITLE} isWritten={ticked.length > 0} onClose={onClose} footer={footer}>
      <div className="leave-many-dialog">
        <p>Tick the communities to leave. You'll leave all their channels.</p>
        <ul aria-label="Your communities">
          {orgs.map((org) => (
            <li key={org.id}>
              <CommunityTick
                {...org}
                isTicked={ticked.includes(org.id)}
                onTick={() => onTick(toggled(ticked, org.id))}
              />
            </li>
          ))}
        </ul>
      </div>
    </ModalDialog>
  );
}

/**
 * Answers the next list of ids without changing the old one, since that is React state. Each id is
 * in it at most once.
 */
function toggled(ticked: readonly string[], id: string): readonly string[] {
  if (ticked.includes(id)) return ticked.filter((other) => other !== id);
  // At the limit the same list comes back, so one more tick changes nothing and the box stays
  // empty. Unticking is handled above and works at the limit too.
  return ticked.length < LEAVE_MANY_MAX ? [...ticked, id] : ticked;
}

interface CommunityTickProps extends Pick<Org, "id" | "name" | "photoRev" | "myRole"> {
  isTicked: boolean;
  onTick: () => void;
}

function CommunityTick({ id, name, photoRev, myRole, isTicked, onTick }: CommunityTickProps) {
  // An owner can't leave this way. The disabled box keeps such a community out of the ticked ids,
  // and so out of the request.
  const isOwned = myRole === "OWNER";
  // The label encloses the whole row, so a click on the name or picture ticks the box as well.
  return (
    <label className="leave-many-dialog-row">
      <input type="checkbox" className="checkbox" checked={isTicked} disabled={isOwned} onChange={onTick} />
      <CommunityAvatar orgId={id} name={name} photoRev={photoRev} size={28} />
      <span dir="auto">{name}</span>
      {isOwned && <small>You own this</small>}
    </label>
  );
}

interface ConfirmingProps {
  chosen: readonly Org[];
  onBack: () => void;
  onLeft: (result: LeaveResult) => void;
  onClose: () => void;
}

function Confirming({ chosen, onBack, onLeft, onClose }: ConfirmingProps) {
  const engine = useEngine();
  // While the request runs, busy disables both buttons: it can't be sent twice, and one can't go
  // back to change the ticks under it. A failure shows in the banner and leaves this step open for
  // another try.
  const { busy, error, run } = useAction(describeFailure);
  // All ids go out in one call. The result is handed on only once that has succeeded, so a thrown
  // error never reaches the last page.
  const ids = chosen.map(({ id }) => id);
  const count = pluralize(chosen.length, "community", "communities");
  const footer = (
    <>
      <button type="button" className="button secondary" disabled={busy} onClick={onBack}>
        Back
      </button>
      <button
        type="button"
        className="button danger"
        disabled={busy}
        onClick={() => void run(async () => onLeft(await leaveCommunities(engine, ids)))}
      >
        {busy ? "Leaving…" : `Leave ${count}`}
      </button>
    </>
  );
  return (
    <ModalDialog title={TITLE} isWritten onClose={onClose} footer={footer}>
      <div className="leave-many-dialog">
        <ErrorBanner text={error} />
        <p>Leave these {count}? You can come back with a new invitation, or from Discover if they're open.</p>
        <ul>
          {chosen.map(({ id, name }) => (
            <li key={id} dir="auto">
              {name}
            </li>
          ))}
        </ul>
      </div>
    </ModalDialog>
  );
}

interface LeftProps {
  result: LeaveResult;
  orgs: readonly Org[];
  onClose: () => void;
}

function Left({ result, orgs, onClose }: LeftProps) {
  // The result is put into words with names from the list taken at the opening, because a
  // community that was left is no longer in the state.
  const names = new Map(orgs.map(({ id, name }) => [id, name]));
  const footer = (
    <button type="button" className="button" data-autofocus onClick={onClose}>
      Done
    </button>
  );
  // Nothing is left to lose here, so this step isn't marked as written in. The status role lets
  // screen readers announce the outcome. Each line is its own key, which needs the lines to differ
  // from one another.
  return (
    <ModalDialog title={TITLE} onClose={onClose} footer={footer}>
      <div className="leave-many-dialog" role="status">
        {leaveManyResultLines(result, names).map((line) => (
          <p key={line}>{line}</p>
        ))}
      </div>
    </ModalDialog>
  );
}
