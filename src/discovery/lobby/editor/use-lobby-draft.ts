/** The draft of a front page, laid over what is saved. Nothing is lost when somebody else edits it, too. */
import { useEffect, useEffectEvent, useState } from "react";
import type {
  LobbyFeedInfo,
  LobbyLook,
  LobbySettingsDocument,
  LobbyView,
} from "../../../../contract/communities/lobby-records";
import {
  applyLobbyTemplate,
  fetchLobbySettings,
  LobbyStale,
  saveLobbySettings,
} from "../../../application/api/lobby-api";
import { useEngine } from "../../../application/state/engine-context";
import { type Draft, useDraft } from "../../../application/ui/settings/use-draft";
import { buildLobbyPatch, draftOf, type LobbyDraft } from "../lobby-draft";

type Saved = Pick<LobbySettingsDocument, "settings" | "rev">;

interface OpenLobbyDraft {
  draft: Draft<LobbyDraft>;
  /** As it was last loaded or saved; null until the editor is first opened. */
  saved: LobbySettingsDocument | null;
  load: () => Promise<unknown>;
  /** Answers with the look that the page has from then on. */
  applyTemplate: (key: string) => Promise<LobbyLook>;
  setFeed: (feed: LobbyFeedInfo | null) => void;
}

const readDraft = ({ settings }: Saved) => draftOf(settings);

export function useLobbyDraft(orgId: string, view: LobbyView, isOpen: boolean): OpenLobbyDraft {
  const engine = useEngine();
  const [saved, setSaved] = useState<LobbySettingsDocument | null>(null);
  const keep = (latest: LobbySettingsDocument) => {
    setSaved(latest);
    return latest;
  };
  const load = async () => keep(await fetchLobbySettings(engine, orgId));
  const draft = useDraft<Saved, LobbyDraft>({
    stored: saved ?? view,
    read: readDraft,
    load,
    save: async (value, base) =>
      keep(await saveLobbySettings(engine, orgId, buildLobbyPatch(readDraft(base), value, base.rev))),
  });

  const follow = useEffectEvent(() => {
    if (isOpen && saved && view.rev > saved.rev) void load().catch(() => {});
  });
  // While a save is under way, the newer revision is most likely the user's own.
  useEffect(() => {
    if (!draft.busy && view.rev > 0) follow();
  }, [view.rev, draft.busy]);

  const applyTemplate = async (key: string) => {
    try {
      return keep(await applyLobbyTemplate(engine, orgId, key, (saved ?? view).rev)).settings.look;
    } catch (error) {
      if (error instanceof LobbyStale) await load();
      throw error;
    }
  };
  const setFeed = (feed: LobbyFeedInfo | null) => setSaved((current) => current && { ...current, feed });
  return { draft, saved, load, applyTemplate, setFeed };
}
