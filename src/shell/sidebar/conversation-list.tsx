/** The conversations of the account, the one with the latest word first. */
import { conversationDisplayName } from "../../application/conversation-names";
import { navigateTo, useRoute } from "../../application/routes";
import { shallowEqual, useAppState, useEngine } from "../../application/state/engine-context";

export function ConversationList() {
  const ids = useAppState(
    ({ conversations, local }) =>
      Object.keys(conversations).sort(
        (one, other) => (local[other]?.lastActivityAt ?? 0) - (local[one]?.lastActivityAt ?? 0),
      ),
    shallowEqual,
  );
  return (
    <ul className="conversation-list">
      {ids.map((id) => (
        <ConversationRow key={id} id={id} />
      ))}
    </ul>
  );
}

function ConversationRow({ id }: { id: string }) {
  const { device } = useEngine();
  const { conversationId } = useRoute();
  const unread = useAppState((state) => state.local[id]?.unread ?? 0);
  const name = useAppState(({ conversations, users }) => {
    const conversation = conversations[id];
    return conversation ? conversationDisplayName(conversation, device.userId, users) : "";
  });
  return (
    <li>
      <button
        type="button"
        className="button plain"
        aria-current={conversationId === id || undefined}
        onClick={() => navigateTo({ section: "home", conversationId: id })}
      >
        {name} {unread > 0 && <span className="badge">{unread}</span>}
      </button>
    </li>
  );
}
