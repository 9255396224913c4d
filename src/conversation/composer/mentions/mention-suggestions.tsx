/** Whom an "@" can mean, in a list over the text field that keeps the focus in the field. */
import { UsersRound } from "lucide-react";
import { type KeyboardEvent, type RefObject, useEffect, useId, useMemo, useState } from "react";
import type { Conversation } from "../../../../contract/conversations/conversation-records";
import type { UserSummary } from "../../../../contract/people/people-records";
import {
  conversationMembers,
  listedMembers,
  membersOf,
} from "../../../application/engine/conversation-members";
import { findMentionQuery, type MentionQuery } from "../../../application/messages/mentions";
import { useEngine } from "../../../application/state/engine-context";
import { useServed } from "../../../application/state/use-served";
import { useCommunityMemberDisplay } from "../../../community/members/member-display";
import { UserAvatar } from "../../../people/look/user-avatar";
import { SuggestionList, takeSuggestionKey } from "../suggestion-list";
import { typeInto } from "../type-into";
import { type MentionableRole, type MentionCandidate, mentionCandidates, mentionText } from "./mentions";

const NOBODY: readonly UserSummary[] = [];

/** In a direct message there is nobody to call. */
function useMembers(conversation: Conversation, isWanted: boolean): readonly UserSummary[] {
  const engine = useEngine();
  const { id, type } = conversation;
  const listed = type === "DM" ? NOBODY : listedMembers(conversation);
  const askFor = listed ? null : id;
  const { value: fetched } = useServed(conversationMembers, askFor);
  // They may have failed to come before.
  useEffect(() => {
    if (isWanted && askFor) void membersOf(engine, askFor).catch(() => {});
  }, [engine, isWanted, askFor]);
  return listed ?? fetched ?? NOBODY;
}

interface MentionOptions {
  conversation: Conversation;
  /** What is in the field. */
  text: string;
  roles: readonly MentionableRole[];
  field: RefObject<HTMLTextAreaElement | null>;
  onPickRole: (role: MentionableRole) => void;
}

export interface Mentions {
  members: readonly UserSummary[];
  candidates: readonly MentionCandidate[];
  /** The highlighted one. */
  index: number;
  listId: string;
  /** Looks for an "@" before the caret, after each change of the text. */
  suggest(): void;
  /** The caret has gone elsewhere, or the focus has. */
  closeIfLeft(): void;
  pickMention(candidate: MentionCandidate): void;
  /** Whether the key was meant for the list. */
  takeKey(event: KeyboardEvent): boolean;
}

export function useMentions(options: MentionOptions): Mentions {
  const { conversation, text, roles, field, onPickRole } = options;
  const { userId: selfId } = useEngine().device;
  const listId = useId();
  const [found, setFound] = useState<{ query: MentionQuery | null; text: string } | null>(null);
  // A text that was sent, or came back, asks for nobody.
  const query = found?.text === text ? found.query : null;
  const [highlighted, highlight] = useState(0);
  const members = useMembers(conversation, query !== null);
  const { type, canMentionAll: all } = conversation;
  const { nicknames } = useCommunityMemberDisplay(type === "CHANNEL" ? conversation.orgId : null);
  const candidates = useMemo(
    () => (query ? mentionCandidates(query.query, { all, roles, members, nicknames, selfId }) : []),
    [query, all, roles, members, nicknames, selfId],
  );
  const index = Math.min(highlighted, candidates.length - 1);

  const queryAtCaret = () => {
    const { current } = field;
    if (!current || type === "DM" || document.activeElement !== current) return null;
    return findMentionQuery(current.value, current.selectionEnd);
  };
  const suggest = () => {
    setFound({ query: queryAtCaret(), text: field.current?.value ?? "" });
    highlight(0);
  };
  const closeIfLeft = () => {
    if (query && queryAtCaret()?.start !== query.start) setFound(null);
  };
  const pickMention = (candidate: MentionCandidate) => {
    if (!field.current || !query) return;
    if (candidate.role) onPickRole(candidate.role);
    typeInto(field.current, `${mentionText(candidate)} `, query.start);
  };
  const takeKey = (event: KeyboardEvent) =>
    takeSuggestionKey(event, {
      items: candidates,
      index,
      onPick: pickMention,
      highlight,
      dismiss: () => setFound(null),
    });
  return { members, candidates, index, listId, suggest, closeIfLeft, pickMention, takeKey };
}

export function MentionList({ mentions }: { mentions: Mentions }) {
  const { candidates, index, listId, pickMention } = mentions;
  return (
    <SuggestionList
      label="People to mention"
      items={candidates}
      index={index}
      listId={listId}
      keyOf={({ id }) => id}
      onPick={pickMention}
    >
      {(candidate) => (
        <>
          <Face candidate={candidate} />
          <span className="composer-list-name" dir="auto">
            {candidate.displayName}
          </span>
          <small>{candidate.role ? "Role" : `@${candidate.username}`}</small>
        </>
      )}
    </SuggestionList>
  );
}

function Face({ candidate: { person, displayName } }: { candidate: MentionCandidate }) {
  if (!person) return <UsersRound size={20} aria-hidden />;
  const { id, avatarColor, photoRev } = person;
  return <UserAvatar userId={id} name={displayName} colorIndex={avatarColor} photoRev={photoRev} size={24} />;
}
