/** What the user keeps at hand: the starred conversations, and sections of their own. */
import { Pencil, Trash2 } from "lucide-react";
import { useState } from "react";
import {
  collectStarredAndSections,
  type SectionView,
  unreadCount,
} from "../../application/lists/conversation-lists";
import { changePreferences } from "../../application/preferences/workspace-prefs-sync";
import { useAppState, useEngine } from "../../application/state/engine-context";
import { keepUnchanged } from "../../application/state/unchanged";
import { AnchoredMenu, useMenuAnchor } from "../../application/ui/menus/menu";
import { CollapsibleSection } from "./collapsible-section";
import { ConversationRow } from "./conversation-row";
import { MoreButton } from "./more-button";
import { SectionNameDialog } from "./section-name-dialog";

interface OwnSectionsProps {
  orgId: string | null;
  unreadOnly: boolean;
}

export function OwnSections({ orgId, unreadOnly }: OwnSectionsProps) {
  const { starred, sections } = useAppState(
    (state) => collectStarredAndSections(state, orgId),
    (one, other) => keepUnchanged(one, other) === one,
  );
  return (
    <>
      {starred.length > 0 && <Starred ids={starred} unreadOnly={unreadOnly} />}
      {sections.map((section) => (
        <OwnSection key={`${section.workspaceId} ${section.id}`} section={section} unreadOnly={unreadOnly} />
      ))}
    </>
  );
}

function useUnreadRows(ids: readonly string[]): number {
  return useAppState((state) => ids.filter((id) => unreadCount(state, id) > 0).length);
}

function Starred({ ids, unreadOnly }: { ids: readonly string[]; unreadOnly: boolean }) {
  return (
    <CollapsibleSection id="::starred" title="Starred" count={useUnreadRows(ids)}>
      <Rows ids={ids} unreadOnly={unreadOnly} />
    </CollapsibleSection>
  );
}

function Rows({ ids, unreadOnly }: { ids: readonly string[]; unreadOnly: boolean }) {
  return (
    <ul className="plain-list">
      {ids.map((id) => (
        <li key={id}>
          <ConversationRow id={id} hideRead={unreadOnly} inPlace />
        </li>
      ))}
    </ul>
  );
}

function OwnSection({ section, unreadOnly }: { section: SectionView; unreadOnly: boolean }) {
  const engine = useEngine();
  const menu = useMenuAnchor();
  const [isRenaming, setRenaming] = useState(false);
  const { workspaceId, id, name, collapsed, ids } = section;
  const count = useUnreadRows(ids);
  const more = <MoreButton of={`section ${name}`} menu={menu} />;
  return (
    <>
      <CollapsibleSection
        id={`section:${id}`}
        title={name}
        count={count}
        menu={more}
        synced={{ workspaceId, collapsed, sectionId: id }}
      >
        {ids.length > 0 ? (
          <Rows ids={ids} unreadOnly={unreadOnly} />
        ) : (
          <p className="sidebar-note">Empty. Use a conversation's … menu to move it here.</p>
        )}
      </CollapsibleSection>
      <AnchoredMenu
        menu={menu}
        label={`Section ${name}`}
        entries={[
          { label: "Rename…", icon: Pencil, onSelect: () => setRenaming(true) },
          {
            label: "Delete section",
            icon: Trash2,
            danger: true,
            onSelect: () => void changePreferences(engine, workspaceId, { op: "deleteSection", id }),
          },
        ]}
      />
      {isRenaming && (
        <SectionNameDialog
          title="Rename section"
          initial={name}
          onSave={(next) => changePreferences(engine, workspaceId, { op: "renameSection", id, name: next })}
          onClose={() => setRenaming(false)}
        />
      )}
    </>
  );
}
