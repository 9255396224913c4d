import { describeWith } from "../../application/readable-error";
import { useEngine } from "../../application/state/engine-context";
import { useAction } from "../../application/ui/data/action";
import { ErrorBanner } from "../../application/ui/forms/forms";
import { blockUser, unblockUser } from "../../people/privacy";
import { useBlocked } from "../../people/profile/use-shown-profile";
import { ConfirmedButton } from "./confirmed-button";
import { SubjectCard } from "./subject-card";

const describeBlock = describeWith("Couldn't block.");
const describeUnblock = describeWith("Couldn't unblock.");

/** Ends what somebody can send to the user, and lets it begin again. Nothing shows until it is known which. */
export function BlockCard({ userId, name }: { userId: string; name: string }) {
  const engine = useEngine();
  const blocking = useAction(describeBlock);
  const unblocking = useAction(describeUnblock);
  const [isBlocked, setBlocked] = useBlocked(userId);
  if (isBlocked === null) return null;
  const block = async () => {
    await blockUser(engine, userId);
    setBlocked(true);
  };
  const unblock = async () => {
    await unblockUser(engine, userId);
    setBlocked(false);
  };
  return (
    <SubjectCard>
      <ErrorBanner text={blocking.error ?? unblocking.error} />
      {isBlocked ? (
        <>
          <p>
            <span className="tag">Blocked</span> Messages from <bdi>{name}</bdi> don't reach you.
          </p>
          <button
            type="button"
            className="button secondary small"
            disabled={unblocking.busy}
            onClick={() => void unblocking.run(unblock)}
          >
            Unblock
          </button>
        </>
      ) : (
        <ConfirmedButton
          label={`Block ${name}`}
          question={
            <>
              Block <bdi>{name}</bdi>? Their messages won't reach you, and they aren't told.
            </>
          }
          confirm="Block"
          action={blocking}
          onConfirm={block}
        />
      )}
    </SubjectCard>
  );
}
