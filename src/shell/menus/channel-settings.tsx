/** What those who manage a channel can do with it. */
import { Archive, ArchiveRestore, Pencil, Trash2 } from "lucide-react";
import type { Engine } from "../../application/engine/engine";
import { errorMessageOr } from "../../application/readable-error";
import { useAppState, useEngine, useServerFeature } from "../../application/state/engine-context";
import { QuestionDialog } from "../../application/ui/dialogs/question";
import type { MenuGroup } from "../../application/ui/menus/menu";
import { archiveQuestion } from "../../community/channels/archive-question";
import type { ChannelRow } from "../../community/channels/channel-tree";
import { updateChannel } from "../../community/channels/channels-api";
import { DeleteChannelDialog } from "../../community/channels/delete-channel-dialog";
import { EditChannelDialog } from "../../community/channels/edit-channel-dialog";
import type { PanelPlace } from "../sidebar/community/place";
import { permissionsEntry } from "./permissions";

/**
 * An archived channel loses "Edit channel…" and its separator but keeps the permissions entry.
 */
export function useChannelSettingsEntries(row: ChannelRow, place: PanelPlace): MenuGroup {
  const { id, name, canManage, archived } = row;
  // A channel that the user isn't in stands only in its community's list.
  const channel = useAppState(
    ({ conversations, communities }) =>
      conversations[id] ?? communities[place.orgId]?.channels.find((other) => other.id === id),
  );
  // Stands after the hook, which has to run in every render. Without a channel record the edit
  // dialog would have nothing to work on, so the whole group is empty then.
  if (!canManage || !channel) return [];
  const edit = () => place.show((onClose) => <EditChannelDialog channel={channel} onClose={onClose} />);
  return [
    !archived && ["separator", { label: "Edit channel…", icon: Pencil, onSelect: edit }],
    permissionsEntry(`#${name}`, { type: "channel", id }, place),
  ];
}

/**
 * Archiving and restoring need canManage alone, while deleting also needs the server feature.
 * Restoring never asks a question; archiving does when archiveQuestion returns one.
 */
export function useChannelEndEntries(row: ChannelRow, { orgId, show }: PanelPlace): MenuGroup {
  const engine = useEngine();
  const canDelete = useServerFeature("channel-delete");
  const { id, name, canManage, archived } = row;
  if (!canManage) return [];
  const archive = () => {
    // Reads the state at the moment of the click, not of the render, so people who joined a call
    // while the menu was open are counted.
    const question = archiveQuestion(engine.state.get(), id, name);
    // Shared by both ways: run at once when there is no question, or handed to the dialog as
    // onAgree, so that closing the dialog without agreeing changes nothing.
    const act = () => void setArchived(engine, row, true);
    if (question) show((onClose) => <QuestionDialog {...question} onAgree={act} onClose={onClose} />);
    else act();
  };
  const remove = () =>
    show((onClose) => <DeleteChannelDialog orgId={orgId} channel={row} onClose={onClose} />);
  return [
    {
      label: archived ? "Restore channel" : "Archive channel",
      icon: archived ? ArchiveRestore : Archive,
      onSelect: archived ? () => void setArchived(engine, row, false) : archive,
    },
    "separator",
    canDelete && { label: "Delete channel…", icon: Trash2, danger: true, onSelect: remove },
  ];
}

/**
 * Handles its own failures, which is why the callers can drop the promise with void.
 */
async function setArchived(engine: Engine, { id, name }: ChannelRow, archived: boolean): Promise<void> {
  try {
    await updateChannel(engine, id, { archived });
  } catch (error) {
    // Shows the error's own message if it has a readable one, otherwise the fixed sentence. The
    // return after it keeps the success notice from following a failure.
    engine.notice("error", errorMessageOr(error, "Couldn't change the channel."));
    return;
  }
  // Only archiving is confirmed, since it tells the user where to get the channel back. A
  // successful restore gives no notice.
  if (archived) engine.notice("info", `#${name} is archived. You can restore it in "Browse channels".`);
}
