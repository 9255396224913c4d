/** What the cards and the editor of the open front page share. */
import { createContext, useContext } from "react";
import type { LobbyView } from "../../../contract/communities/lobby-records";
import type { LobbyEditorState } from "./editor/use-lobby-editor";
import type { LobbyChannel } from "./lobby-view";

interface Lobby {
  orgId: string;
  /** What the page shows: while it is edited, the draft. */
  view: LobbyView;
  /** Null while it is closed. */
  editor: LobbyEditorState | null;
  /** The editor is open, and doesn't show the page as members see it. */
  editing: boolean;
  /** Those that the page could lead to. */
  channels: readonly LobbyChannel[];
  reload: () => void;
}

export const LobbyContext = createContext<Lobby | null>(null);

export function useLobby(): Lobby {
  const lobby = useContext(LobbyContext);
  if (!lobby) throw new Error("useLobby outside the lobby");
  return lobby;
}
