/** What is made in a dialog before it is sent. It outlives the form that has opened it, which a lock may close for a while. */
import type { RefObject } from "react";
import { flushSync } from "react-dom";
import type { RichContent } from "../../application/messages/rich-content";
import { useEngine } from "../../application/state/engine-context";
import { lazyDialog } from "../../application/ui/dialogs/lazy-dialog";
import { ShareProfileDialog } from "../../people/profile/shared-profile";

const PollBuilderDialog = lazyDialog(() => import("./poll-builder-dialog"));
const ShareLocationDialog = lazyDialog(() => import("./share-location-dialog"));

export type ShareKind = "poll" | "contact" | "location";

export type SendShared = (rich: RichContent) => void;

/** What the open form gives to the dialog, and takes from it. */
export interface Sharing {
  open: (kind: ShareKind) => void;
  /** How the form sends what was made. */
  send: RefObject<SendShared | null>;
}

interface ShareDialogProps {
  kind: ShareKind;
  /** Empty while nobody can write there. */
  send: RefObject<SendShared | null>;
  onClose: () => void;
}

export function ShareDialog({ kind, send, onClose }: ShareDialogProps) {
  const engine = useEngine();
  const share = (rich: RichContent) => {
    if (!send.current) return engine.notice("info", "You can't post here right now.");
    // The dialog gives the focus back first, so that it stays wherever the sending takes it.
    flushSync(onClose);
    send.current(rich);
  };
  if (kind === "poll") {
    return <PollBuilderDialog onSend={(poll) => share({ poll })} onClose={onClose} />;
  }
  if (kind === "contact") {
    return <ShareProfileDialog onSend={(contact) => share({ contact })} onClose={onClose} />;
  }
  return <ShareLocationDialog onSend={(location) => share({ location })} onClose={onClose} />;
}
