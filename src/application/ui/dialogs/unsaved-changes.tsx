import { useEffect, useState } from "react";
import { askBeforeLeaving, useLeaveGuard } from "../../navigation/leaving";
import { ModalDialog } from "./dialog";

interface UnsavedChangesProps {
  active: boolean;
  question?: string;
}

/** Stands beside whatever can hold unsaved changes. While it does, nobody leaves the page without having been asked. */
export function UnsavedChanges({ active, question = "Discard your changes?" }: UnsavedChangesProps) {
  const [leave, setLeave] = useState<(() => void) | null>(null);
  useLeaveGuard(active);
  useEffect(() => {
    if (!active) return;
    const stopAsking = askBeforeLeaving((go) => setLeave(() => go));
    return () => {
      stopAsking();
      setLeave(null);
    };
  }, [active]);
  if (!leave) return null;
  const stay = () => setLeave(null);
  const discard = () => {
    // What is left may still refuse to be, and says why beneath.
    stay();
    leave();
  };
  const footer = (
    <>
      <button type="button" className="button secondary" data-autofocus onClick={stay}>
        Keep editing
      </button>
      <button type="button" className="button danger" onClick={discard}>
        Discard
      </button>
    </>
  );
  return (
    <ModalDialog title={question} onClose={stay} footer={footer}>
      <p>What you changed on this page hasn't been saved.</p>
    </ModalDialog>
  );
}
