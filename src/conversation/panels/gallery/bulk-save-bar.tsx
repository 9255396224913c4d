/** Over files to choose from: how many are chosen, where they go, and how far the saving is. */
import { X } from "lucide-react";
import { useState } from "react";
import { pluralize } from "../../../i18n/pluralize";
import { bulkSaveKey, planBulkSave } from "./bulk-save";
import type { GalleryFile } from "./gallery-items";
import { canPickFolder, pickFolder } from "./save-file";
import { type BulkSaveRun, useBulkSave } from "./use-bulk-save";
import "./bulk-save-bar.css";

/**
 * The choice is held by the parent, so the bar and the files it stands over can share it.
 */
export interface BulkSelection {
  /** Keys of files; null while none are being chosen. */
  selected: ReadonlySet<string> | null;
  /**
   * Replaces the whole set. An empty set keeps choosing open with nothing chosen, while null ends
   * it.
   */
  select: (keys: ReadonlySet<string> | null) => void;
}

interface BulkSaveBarProps {
  items: readonly GalleryFile[];
  selected: ReadonlySet<string>;
  onSelect: BulkSelection["select"];
}

/**
 * Has two faces: the chooser, and the progress of a run once there is one. The state hooks stand
 * above the early return because React needs them called in the same order on every render.
 */
export function BulkSaveBar({ items, selected, onSelect }: BulkSaveBarProps) {
  const { run, start, end } = useBulkSave();
  const [problem, setProblem] = useState<string | null>(null);
  // Ends the run and the choosing together; ending the run alone would bring the chooser back with
  // the old choice.
  const done = () => {
    end();
    onSelect(null);
  };
  if (run) return <RunningBar run={run} onDone={done} />;

  // Plans first and asks for a folder after, so nobody picks a folder for files that are then
  // refused.
  const save = async () => {
    setProblem(null);
    // Follows the order of items, not the order in which files were ticked. The keys must come
    // from bulkSaveKey on both sides to match.
    const plan = planBulkSave(items.filter((item) => selected.has(bulkSaveKey(item))));
    if ("problem" in plan) return setProblem(plan.problem);
    // A browser without a folder picker is treated like a refusal: both start the run with null,
    // which means separate downloads. "cancelled" starts nothing and leaves the choice as it was.
    const folder = canPickFolder() ? await pickFolder() : "refused";
    if (folder !== "cancelled") start(plan.files, folder === "refused" ? null : folder);
  };
  // Reached when save rejects, for instance because pickFolder throws. The choice stays, so
  // another folder can be tried.
  const noFolder = () => setProblem("That folder can't be written to. Choose another.");
  return (
    <div className="bulk-save-bar">
      <p role="status">
        {pluralize(selected.size, "file selected", "files selected")}
        {problem && <span className="bulk-save-bar-problem"> · {problem}</span>}
      </p>
      <button
        type="button"
        className="button secondary small"
        onClick={() => onSelect(new Set(items.map(bulkSaveKey)))}
      >
        Select all
      </button>
      <button
        type="button"
        className="button small"
        disabled={selected.size === 0}
        onClick={() => save().catch(noFolder)}
      >
        {canPickFolder() ? "Save to a folder…" : "Download"}
      </button>
      <button
        type="button"
        className="icon-button"
        aria-label="Stop selecting"
        onClick={() => onSelect(null)}
      >
        <X size={16} aria-hidden />
      </button>
    </div>
  );
}

function RunningBar({ run, onDone }: { run: BulkSaveRun; onDone: () => void }) {
  const { total, saved, failed, cancelled, running, error, stop, retry } = run;
  // The file under way is the one after those finished: with 2 saved and 1 failed of 5 it reads
  // "Saving 4 of 5… · 1 failed". At the end, 3 saved, 1 failed and 1 stopped read "Saved 3 of 5 ·
  // 1 failed · 1 stopped". Parts that don't apply are false or empty and are filtered out.
  const parts = [
    running ? `Saving ${saved + failed + 1} of ${total}…` : `Saved ${saved} of ${total}`,
    failed > 0 && `${failed} failed`,
    cancelled > 0 && `${cancelled} stopped`,
    !running && error,
  ];
  // What retry can still take up: failed and stopped files together, 2 in the example above.
  const open = failed + cancelled;
  return (
    <div className="bulk-save-bar">
      <p role="status">{parts.filter(Boolean).join(" · ")}</p>
      {running && (
        <button type="button" className="button secondary small" onClick={stop}>
          Stop
        </button>
      )}
      {!running && open > 0 && (
        <button type="button" className="button secondary small" onClick={retry}>
          Retry ({open})
        </button>
      )}
      {!running && (
        <button type="button" className="button small" onClick={onDone}>
          Done
        </button>
      )}
    </div>
  );
}
