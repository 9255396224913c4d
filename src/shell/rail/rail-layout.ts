/** The order of the communities in the rail, and what moving one of them does to it. */
import type { RailFolder } from "../../../contract/conversations/workspace-prefs";
import type { DropPlace } from "../../application/ui/lists/drag-reorder";

export interface RailLayout {
  /** Community ids. */
  order: readonly string[];
  folders: readonly RailFolder[];
}

type RailEntry = { kind: "org"; id: string } | { kind: "folder"; id: string; folder: RailFolder };

interface RailItem {
  kind: string;
  id: string;
}

/** Long enough that the device can remember which ones are open. */
const FOLDER_ID_LENGTH = 8;

function newRailFolderId(): string {
  const letters = crypto.getRandomValues(new Uint8Array(FOLDER_ID_LENGTH));
  return `f_${[...letters].map((value) => (value % 36).toString(36)).join("")}`;
}

/** A community stands in one folder at most, and a folder without communities is none. */
export function cleanRailFolders(folders: readonly RailFolder[], order: readonly string[]): RailFolder[] {
  const free = new Set(order);
  return folders
    .map((folder) => ({ ...folder, orgIds: folder.orgIds.filter((id) => free.delete(id)) }))
    .filter(({ orgIds }) => orgIds.length > 0);
}

/** A folder stands where its first community does. */
export function railEntries({ order, folders }: RailLayout): RailEntry[] {
  const folderOf = new Map(folders.flatMap((folder) => folder.orgIds.map((id) => [id, folder])));
  const placed = new Set<string>();
  return order.flatMap((id): RailEntry[] => {
    const folder = folderOf.get(id);
    if (!folder) return [{ kind: "org", id }];
    if (placed.has(folder.id)) return [];
    placed.add(folder.id);
    return [{ kind: "folder", id: folder.id, folder }];
  });
}

function flattenRailEntries(entries: readonly RailEntry[]): string[] {
  return entries.flatMap((entry) => (entry.kind === "org" ? [entry.id] : entry.folder.orgIds));
}

/** `targetGroup` is the folder that the target is shown in. The same layout comes back when the drop means nothing. */
export function reorderRail(
  layout: RailLayout,
  source: RailItem,
  target: RailItem,
  place: DropPlace,
  targetGroup: string | null = null,
): RailLayout {
  if (source.kind === target.kind && source.id === target.id) return layout;
  const clean = { order: layout.order, folders: cleanRailFolders(layout.folders, layout.order) };
  if (source.kind === "folder") {
    return place === "into" || targetGroup ? layout : (moveFolder(clean, source, target, place) ?? layout);
  }
  return moveCommunity(clean, source.id, target, place, targetGroup);
}

const isSame = (item: RailItem) => (entry: RailItem) => entry.kind === item.kind && entry.id === item.id;

function moveFolder(
  layout: RailLayout,
  source: RailItem,
  target: RailItem,
  place: DropPlace,
): RailLayout | null {
  const entries = railEntries(layout);
  const moved = entries.find(isSame(source));
  const others = entries.filter((entry) => entry !== moved);
  const at = others.findIndex(isSame(target));
  if (!moved || at < 0) return null;
  others.splice(place === "after" ? at + 1 : at, 0, moved);
  return { order: flattenRailEntries(others), folders: layout.folders };
}

function moveCommunity(
  layout: RailLayout,
  id: string,
  target: RailItem,
  place: DropPlace,
  targetGroup: string | null,
): RailLayout {
  const without = changeMembers(layout.folders, null, (ids) => ids.filter((member) => member !== id));
  const folders = joinFolder(without, id, target, place, targetGroup).filter(
    ({ orgIds }) => orgIds.length > 0,
  );
  const entries = railEntries({ order: layout.order.filter((member) => member !== id), folders });
  if (!folders.some(({ orgIds }) => orgIds.includes(id))) {
    const known = entries.findIndex(isSame(target));
    const at = known >= 0 ? known : entries.findIndex((entry) => entry.id === targetGroup);
    const next = place === "after" ? at + 1 : at;
    entries.splice(at < 0 ? entries.length : next, 0, { kind: "org", id });
  }
  return { order: [...new Set([...flattenRailEntries(entries), ...layout.order])], folders };
}

/** Puts the community into the folder that the drop means, if it means one. */
function joinFolder(
  folders: RailFolder[],
  id: string,
  target: RailItem,
  place: DropPlace,
  targetGroup: string | null,
): RailFolder[] {
  if (target.kind === "folder") {
    return place === "into" ? changeMembers(folders, target.id, (ids) => [...ids, id]) : folders;
  }
  if (targetGroup) {
    return changeMembers(folders, targetGroup, (ids) => {
      const at = ids.indexOf(target.id);
      return at < 0 ? [...ids, id] : ids.toSpliced(place === "after" ? at + 1 : at, 0, id);
    });
  }
  if (place !== "into") return folders;
  const others = folders.filter(({ orgIds }) => !orgIds.includes(target.id));
  return [...others, { id: newRailFolderId(), name: "", color: null, orgIds: [target.id, id] }];
}

/** Of one folder, or of all. */
function changeMembers(
  folders: readonly RailFolder[],
  folderId: string | null,
  change: (ids: readonly string[]) => string[],
): RailFolder[] {
  return folders.map((folder) =>
    folderId === null || folder.id === folderId ? { ...folder, orgIds: change(folder.orgIds) } : folder,
  );
}
