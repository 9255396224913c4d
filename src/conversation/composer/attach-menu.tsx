/** What can be sent besides words, behind one button. */
import { ChartColumnBig, FileUp, MapPin, Plus, UserRound } from "lucide-react";
import { useEffect, useState } from "react";
import { flushSync } from "react-dom";
import type { PostingCapabilities } from "../../application/messages/posting-rules";
import { isLocationPossible } from "../../application/messages/rich/current-location";
import type { RichContent } from "../../application/messages/rich-content";
import { lazyDialog } from "../../application/ui/dialogs/lazy-dialog";
import { useFileChooser } from "../../application/ui/forms/file-chooser";
import { AnchoredMenu, type MenuGroup, useMenuAnchor } from "../../application/ui/menus/menu";
import { useText } from "../../i18n/text";
import { ShareProfileDialog } from "../../people/profile/shared-profile";

const PollBuilderDialog = lazyDialog(() => import("./poll-builder-dialog"));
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
  const chooser = useFileChooser({ multiple: true, label: text("composer_file"), onFiles });
  const [dialog, setDialog] = useState<"poll" | "contact" | "location" | null>(null);
  const [hasLocation, setHasLocation] = useState(false);
  useEffect(() => void isLocationPossible().then(setHasLocation), []);
  const close = () => setDialog(null);
  const send = (rich: RichContent) => {
    // The dialog gives the focus back first, so that it stays wherever the sending takes it.
    flushSync(close);
    onRich(rich);
  };
  const entries: MenuGroup = [
    { heading: "Share something" },
    abilities.attach && [
      {
        label: text("composer_file"),
        hint: "Photos, videos and documents",
        icon: FileUp,
        onSelect: chooser.open,
      },
      "separator",
    ],
    abilities.polls && { label: "Poll…", icon: ChartColumnBig, onSelect: () => setDialog("poll") },
    { label: "Share a profile…", icon: UserRound, onSelect: () => setDialog("contact") },
    hasLocation && { label: "Location…", icon: MapPin, onSelect: () => setDialog("location") },
  ];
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
      <AnchoredMenu menu={menu} label="Attach" entries={entries} />
      {chooser.ui}
      {dialog === "poll" && <PollBuilderDialog onSend={(poll) => send({ poll })} onClose={close} />}
      {dialog === "contact" && <ShareProfileDialog onSend={(contact) => send({ contact })} onClose={close} />}
      {dialog === "location" && (
        <ShareLocationDialog onSend={(location) => send({ location })} onClose={close} />
      )}
    </>
  );
}
