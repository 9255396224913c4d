/**
 * Keeps what the user has arranged in step with their other devices. The service takes a document only on top of the
 * revision that it has; when another device was faster, the changes are made again on that device's document.
 */
import * as v from "valibot";
import {
  PERSONAL_WORKSPACE,
  type SavedItem,
  WorkspaceDocument,
} from "../../../contract/conversations/workspace-prefs";
import { isJsonObject } from "../../../contract/reading/record";
import { ApiError } from "../api/api";
import { path } from "../api/path";
import { ChangedThings } from "../engine/connection/shared-load";
import { untilAnswered } from "../engine/connection/until-answered";
import { type Engine, type EngineArea, engineMemory } from "../engine/engine";
import { keepWaiting } from "../engine/messages/keep-waiting";
import { recount } from "../engine/reading/summary-sync";
import { SerialChains } from "../engine/serial-chains";
import type { AppState } from "../state/app-state";
import { keepUnchanged } from "../state/unchanged";
import { workspaceIdFor } from "./arrangement";
import type { PrefOp } from "./workspace-prefs-changes";
import {
  addChange,
  adoptDocument,
  changedDocument,
  dropChanges,
  pendingChanges,
  showPreferences,
  workspaceOf,
} from "./workspace-prefs-documents";

const MOST_ATTEMPTS = 4;

/** What is asked and changed of one document goes one after another, so that no answer overtakes a newer one. */
const chains = engineMemory(() => new SerialChains());
const changedElsewhere = engineMemory(
  (engine) => new ChangedThings((ids) => refreshPreferences(engine, ids)),
);

/** What decided in each workspace who hears of what when it was counted. */
const countedBy = engineMemory(() => new Map<string, object>());

type SavedListener = (engine: Engine, saved: readonly SavedItem[], before: AppState) => void;
const savedListeners = engineMemory(() => new Set<SavedListener>());

/**
 * Tells of the messages that are saved for later whenever the service has said, or confirmed, which they are. `before`
 * is the state of the moment when it was asked.
 */
export function onSavedMessages(engine: Engine, listener: SavedListener): void {
  savedListeners(engine).add(listener);
}

/** Arranges a conversation in its own workspace. Ends when the change can't be lost any more. */
export function arrange(engine: Engine, conversationId: string, op: PrefOp): Promise<void> {
  const { conversations, communities } = engine.state.get();
  const channels = Object.values(communities).flatMap((community) => community.channels);
  const conversation = conversations[conversationId] ?? channels.find(({ id }) => id === conversationId);
  return changePreferences(engine, conversation ? workspaceIdFor(conversation) : PERSONAL_WORKSPACE, op);
}

type LaterOp = PrefOp<"save" | "unsave" | "savedDone" | "remind">;

export function later(engine: Engine, op: LaterOp): Promise<void> {
  return changePreferences(engine, PERSONAL_WORKSPACE, op);
}

export function expressionPreference(
  engine: Engine,
  op: PrefOp<"expressionFavorite" | "expressionUsed">,
): Promise<void> {
  return changePreferences(engine, PERSONAL_WORKSPACE, op);
}

export async function changePreferences(engine: Engine, workspaceId: string, op: PrefOp): Promise<void> {
  addChange(engine, workspaceId, op);
  await keepWaiting(engine);
  void sendChanges(engine, workspaceId);
}

/** Ends when the newest documents show. One that can't be had now stays as it was until the service answers. */
export async function refreshPreferences(engine: Engine, workspaceIds: readonly string[]): Promise<void> {
  const load = (id: string) => chains(engine).run(id, () => fetchDocument(engine, id));
  const answers = await Promise.allSettled(workspaceIds.map(load));
  showPreferences(engine, workspaceIds);
  for (const id of Object.keys(pendingChanges(engine))) void sendChanges(engine, id);
  const missed = workspaceIds.filter((_, index) => answers[index]?.status === "rejected");
  for (const id of missed) void fetchLater(engine, id);
}

