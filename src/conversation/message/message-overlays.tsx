/** What opens for one message of a timeline: its menu, the emoji to react with, and dialogs. */
import { type ComponentType, useCallback, useState } from "react";
import type { LocalMessage } from "../../application/messages/local-message";
import type { MessageDialogProps } from "../message-dialogs/message-dialog";
import { type MenuRequest, MessageMenu } from "../message-menu/message-menu";
import { ReactionPicker } from "./reactions/reaction-picker";

interface Opened {
  message: LocalMessage;
  row: HTMLElement;
}

interface OpenedDialog {
  message: LocalMessage;
  Dialog: ComponentType<MessageDialogProps>;
}

export function useMessageOverlays() {
  const [menu, setMenu] = useState<(Opened & { request: MenuRequest }) | null>(null);
  const [picker, setPicker] = useState<(Opened & { anchor: HTMLElement }) | null>(null);
  const [dialog, setDialog] = useState<OpenedDialog | null>(null);

  const openDialog = ({ message }: Opened, Dialog: OpenedDialog["Dialog"]) => setDialog({ message, Dialog });
  const pickReaction = useCallback((message: LocalMessage, anchor: HTMLElement) => {
    const row = anchor.closest<HTMLElement>(".message-row");
    // The button may stand in tools that go away when the pointer does; the picker hangs on the message then.
    if (row) setPicker({ message, row, anchor: anchor.closest(".message-tools") ? row : anchor });
  }, []);
  return { menu, setMenu, picker, setPicker, pickReaction, dialog, setDialog, openDialog };
}

interface MessageOverlaysProps {
  overlays: ReturnType<typeof useMessageOverlays>;
  /** The newest record of a message that is shown. */
  find: (messageId: string) => LocalMessage | undefined;
}

export function MessageOverlays({ overlays, find }: MessageOverlaysProps) {
  const { menu, setMenu, picker, setPicker, dialog, setDialog, openDialog } = overlays;
  const closeMenu = useCallback(() => setMenu(null), [setMenu]);
  return (
    <>
      {menu && (
        <MessageMenu
          message={find(menu.message.id) ?? menu.message}
          request={menu.request}
          show={(Dialog) => openDialog(menu, Dialog)}
          onClose={closeMenu}
        />
      )}
      {picker && (
        <ReactionPicker
          message={find(picker.message.id) ?? picker.message}
          anchor={picker.anchor}
          onClose={() => setPicker(null)}
        />
      )}
      {dialog && (
        <dialog.Dialog
          message={find(dialog.message.id) ?? dialog.message}
          // It may finish after the user has closed it and opened another one.
          onClose={() => setDialog((open) => (open === dialog ? null : open))}
        />
      )}
    </>
  );
}
