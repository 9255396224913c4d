/** A received file as an address for pictures, videos and sounds. It lasts as long as the view that asked for it. */
import { useCallback, useEffect, useEffectEvent, useState } from "react";
import type { AttachmentRef } from "../../../contract/messages/attachment-ref";
import { fillsMemory, type PictureSize } from "../../../contract/pictures/picture-size";
import { errorMessageOr } from "../../application/readable-error";
import { useEngine } from "../../application/state/engine-context";
import { useWhenOnline } from "../../application/ui/data/online-data";
import { isImageAttachment } from "../file-types";
import { SHARED_MAX_BYTES } from "../limits";
import { readPictureSize } from "../picture-size";
import { downloadAttachment } from "../transfers/download";

export interface AttachmentUrl {
  url: string | null;
  /** The file itself: the page's policy lets nobody fetch it from its address. */
  blob: Blob | null;
  /** Of a picture that would fill the memory: nobody draws it unasked. */
  hugeSize: PictureSize | null;
  error: string | null;
  loading: boolean;
  retry: () => void;
}

interface Outcome {
  /** The file's. */
  id: string;
  url: string | null;
  blob: Blob | null;
  hugeSize: PictureSize | null;
  error: string | null;
}

/** Loads while `load` is true; after that, nothing of the file is held any more. */
export function useAttachmentUrl(file: AttachmentRef, load: boolean): AttachmentUrl {
  const engine = useEngine();
  const [attempt, setAttempt] = useState(0);
  const [latest, setOutcome] = useState<Outcome | null>(null);
  const { id } = file;
  // Of another file, until the effect has let go of it.
  const outcome = latest?.id === id ? latest : null;
  // A large file isn't kept for others, so whoever turns away needn't wait for its end.
  const download = useEffectEvent(async (signal: AbortSignal) => {
    const isLarge = file.size > SHARED_MAX_BYTES;
    const blob = await downloadAttachment(engine, file, undefined, isLarge ? signal : undefined);
    const size = isImageAttachment(file) ? await readPictureSize(blob) : null;
    return { blob, hugeSize: size && fillsMemory(size) ? size : null };
  });

  // biome-ignore lint/correctness/useExhaustiveDependencies: another file and another attempt load anew
  useEffect(() => {
    if (!load) return;
    let url: string | null = null;
    const view = new AbortController();
    const show = (next: Outcome) => !view.signal.aborted && setOutcome(next);
    download(view.signal).then(
      ({ blob, hugeSize }) => {
        if (view.signal.aborted) return;
        url = URL.createObjectURL(blob);
        show({ id, url, blob, hugeSize, error: null });
      },
      (error) => {
        const failed = { url: null, blob: null, hugeSize: null };
        show({ id, ...failed, error: errorMessageOr(error, "Couldn't open this file.") });
      },
    );
    return () => {
      view.abort();
      if (url) URL.revokeObjectURL(url);
      setOutcome(null);
    };
  }, [engine, id, load, attempt]);

  const retry = useCallback(() => setAttempt((count) => count + 1), []);
  useWhenOnline(() => {
    if (outcome?.error) retry();
  });
  const { url = null, blob = null, hugeSize = null, error = null } = outcome ?? {};
  return { url, blob, hugeSize, error, loading: load && !outcome, retry };
}
