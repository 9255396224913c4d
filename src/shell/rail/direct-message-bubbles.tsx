/** Who has written and wasn't read yet, at hand from everywhere. */
import { useState } from "react";
import { unreadCount } from "../../application/lists/conversation-lists";
import { conversationDisplayName } from "../../application/lists/conversation-names";
import { routePath } from "../../application/navigation/routes";
import { useAppState, useEngine } from "../../application/state/engine-context";
import { CountMark } from "../../application/ui/count-mark";
import { ConversationIcon } from "../../community/channels/conversation-title";
import { sameIds, unreadDirectIds } from "../lists/shown-conversations";

const MOST_BUBBLES = 5;

/** While somebody points at the rail, all in it keeps its place: a press would open another person, who gets the words. */
export function DirectMessageBubbles({ isStill }: { isStill: boolean }) {
  const current = useAppState((state) => unreadDirectIds(state).slice(0, MOST_BUBBLES), sameIds);
  const [ids, show] = useState(current);
  if (!isStill && ids !== current) show(current);
  if (ids.length === 0) return null;
  return (
    <ul className="rail-group" aria-label="Unread messages">
      {ids.map((id) => (
        <li key={id}>
          <Bubble id={id} />
        </li>
      ))}
    </ul>
  );
}

function Bubble({ id }: { id: string }) {
  const { device } = useEngine();
  const conversation = useAppState(({ conversations }) => conversations[id]);
  const unread = useAppState((state) => unreadCount(state, id));
  const title = useAppState(({ users }) =>
    conversation ? conversationDisplayName(conversation, device.userId, users) : "",
  );
  if (!conversation) return null;
  return (
    <a
      className="rail-item rail-person"
      href={routePath({ section: "dms", conversationId: id })}
      title={title}
      aria-label={`${title}, ${unread} unread`}
    >
      <ConversationIcon id={id} size={44} />
      <CountMark count={unread} kind="direct" over />
    </a>
  );
}
