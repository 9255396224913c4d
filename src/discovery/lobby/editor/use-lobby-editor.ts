/** What the editor shows of the front page, and the draft that it changes. */
import { useState } from "react";
import type {
  LobbyFeedInfo,
  LobbyLook,
  LobbySectionKey,
  LobbySettings,
  LobbyView,
} from "../../../../contract/communities/lobby-records";
import { describeWith } from "../../../application/readable-error";
import { announcePlace } from "../../../application/ui/announce";
import { type Action, useAction } from "../../../application/ui/data/action";
import { jsonEqual } from "../../../application/ui/settings/json-equal";
import type { Draft } from "../../../application/ui/settings/use-draft";
import { LOBBY_SECTIONS } from "../cards/lobby-sections";
import {
  draftOf,
  type LobbyDraft,
  listLobbyChanges,
  moveLobbySection,
  settingsOf,
  validateLobbyDraft,
} from "../lobby-draft";
import { useLobbyDraft } from "./use-lobby-draft";

const describeOpening = describeWith("Couldn't open the editor. Try again.");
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

type OnReorder = (moved: { id: string }, target: { id: string }, place: "before" | "after" | "into") => void;

export interface LobbyEditorState extends EditorPlace {
  show: (place: Partial<EditorPlace>) => void;
  draft: Draft<LobbyDraft>;
  settings: LobbySettings;
  /** Puts a card beside another one. */
  reorder: OnReorder;
  /** How many fields wait to be saved. */
  count: number;
  problem: string | null;
  /** Null while outside programs have no address to post to. */
  feed: LobbyFeedInfo | null;
  setFeed: (feed: LobbyFeedInfo | null) => void;
  /** The feed's address, from when it was made until somebody has saved it. */
  feedUrl: string | null;
  setFeedUrl: (url: string | null) => void;
  applyTemplate: (key: string) => Promise<void>;
  /** Somebody has chosen the look piece by piece, and a template would lie over it. */
  hasOwnLook: boolean;
}

interface LobbyEditing {
  /** Null while it is closed. */
  editor: LobbyEditorState | null;
  opening: Action;
  open: (selected?: EditedCard) => void;
  close: () => void;
}

export function useLobbyEditor(orgId: string, view: LobbyView): LobbyEditing {
  const [isOpen, setOpen] = useState(false);
  const [place, setPlace] = useState<EditorPlace>({
    selected: null,
    tab: "sections",
    phone: false,
    preview: false,
  });
  const opening = useAction(describeOpening);
  const template = useAction();
  const [feedUrl, setFeedUrl] = useState<string | null>(null);
  const [givenLook, setGivenLook] = useState<LobbyLook | null>(null);
  const { draft: fields, saved, load, applyTemplate, setFeed } = useLobbyDraft(orgId, view, isOpen);
  const show = (changes: Partial<EditorPlace>) => setPlace((current) => ({ ...current, ...changes }));
  // A template is a save like any other: one runs at a time, and its failure is told in the same place.
  const draft: Draft<LobbyDraft> = {
    ...fields,
    busy: fields.busy || template.busy,
    error: fields.error ?? template.error,
    change: (changes) => {
      template.setError(null);
      fields.change(changes);
    },
    discard: () => {
      fields.discard();
      show({ selected: null });
    },
  };
  const open = (selected?: EditedCard) =>
    void opening.run(async () => {
      await load();
      setOpen(true);
      show({ selected: selected ?? null });
    });
  const close = () => {
    if (fields.isDirty) fields.discard();
    template.setError(null);
    setFeedUrl(null);
    setOpen(false);
    show({ selected: null, phone: false, preview: false });
  };
  if (!isOpen || !saved) return { editor: null, opening, open, close };
  const settings = settingsOf(draft.value);
  const reorder: OnReorder = (moved, target, side) => {
    if (side === "into") return;
    const sections = moveLobbySection(settings.sections, moved.id, target.id, side);
    draft.change({ sections });
    const place = sections.findIndex(({ key }) => key === moved.id);
    const section = sections[place];
    if (section) announcePlace(place, sections.length, LOBBY_SECTIONS[section.key].title);
  };
  const editor = {
    ...place,
    show,
    draft,
    settings,
    reorder,
    count: listLobbyChanges(draftOf(saved.settings), draft.value).length,
    problem: validateLobbyDraft(draft.value),
    feed: saved.feed,
    setFeed,
    feedUrl,
    setFeedUrl,
    applyTemplate: (key: string) => template.run(async () => setGivenLook(await applyTemplate(key))),
    hasOwnLook: saved.rev > 0 && !jsonEqual(saved.settings.look, givenLook),
  };
  return { editor, opening, open, close };
}
