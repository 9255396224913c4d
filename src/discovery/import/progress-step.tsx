/** How an import goes on. The service does it, also when nobody looks. */
import { useEffect, useEffectEvent } from "react";
import { type DiscordImport, isImportFinished } from "../../../contract/communities/import-records";
import { describeWith, failWith } from "../../application/readable-error";
import { useEngine } from "../../application/state/engine-context";
import { useAction } from "../../application/ui/data/action";
import { type AsyncData, useAsyncData } from "../../application/ui/data/async-data";
import { ErrorBanner } from "../../application/ui/forms/forms";
import { SkeletonRows } from "../../application/ui/skeleton";
import { QuickInviteBox } from "../../community/invitations/invite-links";
import { openCommunity } from "../../community/open-community";
import { type FollowedImport, fetchDiscordImport, retryDiscordImport } from "./import-api";
import { DiscordImportItems } from "./import-items";

/**
 * Counted from an answer and not from the request before it, so a slow service isn't asked again
 * while it still works on the last look.
 */
const LOOK_AGAIN_MS = 1000;

const STATUS_TEXTS: Readonly<Record<DiscordImport["status"], string>> = {
  running: "Importing…",
  completed: "Import finished",
  completed_with_errors: "Finished, with some items that failed",
  failed: "The import stopped",
  interrupted: "The import was interrupted",
};

const describeRetry = describeWith("Couldn't retry. Try again.");

interface ProgressStepProps {
  importId: string;
  onClose: () => void;
}

/**
 * Shows whatever the last look brought. Retrying and checking again don't change the view
 * themselves; both end in a reload, whose answer does.
 */
export function ProgressStep({ importId, onClose }: ProgressStepProps) {
  const engine = useEngine();
  const followed = useFollowedImport(importId);
  const retrying = useAction(describeRetry);
  const retry = () =>
    retrying.run(async () => {
      await retryDiscordImport(engine, importId);
      // Only after the service has accepted the retry. If the new answer says that the import is
      // running, the regular looks start again by themselves.
      followed.reload();
    });
  // Used in two places: alone when the first look failed, and above the last known items when a
  // later one did.
  const lost = (
    <ErrorBanner text={followed.error}>
      <button type="button" className="button secondary small" onClick={followed.reload}>
        Check again
      </button>
    </ErrorBanner>
  );
  if (!followed.data) return followed.error ? lost : <SkeletonRows />;
  const { import: state, items } = followed.data;
  // The bar adds up all that is settled: with 6 done, 1 failed and 2 skipped of 10 it stands at 9.
  // Its maximum is at least 1, because a total of 0 is no valid maximum for a progress element.
  const { orgId, counts, status } = state;
  const isFinished = isImportFinished(state);
  // An import that was interrupted or stopped may have no failed items, only ones it never
  // reached, so the status counts as well as the number. A running import can't be retried.
  const canRetry = isFinished && (counts.failed > 0 || status === "interrupted" || status === "failed");
  return (
    <>
      <div className="discord-import-dialog-progress">
        <h3 role="status">{STATUS_TEXTS[status]}</h3>
        <p className="muted">{countsText(counts)}</p>
        {!isFinished && <p className="muted">It goes on if you close this.</p>}
        <progress
          className="progress"
          aria-label="Import progress"
          max={Math.max(counts.total, 1)}
          value={counts.done + counts.failed + counts.skipped}
        />
      </div>
      {lost}
      <ErrorBanner text={state.error} />
      <ErrorBanner text={retrying.error} />
      {canRetry && (
        <button
          type="button"
          className="button secondary"
          disabled={retrying.busy}
          onClick={() => void retry()}
        >
          Retry what didn't finish
        </button>
      )}
      {isFinished && orgId && (
        <section aria-label="Invite your members" className="discord-import-dialog-preview">
          <h3>Invite your members</h3>
          <p className="muted">Share this link in your Discord server so people can join on Vantro.</p>
          <QuickInviteBox orgId={orgId} />
          <button
            type="button"
            className="button secondary"
            onClick={() => {
              // The dialog closes first, then the community opens in its place.
              onClose();
              openCommunity(orgId);
            }}
          >
            Open the community
          </button>
        </section>
      )}
      <DiscordImportItems items={items} />
    </>
  );
}

/**
 * For example, 3 done, 1 skipped, 0 failed and 2 pending give "3 made · 1 left out · 0 failed · 2
 * to go". With nothing pending the last part is gone.
 */
function countsText({ done, skipped, failed, pending }: DiscordImport["counts"]): string {
  const rest = pending > 0 ? ` · ${pending} to go` : "";
  return `${done} made · ${skipped} left out · ${failed} failed${rest}`;
}

/** Asks again a moment after each answer until it is over. After a failure it waits to be told. */
function useFollowedImport(importId: string): AsyncData<FollowedImport> {
  const engine = useEngine();
  const followed = useAsyncData(
    () =>
      fetchDiscordImport(engine, importId).catch(
        failWith("Lost track of the import. It carries on; check again."),
      ),
    [engine, importId],
  );
  const { data, error } = followed;
  // False before the first answer, after a failure and once the import is finished; no timer is
  // set in these cases.
  const goesOn = data !== null && error === null && !isImportFinished(data.import);
  // Calls the `reload` of the latest render without being a dependency, so a new function doesn't
  // restart the timer.
  const lookAgain = useEffectEvent(() => followed.reload());
  // biome-ignore lint/correctness/useExhaustiveDependencies: each answer sets the next look off
  useEffect(() => {
    // `goesOn` stays true from one running answer to the next, so `data` among the dependencies is
    // what sets the next timer. Without it there would be one further look and no more.
    if (!goesOn) return;
    const timer = setTimeout(() => lookAgain(), LOOK_AGAIN_MS);
    // Drops the waiting look when new data arrives or the view closes, so at most one timer is
    // pending.
    return () => clearTimeout(timer);
  }, [data, goesOn]);
  return followed;
}
