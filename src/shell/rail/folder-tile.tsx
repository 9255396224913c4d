/** Several communities in the place of one. */
import { Folder } from "lucide-react";
import { type CSSProperties, useState } from "react";
import type { RailFolder } from "../../../contract/conversations/workspace-prefs";
import { getPreferences, updatePreferences, usePreferences } from "../../application/preferences/prefs";
import type { AppState } from "../../application/state/app-state";
import { shallowEqual, useAppState } from "../../application/state/engine-context";
import { CountMark } from "../../application/ui/count-mark";
import { AnchoredMenu, contextMenuHandlers, useMenuAnchor } from "../../application/ui/menus/menu";
import { CommunityAvatar } from "../../application/ui/pictures/user-photos";
import { pluralize } from "../../i18n/pluralize";
import { communityNews } from "../lists/shown-conversations";
import { CommunityButton } from "./community-button";
import { FolderDialog } from "./folder-dialog";
import type { RailLayout } from "./rail-layout";

const SHOWN_MEMBERS = 4;

interface FolderTileProps {
  folder: RailFolder;
  selectedId: string | null;
  layout: RailLayout;
  onSave: (layout: RailLayout) => void;
}

export function FolderTile({ folder, selectedId, layout, onSave }: FolderTileProps) {
  const { id, orgIds, color } = folder;
  const menu = useMenuAnchor();
  const [isEditing, setEditing] = useState(false);
  const isOpen = usePreferences().railFoldersOpen.includes(id);
  const name = useAppState(
    ({ orgs }) => folder.name || orgIds.map((orgId) => orgs.find((org) => org.id === orgId)?.name).join(", "),
  );
  const { unread, mentions } = useAppState((state) => folderNews(state, orgIds), shallowEqual);
  const toggle = () => {
    const open = getPreferences().railFoldersOpen.filter((other) => other !== id);
    updatePreferences({ railFoldersOpen: isOpen ? open : [...open, id] });
  };
  const withFolders = (folders: RailFolder[]) => onSave({ order: layout.order, folders });
  const others = layout.folders.filter((other) => other.id !== id);
  const classes = [
    "rail-item",
    "rail-folder",
    unread > 0 && "unread",
    selectedId && orgIds.includes(selectedId) && !isOpen && "holds-selected",
  ];
  return (
    <div
      className={isOpen ? "rail-folder-open" : undefined}
      style={{ "--folder": color ?? undefined } as CSSProperties}
    >
      <button
        type="button"
        className={classes.filter(Boolean).join(" ")}
        title={name}
        aria-label={`Folder ${name}, ${pluralize(orgIds.length, "community", "communities")}${mentions > 0 ? `, ${pluralize(mentions, "mention")}` : ""}`}
        aria-expanded={isOpen}
        data-drag={id}
        data-drag-kind="folder"
        data-drag-into="true"
        onClick={toggle}
        {...contextMenuHandlers(menu.openAt)}
      >
        {isOpen ? (
          <Folder size={20} aria-hidden />
        ) : (
          orgIds.slice(0, SHOWN_MEMBERS).map((orgId) => <MemberIcon key={orgId} orgId={orgId} />)
        )}
        {!isOpen && <CountMark count={mentions} kind="mention" over />}
      </button>
      {isOpen && (
        <ul className="rail-group" aria-label={name}>
          {orgIds.map((orgId) => (
            <li key={orgId}>
              <CommunityButton orgId={orgId} isCurrent={orgId === selectedId} folderId={id} />
            </li>
          ))}
        </ul>
      )}
      <AnchoredMenu
        menu={menu}
        label={name}
        entries={[
          { label: isOpen ? "Close folder" : "Open folder", onSelect: toggle },
          { label: "Folder settings…", onSelect: () => setEditing(true) },
          "separator",
          { label: "Ungroup", onSelect: () => withFolders(others) },
        ]}
      />
      {isEditing && (
        <FolderDialog
          folder={folder}
          onClose={() => setEditing(false)}
          onSave={(changed) =>
            withFolders(layout.folders.map((other) => (other.id === id ? { ...other, ...changed } : other)))
          }
        />
      )}
    </div>
  );
}

function folderNews(state: AppState, orgIds: readonly string[]) {
  const totals = orgIds.map((orgId) => communityNews(state, orgId));
  return {
    unread: totals.reduce((sum, { unread }) => sum + unread, 0),
    mentions: totals.reduce((sum, { mentions }) => sum + mentions, 0),
  };
}

function MemberIcon({ orgId }: { orgId: string }) {
  const org = useAppState(({ orgs }) => orgs.find(({ id }) => id === orgId));
  return org ? <CommunityAvatar orgId={orgId} name={org.name} photoRev={org.photoRev} size={18} /> : null;
}
