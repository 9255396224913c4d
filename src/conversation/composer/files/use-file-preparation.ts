/** Makes files ready for their upload, and tells how far that is. The user may call it off. */
import { useState } from "react";
import { beginBusy } from "../../../application/busy";
import { getPreferences } from "../../../application/preferences/prefs";
import { useWork } from "../../../application/ui/keys/held-focus";
import { preparePhoto } from "../../../expressions/prepare-photo";
import { throwIfUploadCancelled } from "../../../media/transfers/transfer-rules";
import type { FileQuality } from "./picked-files";

interface Preparation {
  status: string;
  cancel: () => void;
}

export interface FilePreparation {
  /** While it runs. */
  running: Preparation | null;
  /** Fails with `UploadCancelled` when the user calls it off. */
  prepare(files: readonly File[], quality: FileQuality): Promise<File[]>;
}

export function useFilePreparation(): FilePreparation {
  const [running, setRunning] = useState<Preparation | null>(null);
  useWork(running !== null);
  const prepare: FilePreparation["prepare"] = async (files, quality) => {
    const controller = new AbortController();
    const { signal } = controller;
    const tell = (status: string) => setRunning({ status, cancel: () => controller.abort() });
    // Until the transfers have the files, nothing but this page knows of them.
    const endBusy = beginBusy();
    tell("Preparing uploads…");
    try {
      const prepared: File[] = [];
      for (const file of files) {
        prepared.push(quality === "original" ? file : await makeSmaller(file, signal, tell));
        throwIfUploadCancelled(signal);
      }
      return prepared;
    } catch (error) {
      throwIfUploadCancelled(signal);
      throw error;
    } finally {
      endBusy();
      setRunning(null);
    }
  };
  return { running, prepare };
}

async function makeSmaller(file: File, signal: AbortSignal, tell: (status: string) => void): Promise<File> {
  if (!file.type.startsWith("video/")) {
    return preparePhoto(file, getPreferences().uploadQuality === "hd" ? "hd" : "auto");
  }
  // Most messages have no video.
  const { optimizeVideo } = await import("../../../media/transfers/optimize-video");
  return optimizeVideo(file, signal, (percent) => tell(`Optimizing video… ${percent}%`));
}
