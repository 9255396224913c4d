/** The decorations that the user sent in, and what became of them. */
import { Trash2 } from "lucide-react";
import { path } from "../../../application/api/path";
import { useEngine } from "../../../application/state/engine-context";
import { useAction } from "../../../application/ui/data/action";
import { type AsyncData, useAsyncData } from "../../../application/ui/data/async-data";
import { Loaded } from "../../../application/ui/data/loaded";
import { useQuestion } from "../../../application/ui/dialogs/question";
import { ErrorBanner } from "../../../application/ui/forms/forms";
import { loadPhotoUrl } from "../../../application/ui/pictures/photo";
import { pluralize } from "../../../i18n/pluralize";
import {
  type DecorationSubmission,
  type OwnDecorations as OwnDecorationList,
  withdrawDecoration,
} from "../../../people/look/collectibles-api";
import { StyledAvatar } from "../../../people/look/user-avatar";
import type { TileContext } from "./decoration-tile";
import type { Wearer } from "./look-samples";

/**
 * Keyed by the status of a submission, which is looked up here directly: a new status needs a
 * label too.
 */
const STATUS_LABELS = {
  pending: "Waiting for review",
  approved: "Approved",
  rejected: "Turned down",
  removed: "Taken down",
} as const;

interface OwnDecorationsProps {
  own: AsyncData<OwnDecorationList>;
  /**
   * Supplies the wearer, the decoration now chosen and the way to choose another, so "Wear" here
   * acts on the same choice.
   */
  tiles: TileContext;
  /**
   * Called after a withdrawal has succeeded, so the parent can bring the list up to date; nothing
   * is removed from it here.
   */
  onChanged: () => void;
}

/**
 * Lists what was sent in, with a button to wear or withdraw where the status allows it. The rows
 * share one action, so while a withdrawal is running the withdraw buttons of all rows are
 * disabled, and a failure shows in the one banner above the list.
 */
export function OwnDecorations({ own, tiles, onChanged }: OwnDecorationsProps) {
  const engine = useEngine();
  const action = useAction();
  const { ask, ui } = useQuestion();
  const withdraw = (id: string) =>
    void action.run(async () => {
      // Awaited before onChanged, so a failed withdrawal goes to the action as an error and the
      // parent isn't told of a change.
      await withdrawDecoration(engine, id);
      onChanged();
    });
  // Withdrawing an approved decoration also touches the people who wear it, so its question says
  // so. For one still waiting the short question is enough.
  const askToWithdraw = ({ id, name, status }: DecorationSubmission) => {
    const text =
      status === "approved"
        ? `Take "${name}" out of the catalog? Everyone wearing it goes back to no decoration.`
        : `Withdraw "${name}"?`;
    // The withdrawal is passed along as the callback for the answer, with the id taken from the
    // row that was clicked.
    ask({ title: "Withdraw decoration", text, confirm: "Withdraw", danger: true }, () => withdraw(id));
  };
  return (
    <Loaded from={own}>
      {({ artist, pending, pendingLimit, submissions }) => (
        <>
          <ErrorBanner text={action.error} />
          <p className="faint">
            {artist && "You're a Vantro artist. "}
            {pending} of {pendingLimit} waiting for review.
          </p>
          {submissions.length === 0 && (
            <p>Nothing sent in yet. Make one and it shows up here while it's reviewed.</p>
          )}
          <ul className="decoration-own">
            {submissions.map((submission) => (
              <li key={submission.id}>
                <Submission
                  submission={submission}
                  tiles={tiles}
                  disabled={action.busy}
                  onWithdraw={() => askToWithdraw(submission)}
                />
              </li>
            ))}
          </ul>
          {ui}
        </>
      )}
    </Loaded>
  );
}

interface SubmissionProps {
  submission: DecorationSubmission;
  tiles: TileContext;
  disabled: boolean;
  onWithdraw: () => void;
}

/**
 * The status decides what a row offers: an approved decoration can be worn and withdrawn, a
 * pending one just withdrawn, and one turned down or taken down has no buttons. The number of
 * wearers appears for approved ones alone, and a reason whenever there is one.
 */
function Submission({ submission, tiles, disabled, onWithdraw }: SubmissionProps) {
  const { id, name, status, reason, wearers } = submission;
  const isApproved = status === "approved";
  // Follows the current choice in the shared context, so the button turns to "Wearing" as soon as
  // that choice holds this id.
  const isWorn = tiles.chosen === id;
  return (
    <>
      <SubmittedPicture submission={submission} who={tiles.who} />
      <span className="decoration-own-words">
        <strong dir="auto">{name}</strong>
        <span className="tag">{STATUS_LABELS[status]}</span>
        {reason && <small dir="auto">{reason}</small>}
        {isApproved && <small>{pluralize(wearers, "person wears it", "people wear it")}</small>}
      </span>
      {isApproved && (
        <button
          type="button"
          className="button secondary small"
          disabled={isWorn}
          onClick={() => tiles.onPick(id)}
        >
          {isWorn ? "Wearing" : "Wear"}
        </button>
      )}
      {(isApproved || status === "pending") && (
        <button
          type="button"
          className="icon-button"
          aria-label={`Withdraw ${name}`}
          disabled={disabled}
          onClick={onWithdraw}
        >
          <Trash2 size={16} aria-hidden />
        </button>
      )}
    </>
  );
}

/**
 * Side of the avatar in a row, in pixels. The waiting picture over it is 53 wide, which is 44 ×
 * 1.2 = 52.8 rounded; change the two together.
 */
const FACE = 44;

function SubmittedPicture({
  submission: { id, status },
  who,
}: {
  submission: DecorationSubmission;
  who: Wearer;
}) {
  // An approved decoration is drawn by the avatar itself from its id. In the other states the
  // picture is loaded separately and laid over a plain avatar.
  if (status === "approved") return <StyledAvatar {...who.face} decoration={id} size={FACE} />;
  return (
    <span className="decoration-own-picture">
      <StyledAvatar {...who.face} size={FACE} />
      <WaitingPicture id={id} />
    </span>
  );
}

/** Before its review only its maker gets the picture, so it comes with the session and not by its plain address. */
function WaitingPicture({ id }: { id: string }) {
  const engine = useEngine();
  // Loaded through the engine and again when the engine or the id changes, so a row doesn't keep
  // the picture of another submission.
  const { data: url } = useAsyncData(
    () => loadPhotoUrl(engine, path`/v2/decorations/${id}/image`, `ownDecoration:${id}`),
    [engine, id],
  );
  // Until there is a URL the avatar stands alone. The alt text is empty because the row already
  // gives the name in words.
  return url ? <img src={url} width={53} height={53} alt="" /> : null;
}
