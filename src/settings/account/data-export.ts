/** All that this browser knows of the account, as one file for the person themselves. */
import type { Conversation } from "../../../contract/conversations/conversation-records";
import { me } from "../../application/api/account-api";
import type { Engine } from "../../application/engine/engine";
import type { LocalMessage } from "../../application/messages/local-message";
import type { AppState } from "../../application/state/app-state";
import { fetchOwnUser } from "../../people/own-user";

/** Of each conversation, the newest. */
const DATA_EXPORT_MESSAGE_LIMIT = 20_000;

const ABOUT =
  "Your Vantro data as this computer has it. Messages are end-to-end encrypted, so they come from this computer's own copy: messages from before this computer was set up, or never synced to it, aren't included.";

/**
 * A failed request for the account or profile becomes null and the export goes on; a failed read
 * of the message store isn't caught and rejects the whole export.
 */
export async function buildDataExport(engine: Engine, now: Date): Promise<Blob> {
  const state = engine.state.get();
  const orNull = <Value>(answer: Promise<Value>) => answer.catch(() => null);
  // Both are asked for at the same time, the account only if this device has one.
  const [account, profile] = await Promise.all([
    engine.device.account ? orNull(me(engine)) : null,
    orNull(fetchOwnUser(engine)),
  ]);
  const conversations = [];
  // One after another: all of it together may be more than there is room for.
  for (const conversation of Object.values(state.conversations)) {
    conversations.push({
      ...describeConversation(state, conversation),
      messages: await messagesOf(engine, state, conversation.id),
    });
  }
  const document = {
    exportedAt: now.toISOString(),
    about: ABOUT,
    account,
    profile,
    communities: state.orgs.map(({ id, name, myRole }) => ({ id, name, role: myRole })),
    people: Object.values(state.users).map(({ id, username, displayName }) => ({
      id,
      username,
      displayName,
    })),
    conversations,
  };
  return new Blob([JSON.stringify(document, null, 2)], { type: "application/json" });
}

/**
 * An empty name becomes null. A community missing from `orgs` is given by its id, and a
 * conversation without one gets null.
 */
function describeConversation({ orgs }: AppState, { id, type, name, orgId, members }: Conversation) {
  return {
    id,
    type,
    name: name || null,
    community: orgs.find((org) => org.id === orgId)?.name ?? orgId ?? null,
    members: (members ?? []).map(({ username }) => username),
  };
}

/**
 * The limit applies before the filter, so deleted and unreadable messages use up part of it and
 * fewer may be exported.
 */
async function messagesOf({ store, device }: Engine, { users }: AppState, conversationId: string) {
  const kept = await store.latestMessages(conversationId, DATA_EXPORT_MESSAGE_LIMIT);
  // Someone unknown to `users` appears under their bare id instead of being left out.
  const nameOf = (userId: string) => (userId === device.userId ? "you" : (users[userId]?.username ?? userId));
  // `filter` makes a new array, so sorting in place doesn't reorder what the store returned.
  return kept
    .filter(({ deleted, kind }) => !deleted && kind !== "undecryptable")
    .sort((one, other) => one.sortTs - other.sortTs)
    .map((message) => ({
      at: new Date(message.sortTs).toISOString(),
      from: nameOf(message.senderUserId),
      ...describeContent(message),
    }));
}

/**
 * Attachments are rebuilt from three named fields, which keeps their keys out of the file. A call
 * gets a flag in place of its text, and `files` is absent when there are none, because spreading
 * false adds nothing.
 */
function describeContent({ kind, text, attachments }: LocalMessage) {
  return {
    ...(kind === "call" ? { call: true } : { text }),
    ...(attachments.length > 0 && {
      files: attachments.map(({ name, size, mime }) => ({ name, size, type: mime })),
    }),
  };
}
