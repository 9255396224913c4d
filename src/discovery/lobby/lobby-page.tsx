/** A community's front page: what newcomers see first. Those who look after it change it right here. */
import { useEffect, useEffectEvent, useRef, useState } from "react";
import type { LobbyView } from "../../../contract/communities/lobby-records";
import { fetchLobby, markLobbySeen } from "../../application/api/lobby-api";
import { lobbyEntryVisible } from "../../application/navigation/community-places";
import { leadOn } from "../../application/navigation/leaving";
import { navigateTo } from "../../application/navigation/routes";
import type { ScreenProps } from "../../application/navigation/screens";
import { useAppState, useEngine } from "../../application/state/engine-context";
import { serviceCache } from "../../application/state/service-cache";
import { useServedData } from "../../application/ui/data/served-data";
import { EmptyState } from "../../application/ui/empty-state";
import { ErrorBanner } from "../../application/ui/forms/forms";
import { MascotArt } from "../../application/ui/pictures/mascot-art";
import { useOrgDetail } from "../../community/permissions/access";
import { LobbyEditor } from "./editor/lobby-editor";
import { useLobbyEditor } from "./editor/use-lobby-editor";
import { useLobbyEditorRequests } from "./editor-requests";
import { LobbyBody } from "./lobby-body";
import { useLobbyChannels } from "./lobby-channels";
import { LobbyContext } from "./lobby-context";
import { applyDraftToLobbyView } from "./lobby-view";
import "./lobby-page.css";

const lobbies = serviceCache({ load: fetchLobby, follows: "communitiesRev" });

export default function LobbyScreen({ community }: Pick<ScreenProps, "community">) {
  const { detail, perms } = useOrgDetail(community?.id ?? null);
  const features = useAppState(({ server }) => server?.features) ?? [];
  const isShown = detail === null || lobbyEntryVisible(community, features, perms.canManageOrg);
  if (!community || !isShown) return <Elsewhere />;
  return <LobbyPage key={community.id} orgId={community.id} />;
}

/** The lobby has been closed, or an old address leads here. */
function Elsewhere() {
  const synced = useAppState((state) => state.synced);
  useEffect(() => {
    if (synced) leadOn(() => navigateTo({ section: "home" }, true));
  }, [synced]);
  return <main aria-busy />;
}

function LobbyPage({ orgId }: { orgId: string }) {
  const { data: view, error, reload } = useServedData(lobbies, orgId);
  useLiveRooms(orgId);
  if (view) return <OpenLobby view={view} reload={reload} />;
  if (error === null) {
    return (
      <main className="lobby-page loading" aria-label="Lobby" aria-busy>
        <span className="skeleton" />
        <span className="skeleton" />
      </main>
    );
  }
  return (
    <main className="lobby-page" aria-label="Lobby">
      <div role="alert">
        <EmptyState
          picture={<MascotArt pose="confused" size={120} />}
          title="Couldn't open the lobby"
          text={error}
        >
          <button type="button" className="button secondary" onClick={reload}>
            Try again
          </button>
        </EmptyState>
      </div>
    </main>
  );
}

/** Who talks isn't part of the community's record, so the page is asked for again when somebody comes or goes. */
function useLiveRooms(orgId: string): void {
  const lobby = lobbies(useEngine());
  const talking = useAppState(({ calls, conversations }) =>
    Object.values(calls)
      .filter(({ conversationId }) => conversations[conversationId]?.orgId === orgId)
      .map(({ id, participants = [] }) => `${id} ${participants.length}`)
      .join(),
  );
  const shown = useRef(talking);
  useEffect(() => {
    if (shown.current === talking) return;
    shown.current = talking;
    lobby.markStale(orgId);
  }, [lobby, orgId, talking]);
}

interface OpenLobbyProps {
  view: LobbyView;
  reload: () => void;
}

function OpenLobby({ view, reload }: OpenLobbyProps) {
  const { id: orgId, name } = view.community;
  const channels = useLobbyChannels(orgId);
  const { editor, opening, open, close } = useLobbyEditor(orgId, view);
  useLobbyEditorRequests(orgId, view.canEdit, () => open());
  useSeen(view, reload);
  const [wasEdited, setEdited] = useState(false);
  const closeEditor = () => {
    close();
    setEdited(true);
  };
  const lobby = {
    orgId,
    view: editor ? applyDraftToLobbyView(view, editor.settings, channels) : view,
    editor,
    editing: editor !== null && !editor.preview,
    channels,
    reload,
  };
  return (
    <LobbyContext value={lobby}>
      <main className="lobby-page" aria-label={`${name} lobby`}>
        <div className={editor?.phone ? "lobby-page-canvas scroll phone" : "lobby-page-canvas scroll"}>
          <ErrorBanner text={opening.error} />
          <LobbyBody opening={opening.busy} wasEdited={wasEdited} onEdit={open} />
        </div>
        {editor && <LobbyEditor editor={editor} onClose={closeEditor} />}
      </main>
    </LobbyContext>
  );
}

function useSeen({ seen, community }: LobbyView, reload: () => void): void {
  const engine = useEngine();
  const mark = useEffectEvent(() => void markLobbySeen(engine, community.id).then(reload, () => {}));
  useEffect(() => {
    if (!seen) mark();
  }, [seen]);
}
