/** What can be sent besides words, behind one button. */
import { ChartColumnBig, FileUp, MapPin, Plus, UserRound } from "lucide-react";
import { useEffect, useState } from "react";
import type { PostingCapabilities } from "../../application/messages/posting-rules";
import { isLocationPossible } from "../../application/messages/rich/current-location";
import { useFileChooser } from "../../application/ui/forms/file-chooser";
import { AnchoredMenu, type MenuGroup, useMenuAnchor } from "../../application/ui/menus/menu";
import { useText } from "../../i18n/text";
import type { ShareKind } from "./share-dialog";

interface AttachMenuProps {
  abilities: PostingCapabilities;
  onFiles: (files: File[]) => void;
  onShare: (kind: ShareKind) => void;
}

export function AttachMenu({ abilities, onFiles, onShare }: AttachMenuProps) {
  const text = useText();
  const menu = useMenuAnchor();
  const chooser = useFileChooser({ multiple: true, label: text("composer_file"), onFiles });
  const [hasLocation, setHasLocation] = useState(false);
  useEffect(() => void isLocationPossible().then(setHasLocation), []);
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
    abilities.polls && { label: "Poll…", icon: ChartColumnBig, onSelect: () => onShare("poll") },
    { label: "Share a profile…", icon: UserRound, onSelect: () => onShare("contact") },
    hasLocation && { label: "Location…", icon: MapPin, onSelect: () => onShare("location") },
  ];
  return (
    <>
      <button
        type="button"
        className="icon-button"
        aria-label={text("composer_add")}
        aria-haspopup="menu"
        aria-expanded={menu.anchor !== null}
        onClick={(event) => menu.open(event.currentTarget)}
      >
        <Plus size={20} aria-hidden />
      </button>
      <AnchoredMenu menu={menu} label="Attach" entries={entries} />
      {chooser.ui}
    </>
  );
}
