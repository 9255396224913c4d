/*
 * Offers the way into the collectibles studio from the profile settings, if the server has the
 * feature. The studio's code is imported lazily, and the dialog is mounted only while it is open
 * and the user is known.
 */
import { ChevronRight, Gem } from "lucide-react";
import { useState } from "react";
import { useServerFeature } from "../../../application/state/engine-context";
import { lazyDialog } from "../../../application/ui/dialogs/lazy-dialog";
import type { OwnUser } from "../../../people/own-user";

const CollectiblesStudio = lazyDialog(() => import("./collectibles-studio"));

/**
 * With `user` still null, a press is remembered in `isOpen` and the dialog appears once the user
 * is there.
 */
export function CollectiblesEntryCard({ user }: { user: OwnUser | null }) {
  const isOffered = useServerFeature("profile-collectibles");
  const [isOpen, setOpen] = useState(false);
  if (!isOffered) return null;
  return (
    <>
      <button type="button" className="look-entry" onClick={() => setOpen(true)}>
        <Gem size={20} aria-hidden />
        <span className="two-lines">
          <strong>Your profile. Your universe.</strong>
          <small>Explore the Dadediziv collection · frames, themes & more</small>
        </span>
        <ChevronRight className="turns" size={18} aria-hidden />
      </button>
      {isOpen && user && <CollectiblesStudio user={user} onClose={() => setOpen(false)} />}
    </>
  );
}
