import { Folder, FolderMinus } from "lucide-react";
import { describeWith } from "../../application/readable-error";
import type { Conversation } from "../../application/records/conversations";
import type { CategoryRecord } from "../../application/state/app-state";
import { useEngine } from "../../application/state/engine-context";
import { useAction } from "../../application/ui/action";
import { ModalDialog } from "../../application/ui/dialog";
import { ErrorBanner } from "../../application/ui/forms";
import { peopleText } from "../members/people-text";
import { moveChannelToCategoryEnd } from "./channel-tree";
import { saveCommunityLayout } from "./channels-api";

const describe = describeWith("Couldn't move the channel.");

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
  const move = (categoryId: string | null) =>
    action.run(async () => {
      const channels = moveChannelToCategoryEnd(channel.id, categoryId, siblingsOf(categoryId));
      const removed = await saveCommunityLayout(engine, orgId, { channels });
      if (removed > 0) {
        const text = `Moved. ${peopleText(removed)} lost access with the new category's permissions.`;
        engine.notice("info", text);
      }
      onClose();
    });
  return (
    <ModalDialog title={`Move #${channel.name || "channel"}`} onClose={onClose}>
      <div className="forms-step">
        <p className="muted">
          The channel takes the new category's permissions, so who can see it may change. Private channels
          keep their members.
        </p>
        <ErrorBanner text={action.error} />
        <div>
          {[{ id: null, name: "No category" }, ...categories].map(({ id, name }) => {
            const isHere = (channel.categoryId || null) === id;
            const Icon = id === null ? FolderMinus : Folder;
            return (
              <button
                key={id}
                type="button"
                className="list-row"
                aria-current={isHere || undefined}
                disabled={isHere || action.busy}
                onClick={() => move(id)}
              >
                <Icon size={16} aria-hidden />
                <span className="list-row-name" dir="auto">
                  {name}
                </span>
                {isHere && <small>Here now</small>}
              </button>
            );
          })}
        </div>
      </div>
    </ModalDialog>
  );
}
