/**
 * The documents of what an account has arranged, as this device knows them: what the service had last, and the changes
 * that it hasn't confirmed yet. Screens see both together, so that every change shows at once.
 */
import {
  EMPTY_WORKSPACE_PREFS,
  type WorkspaceDocument,
  type WorkspacePrefs,
} from "../../../contract/conversations/workspace-prefs";
import { isJsonObject } from "../../../contract/reading/record";
import { type Engine, engineMemory } from "../engine/engine";
import { keepUnchanged } from "../state/unchanged";
import { applyPrefOps, isPrefOp, type PrefOp } from "./workspace-prefs-changes";

interface Workspace {
  /** Null until it has come from the service. */
  document: WorkspaceDocument | null;
  /** In the order in which they were made. */
  changes: readonly PrefOp[];
}

const memory = engineMemory(({ state }) => ({
  /** What the last start of the app has left, for as long as the service hasn't answered. */
  drawn: state.get().nav,
  workspaces: new Map<string, Workspace>(),
}));

export function workspaceOf(engine: Engine, id: string): Workspace {
  return memory(engine).workspaces.get(id) ?? { document: null, changes: [] };
}

function setWorkspace(engine: Engine, id: string, change: Partial<Workspace>): void {
  memory(engine).workspaces.set(id, { ...workspaceOf(engine, id), ...change });
}

export function showPreferences(engine: Engine, ids: readonly string[]): void {
  const { drawn } = memory(engine);
  const shown = ids.map((id) => {
    const { document, changes } = workspaceOf(engine, id);
    return [id, applyPrefOps(document?.prefs ?? drawn[id] ?? EMPTY_WORKSPACE_PREFS, changes)];
  });
  engine.state.update((state) => {
    const nav = keepUnchanged(state.nav, { ...state.nav, ...Object.fromEntries(shown) });
    return nav === state.nav ? state : { ...state, nav };
  });
}

export function addChange(engine: Engine, id: string, change: PrefOp): void {
  setWorkspace(engine, id, { changes: [...workspaceOf(engine, id).changes, change] });
  showPreferences(engine, [id]);
}

/** What the service would have with all changes, and the revision that they are based on. */
export function changedDocument({ document, changes }: Workspace): {
  baseRev: number;
  prefs: WorkspacePrefs;
} {
  const prefs = applyPrefOps(document?.prefs ?? EMPTY_WORKSPACE_PREFS, changes);
  return { baseRev: document?.rev ?? 0, prefs };
}

/** The service has it, with the first so many changes. Those that were made meanwhile stay. */
export function adoptDocument(engine: Engine, id: string, document: WorkspaceDocument, taken = 0): void {
  setWorkspace(engine, id, { document, changes: workspaceOf(engine, id).changes.slice(taken) });
}

export function dropChanges(engine: Engine, id: string): void {
  setWorkspace(engine, id, { changes: [] });
}

/** By workspace, as plain JSON: what would be lost with this page. */
export function pendingChanges(engine: Engine): Record<string, readonly PrefOp[]> {
  const workspaces = [...memory(engine).workspaces];
  return Object.fromEntries(
    workspaces.flatMap(([id, { changes }]) => (changes.length > 0 ? [[id, changes]] : [])),
  );
}

/** Takes what `pendingChanges` has answered in an earlier life of the page. */
export function restorePendingChanges(engine: Engine, value: unknown): void {
  if (!isJsonObject(value)) return;
  for (const [id, stored] of Object.entries(value)) {
    const changes = Array.isArray(stored) ? stored.filter(isPrefOp) : [];
    setWorkspace(engine, id, { changes: [...changes, ...workspaceOf(engine, id).changes] });
  }
  showPreferences(engine, Object.keys(value));
}
