/** The front page's draft, and what the editor shows of it. Nothing is lost when somebody else edits it, too. */
import { useEffect, useEffectEvent, useState } from "react";
import { applyLobbyTemplate, fetchLobbySettings, saveLobbySettings } from "../../../application/api/lobby-api";
import type {
  LobbyFeedInfo,
  LobbySectionKey,
  LobbySettings,
  LobbySettingsDocument,
  LobbyView,
} from "../../../application/records/lobby";
import { describeWith } from "../../../application/readable-error";
import { useEngine } from "../../../application/state/engine-context";
import { type Action, useAction } from "../../../application/ui/action";
import { type Draft, useDraft } from "../../../application/ui/settings/use-draft";
import {
  buildLobbyPatch,
  draftOf,
  type LobbyDraft,
  listLobbyChanges,
  settingsOf,
  validateLobbyDraft,
} from "../lobby-draft";

const describeOpening = describeWith("Couldn't open the editor. Try again.");
const describeFailure = describeWith("That didn't work. Try again.");

type Saved = Pick<LobbySettingsDocument, "settings" | "rev">;

export type EditedCard = "top" | LobbySectionKey;

interface EditorPlace {
  /** The card that is being edited; null for the page as a whole. */
  selected: EditedCard | null;
  tab: "templates" | "look" | "sections";
  /** The page stands in a frame as wide as a phone. */
  phone: boolean;
  /** The page shows as members see it. */
  preview: boolean;
}

export interface LobbyEditorState extends EditorPlace {
  show: (place: Partial<EditorPlace>) => void;
  draft: Draft<LobbyDraft>;
  settings: LobbySettings;
  /** How many fields wait to be saved. */
  count: number;
  problem: string | null;
  /** Null while outside programs have no address to post to. */
  feed: LobbyFeedInfo | null;
  setFeed: (feed: LobbyFeedInfo | null) => void;
  template: Action;
  applyTemplate: (key: string) => void;
}

interface LobbyEditing {
  /** Null while it is closed. */
  editor: LobbyEditorState | null;
  opening: Action;
  open: (selected?: EditedCard) => void;
  close: () => void;
}

const readDraft = ({ settings }: Saved) => draftOf(settings);

export function useLobbyEditor(orgId: string, view: LobbyView): LobbyEditing {
  const engine = useEngine();
  const opening = useAction(describeOpening);
  const template = useAction(describeFailure);
  const [isOpen, setOpen] = useState(false);
  const [document, setDocument] = useState<LobbySettingsDocument | null>(null);
  const [place, setPlace] = useState<EditorPlace>({
    selected: null,
    tab: "sections",
    phone: false,
    preview: false,
  });
  const show = (changes: Partial<EditorPlace>) => setPlace((current) => ({ ...current, ...changes }));
  const keep = (latest: LobbySettingsDocument) => {
    setDocument(latest);
    return latest;
  };
  const load = async () => keep(await fetchLobbySettings(engine, orgId));
  const draft = useDraft<Saved, LobbyDraft>({
    stored: document ?? view,
    read: readDraft,
    load,
    save: async (value, base) =>
      keep(await saveLobbySettings(engine, orgId, buildLobbyPatch(readDraft(base), value, base.rev))),
  });

  const follow = useEffectEvent(() => {
    if (isOpen && document && view.rev > document.rev) void load().catch(() => {});
  });
  // While a save is under way, the newer revision is most likely the user's own.
  useEffect(() => {
    if (!draft.busy && view.rev > 0) follow();
  }, [view.rev, draft.busy]);

  const open = (selected?: EditedCard) =>
    void opening.run(async () => {
      await load();
      setOpen(true);
      show({ selected: selected ?? null });
    });
  const close = () => {
    if (draft.isDirty) draft.discard();
    setOpen(false);
    show({ selected: null, phone: false, preview: false });
  };
  const editor: LobbyEditorState | null = isOpen && document ? {
    ...place,
    show,
    draft,
    settings: settingsOf(draft.value),
    count: listLobbyChanges(readDraft(document), draft.value).length,
    problem: validateLobbyDraft(draft.value),
    feed: document.feed,
    setFeed: (feed) => setDocument((current) => current && { ...current, feed }),
    template,
    applyTemplate: (key) =>
      void template.run(async () => keep(await applyLobbyTemplate(engine, orgId, key, document.rev))),
  } : null;
  return { editor, opening, open, close };
}
