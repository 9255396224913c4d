/** The sections of the user's own that a conversation can stand in. */
import { ArrowDown, ArrowUp, FolderInput, FolderPlus } from "lucide-react";
import type { Conversation } from "../../../contract/conversations/conversation-records";
import type { Engine } from "../../application/engine/engine";
import { conversationDisplayName } from "../../application/lists/conversation-names";
import { conversationPlacement, workspaceIdFor } from "../../application/preferences/arrangement";
import { newSectionId, type PrefOp } from "../../application/preferences/workspace-prefs-changes";
import { arrange } from "../../application/preferences/workspace-prefs-sync";
import { useAppState, useEngine } from "../../application/state/engine-context";
import { announcePlace } from "../../application/ui/announce";
import type { ShowDialog } from "../../application/ui/dialogs/own-dialog";
import type { MenuGroup } from "../../application/ui/menus/menu";
import { SectionNameDialog } from "../sidebar/section-name-dialog";

/** `inPlace`: the row stands among the starred or in a section, where it can be moved. */
export function useSectionEntries(conversation: Conversation, inPlace: boolean, show: ShowDialog): MenuGroup {
  const engine = useEngine();
  const { id: conversationId } = conversation;
  const prefs = useAppState(({ nav }) => nav[workspaceIdFor(conversation)]);
  const { starred, sectionId } = conversationPlacement(prefs, conversationId);
  const others = prefs?.sections.filter(({ id }) => id !== sectionId) ?? [];
  const change = (op: PrefOp<"place" | "move">) => {
    void arrange(engine, conversationId, op);
    announceArranged(engine, conversation);
  };
  const place = (next: string | null) =>
    change({ op: "place", conversationId, sectionId: next, starred: false });
  const move = (delta: number) => change({ op: "move", conversationId, delta });
  const create = () =>
    show((onClose) => <NewSectionDialog conversationId={conversationId} onClose={onClose} />);
  return [
    others.map(({ id, name }) => ({
      label: `Move to ${name}`,
      icon: FolderInput,
      onSelect: () => place(id),
    })),
    { label: "Move to a new section…", icon: FolderPlus, onSelect: create },
    sectionId !== null && { label: "Remove from section", onSelect: () => place(null) },
    inPlace &&
      (starred || sectionId !== null) && [
        { label: "Move up", icon: ArrowUp, onSelect: () => move(-1) },
        { label: "Move down", icon: ArrowDown, onSelect: () => move(1) },
      ],
  ];
}

/** Where the conversation stands now among the starred, or in its section. */
function announceArranged(engine: Engine, conversation: Conversation): void {
  const { nav, users } = engine.state.get();
  const { starred = [], sections = [] } = nav[workspaceIdFor(conversation)] ?? {};
  const { id } = conversation;
  const section = sections.find(({ items }) => items.includes(id));
  const list = section?.items ?? starred;
  if (!list.includes(id)) return;
  const name = conversationDisplayName(conversation, engine.device.userId, users);
  announcePlace(list.indexOf(id), list.length, name, section?.name);
}

interface NewSectionDialogProps {
  conversationId: string;
  onClose: () => void;
}

/** Names a section and moves the conversation into it. */
function NewSectionDialog({ conversationId, onClose }: NewSectionDialogProps) {
  const engine = useEngine();
  const save = async (name: string) => {
    const id = newSectionId();
    await arrange(engine, conversationId, { op: "addSection", id, name });
    await arrange(engine, conversationId, { op: "place", conversationId, sectionId: id, starred: false });
  };
  return <SectionNameDialog title="New section" initial="" onSave={save} onClose={onClose} />;
}
