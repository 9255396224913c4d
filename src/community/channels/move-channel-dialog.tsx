import { Folder, FolderMinus } from "lucide-react";
import { useMemo } from "react";
import type { Conversation } from "../../../contract/conversations/conversation-records";
import { describeWith } from "../../application/readable-error";
import type { CategoryRecord } from "../../application/state/app-state";
import { useEngine } from "../../application/state/engine-context";
import { announcePlace } from "../../application/ui/announce";
import { useAction } from "../../application/ui/data/action";
import { ModalDialog } from "../../application/ui/dialogs/dialog";
import type { ChoiceKind } from "../../application/ui/lists/choice-kinds";
import { ChoiceList } from "../../application/ui/lists/choice-list";
import type { ChoiceEffect } from "../../application/ui/lists/choices";
import { moveChannelToCategoryEnd } from "./channel-tree";
import { saveCommunityLayout } from "./channels-api";

const describe = describeWith("Couldn't move the channel.");

interface Category {
  /** Null for the channels that stand in none. */
  id: string | null;
  name: string;
}

const CATEGORY: ChoiceKind<Category> = {
  keyOf: ({ id }) => id ?? "none",
  nameOf: ({ name }) => name,
  look: "list-row",
  row: ({ id, name }) => {
    const Icon = id === null ? FolderMinus : Folder;
    return (
      <>
        <Icon size={16} aria-hidden />
        <span className="list-row-name" dir="auto">
          {name}
        </span>
      </>
    );
  },
  searchLabel: "Search categories",
  empty: () => "No category matches.",
};

const HERE: ChoiceEffect = { text: "Here now", state: "none" };

interface MoveChannelDialogProps {
  orgId: string;
  channel: Pick<Conversation, "id" | "name" | "categoryId">;
  categories: readonly Pick<CategoryRecord, "id" | "name">[];
  /** The channels of a category in their order, or of none. */
  siblingsOf: (categoryId: string | null) => readonly string[];
  onClose: () => void;
}

export function MoveChannelDialog(props: MoveChannelDialogProps) {
  const { orgId, channel, categories, siblingsOf, onClose } = props;
  const engine = useEngine();
  const action = useAction(describe);
  const move = ({ id, name }: Category) =>
    action.run(async () => {
      const channels = moveChannelToCategoryEnd(channel.id, id, siblingsOf(id));
      await saveCommunityLayout(engine, orgId, { channels }, channel.id);
      announcePlace(channels.length - 1, channels.length, channel.name, name);
      onClose();
    });
  const choices = useMemo(
    () => [{ key: "categories", title: null, items: [{ id: null, name: "No category" }, ...categories] }],
    [categories],
  );
  const isHere = ({ id }: Category) => (channel.categoryId || null) === id;
  return (
    <ModalDialog title={`Move #${channel.name || "channel"}`} onClose={onClose}>
      <div className="forms-step">
        <p className="muted">
          The channel takes the new category's permissions, so fewer people may see it. Out of a closed
          category it stays closed until you change its permissions. Private channels keep their members.
        </p>
        <ChoiceList
          {...CATEGORY}
          label="Categories"
          from={choices}
          error={action.error}
          isChosen={isHere}
          effect={(category) => (isHere(category) ? HERE : null)}
          isDisabled={(category) => isHere(category) || action.busy}
          onPick={(category) => void move(category)}
        />
      </div>
    </ModalDialog>
  );
}
