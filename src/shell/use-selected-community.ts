/** Which community the frame shows. The choice is this browser's, and follows the user to their other devices. */
import { useEffect, useRef, useState } from "react";
import type { Org } from "../../contract/communities/community-records";
import { PERSONAL_WORKSPACE } from "../../contract/conversations/workspace-prefs";
import { selectWorkspace, workspaces } from "../application/api/account-api";
import { useRoute } from "../application/navigation/routes";
import { getPreferences, updatePreferences, usePreferences } from "../application/preferences/prefs";
import { useAppState, useEngine } from "../application/state/engine-context";

export function useSelectedCommunity(): Org | null {
  const preferred = usePreferences().orgId;
  const synced = useAppState((state) => state.synced);
  const { conversationId } = useRoute();
  /** Whoever has none stays where they are when somebody adds them to one. */
  const [hasNone, setNone] = useState(false);
  const selected = useAppState(({ orgs, conversations }) => {
    // A channel may be opened from anywhere: the frame around it is its own community's.
    const openId = conversationId && conversations[conversationId]?.orgId;
    const chosen = orgs.find(({ id }) => id === openId) ?? orgs.find(({ id }) => id === preferred);
    return chosen ?? (hasNone ? null : (orgs[0] ?? null));
  });
  const selectedId = selected?.id ?? null;
  useEffect(() => setNone(synced && selectedId === null), [synced, selectedId]);
  useEffect(() => {
    if (synced && getPreferences().orgId !== selectedId) updatePreferences({ orgId: selectedId });
  }, [synced, selectedId]);
  useSharedSelection(synced, selectedId);
  return selected;
}

/** What the service can't be told or asked stays as it is here. */
function useSharedSelection(synced: boolean, selectedId: string | null): void {
  const engine = useEngine();
  /** What the service knows; undefined until it was asked. */
  const [shared, setShared] = useState<string | null>();
  const latest = useRef(selectedId);
  latest.current = selectedId;

  useEffect(() => {
    if (!synced || !engine.device.account) return;
    const asked = latest.current;
    let wanted = true;
    const takeOver = async () => {
      const { selectedWorkspaceId } = await workspaces(engine);
      const isKnown = engine.state.get().orgs.some(({ id }) => id === selectedWorkspaceId);
      // Whoever has chosen another community meanwhile meant it.
      if (!wanted || !isKnown || latest.current !== asked) return asked;
      updatePreferences({ orgId: selectedWorkspaceId });
      return selectedWorkspaceId;
    };
    void takeOver()
      .catch(() => asked)
      .then((id) => wanted && setShared(id));
    return () => {
      wanted = false;
    };
  }, [engine, synced]);

  useEffect(() => {
    if (shared === undefined || shared === selectedId) return;
    setShared(selectedId);
    selectWorkspace(engine, selectedId ?? PERSONAL_WORKSPACE).catch(() => {});
  }, [engine, shared, selectedId]);
}
