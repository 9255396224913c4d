/** Other places of the app ask for the editor before the page is there. */
import { useEffect, useEffectEvent } from "react";

const REQUEST_EVENT = "vantro:lobby-editor";

/** The community whose page is to open its editor. */
let requested: string | null = null;

export function requestLobbyEditor(orgId: string): void {
  requested = orgId;
  window.dispatchEvent(new Event(REQUEST_EVENT));
}

function takeLobbyEditorRequest(orgId: string): boolean {
  if (requested !== orgId) return false;
  requested = null;
  return true;
}

export function useLobbyEditorRequests(orgId: string, canEdit: boolean, onRequest: () => void): void {
  const answer = useEffectEvent(() => {
    if (takeLobbyEditorRequest(orgId)) onRequest();
  });
  useEffect(() => {
    if (!canEdit) return;
    const listen = () => answer();
    listen();
    window.addEventListener(REQUEST_EVENT, listen);
    return () => window.removeEventListener(REQUEST_EVENT, listen);
  }, [canEdit]);
}
