/** One run of saving files: what it has done, and how it goes on. */
import { useEffect, useRef, useState } from "react";
import { useEngine } from "../../../application/state/engine-context";
import { type FileToSave, runBulkSave, type SaveReport } from "./bulk-save";

/**
 * The reports start empty and fill as files are dealt with, so a file without an entry hasn't been
 * reported on yet.
 */
interface Run {
  files: readonly FileToSave[];
  /** Null for downloads. */
  folder: FileSystemDirectoryHandle | null;
  /** By key. */
  reports: Readonly<Record<string, SaveReport>>;
}

export interface BulkSaveRun {
  total: number;
  saved: number;
  failed: number;
  cancelled: number;
  running: boolean;
  /** Why the first one failed. */
  error: string | null;
  stop: () => void;
  /** With those that failed or were stopped. */
  retry: () => void;
}

export function useBulkSave() {
  const engine = useEngine();
  const [run, setRun] = useState<Run | null>(null);
  const isStopped = useRef(false);
  // Leaving the screen stops the run. The flag is cleared on mount as well, since React's strict
  // mode runs the cleanup once and then mounts again with the same ref.
  useEffect(() => {
    isStopped.current = false;
    return () => {
      isStopped.current = true;
    };
  }, []);

  const start = (files: readonly FileToSave[], folder: FileSystemDirectoryHandle | null) => {
    isStopped.current = false;
    setRun({ files, folder, reports: {} });
    // Builds on the latest state, so reports in quick succession don't overwrite each other. After
    // the run has been ended the state is null, and a late report leaves it so.
    const report = (key: string, state: SaveReport) =>
      setRun((before) => before && { ...before, reports: { ...before.reports, [key]: state } });
    void runBulkSave(engine, files, folder, report, () => isStopped.current);
  };
  return { run: run && summary(run, start, isStopped), start, end: () => setRun(null) };
}

/**
 * Derives every figure from the reports. Of 5 files with 3 saved and 1 failed, the run goes on
 * until the last one also ends as saved, failed or cancelled.
 */
function summary(
  { files, folder, reports }: Run,
  start: (files: readonly FileToSave[], folder: FileSystemDirectoryHandle | null) => void,
  isStopped: { current: boolean },
): BulkSaveRun {
  const count = (status: SaveReport["status"]) =>
    files.filter(({ key }) => reports[key]?.status === status).length;
  const [saved, failed, cancelled] = [count("saved"), count("failed"), count("cancelled")];
  return {
    total: files.length,
    saved,
    failed,
    cancelled,
    running: saved + failed + cancelled < files.length,
    error: Object.values(reports).find(({ error }) => error)?.error ?? null,
    // Only raises the flag that the run asks about; it counts as running until the remaining files
    // are reported.
    stop: () => {
      isStopped.current = true;
    },
    // Begins a new run with fresh reports: if 7 of 10 were saved, the next total is 3.
    retry: () =>
      start(
        files.filter(({ key }) => reports[key]?.status !== "saved"),
        folder,
      ),
  };
}
