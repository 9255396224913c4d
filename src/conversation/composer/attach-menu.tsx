/** What can be sent besides words, behind one button. */
import { ChartColumnBig, FileUp, MapPin, Plus, UserRound } from "lucide-react";
import { type ReactNode, useRef, useState } from "react";
import { flushSync } from "react-dom";
import type { PostingCapabilities } from "../../application/messages/posting-rules";
import type { RichContent } from "../../application/messages/rich-content";
import { lazyDialog } from "../../application/ui/lazy-dialog";
import { type MenuEntry, PopupMenu, useMenuAnchor } from "../../application/ui/menu";
import { useText } from "../../i18n/text";
import { ShareProfileDialog } from "../../people/profile/shared-profile";
import { PIECES } from "./pieces";

const ShareLocationDialog = lazyDialog(() => import("./share-location-dialog"));

interface AttachMenuProps {
  abilities: PostingCapabilities;
  disabled: boolean;
  onFiles: (files: File[]) => void;
  onRich: (rich: RichContent) => void;
}

export function AttachMenu({ abilities, disabled, onFiles, onRich }: AttachMenuProps) {
  const text = useText();
  const menu = useMenuAnchor();
  const chooser = useRef<HTMLInputElement>(null);
  const [dialog, setDialog] = useState<"poll" | "contact" | "location" | null>(null);
  const { PollBuilderDialog } = PIECES;
  const close = () => setDialog(null);
  const send = (rich: RichContent) => {
    // The dialog gives the focus back first, so that it stays wherever the sending takes it.
    flushSync(close);
    onRich(rich);
  };
  const entry = (label: string, icon: ReactNode, onSelect: () => void): MenuEntry => ({
    label,
    icon,
    onSelect,
  });
  const entries: MenuEntry[] = [{ heading: "Share something" }];
  if (abilities.attach) {
    const choose = () => chooser.current?.click();
    const hint = "Photos, videos and documents";
    entries.push(
      { label: text("composer_file"), hint, icon: <FileUp size={16} />, onSelect: choose },
      "separator",
    );
  }
  if (abilities.polls && PollBuilderDialog) {
    entries.push(entry("Poll…", <ChartColumnBig size={16} />, () => setDialog("poll")));
  }
  entries.push(
    entry("Share a profile…", <UserRound size={16} />, () => setDialog("contact")),
    entry("Location…", <MapPin size={16} />, () => setDialog("location")),
  );
  return (
    <>
      <button
        type="button"
        className="icon-button"
        aria-label={text("composer_add")}
        aria-haspopup="menu"
        aria-expanded={menu.anchor !== null}
        disabled={disabled}
        onClick={(event) => menu.open(event.currentTarget)}
      >
        <Plus size={20} aria-hidden />
      </button>
      {menu.anchor && (
        <PopupMenu
          anchor={menu.anchor}
          entries={entries}
          label="Attach"
          onClose={menu.close}
          onDone={menu.close}
        />
      )}
      <input
        ref={chooser}
        type="file"
        multiple
        hidden
        aria-label={text("composer_file")}
        onChange={({ currentTarget }) => {
          onFiles([...(currentTarget.files ?? [])]);
          // So that the same file can be chosen again.
          currentTarget.value = "";
        }}
      />
      {dialog === "poll" && PollBuilderDialog && (
        <PollBuilderDialog onSend={(poll) => send({ poll })} onClose={close} />
      )}
      {dialog === "contact" && <ShareProfileDialog onSend={(contact) => send({ contact })} onClose={close} />}
      {dialog === "location" && (
        <ShareLocationDialog onSend={(location) => send({ location })} onClose={close} />
      )}
    </>
  );
}