async function fetchLater(engine: Engine, id: string): Promise<void> {
  try {
    await chains(engine).run(id, () => untilAnswered(engine, () => fetchDocument(engine, id)));
    showPreferences(engine, [id]);
  } catch (error) {
    if (!(error instanceof ApiError)) throw error;
  }
}

async function fetchDocument(engine: Engine, id: string): Promise<void> {
  const before = engine.state.get();
  adoptDocument(engine, id, await engine.api.json("GET", path`/v1/me/preferences/${id}`, WorkspaceDocument));
  tellTaken(engine, id, before);
}

/** What can't be sent without a line goes out with the next change or refresh. */
function sendChanges(engine: Engine, id: string): Promise<void> {
  return chains(engine).run(id, async () => {
    if (workspaceOf(engine, id).changes.length === 0) return;
    for (let attempt = 0; attempt < MOST_ATTEMPTS && !engine.live.aborted; attempt++) {
      if (await sendOnce(engine, id)) break;
    }
    if (engine.live.aborted) return;
    showPreferences(engine, [id]);
    await keepWaiting(engine);
  });
}

/** False when another device was faster, and the changes can be sent again on top of its own. */
async function sendOnce(engine: Engine, id: string): Promise<boolean> {
  const before = engine.state.get();
  const workspace = workspaceOf(engine, id);
  try {
    const body = changedDocument(workspace);
    const place = path`/v1/me/preferences/${id}`;
    const document = await untilAnswered(engine, () =>
      engine.api.json("PUT", place, WorkspaceDocument, { body }),
    );
    adoptDocument(engine, id, document, workspace.changes.length);
    tellTaken(engine, id, before);
    return true;
  } catch (error) {
    if (!(error instanceof ApiError)) throw error;
    const current = error.status === 409 ? currentDocument(error) : null;
    if (current) {
      adoptDocument(engine, id, current);
      tellTaken(engine, id, before);
    } else if (error.status === 400 || error.status === 404) dropChanges(engine, id);
    return current === null;
  }
}

function currentDocument({ details }: ApiError): WorkspaceDocument | null {
  const read = v.safeParse(WorkspaceDocument, isJsonObject(details) ? details.current : undefined);
  return read.success ? read.output : null;
}

/** Where somebody wants to hear nothing, it doesn't count when everybody is called: neither what comes nor what came. */
function countAsMuted(engine: Engine, { workspaceId, prefs }: WorkspaceDocument): void {
  const { notify, categoryNotify, mutedUntil, community } = prefs;
  const known = countedBy(engine).get(workspaceId);
  const levels = keepUnchanged(known, { notify, categoryNotify, mutedUntil, community });
  countedBy(engine).set(workspaceId, levels);
  if (known && levels !== known) void recount(engine);
}

/** After the service has said, or confirmed, what it has. */
function tellTaken(engine: Engine, id: string, before: AppState): void {
  const { document, changes } = workspaceOf(engine, id);
  if (document) countAsMuted(engine, document);
  if (id !== PERSONAL_WORKSPACE || changes.length > 0 || engine.live.aborted) return;
  for (const listener of savedListeners(engine)) listener(engine, document?.prefs.saved ?? [], before);
}

export const PREFERENCES: EngineArea = {
  refreshed(engine) {
    const communities = engine.state.get().orgs.map(({ id }) => id);
    void refreshPreferences(engine, [PERSONAL_WORKSPACE, ...communities]);
  },
  entered(engine, conversations) {
    const workspaces = new Set(conversations.map(workspaceIdFor));
    void refreshPreferences(
      engine,
      [...workspaces].filter((id) => workspaceOf(engine, id).document === null),
    );
  },
  frames: { "prefs.updated": (engine, { workspaceId }) => void changedElsewhere(engine).told(workspaceId) },
};
