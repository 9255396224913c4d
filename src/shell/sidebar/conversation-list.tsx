/** Direct conversations, of which there may be thousands. */
import { type ReactNode, useCallback } from "react";
import { conversationDisplayName } from "../../application/lists/conversation-names";
import { useEngine } from "../../application/state/engine-context";
import { LongList } from "../../application/ui/lists/long-list";
import { useShownRoute } from "../shown-route";
import { ConversationRow } from "./conversation-row";

interface ConversationListProps {
  label: string;
  ids: readonly string[];
  /** With what was said last. */
  twoLine?: boolean;
}

const keyOf = (id: string) => id;
const drawLine = (id: string): ReactNode => <ConversationRow id={id} />;
const drawTwoLines = (id: string): ReactNode => <ConversationRow id={id} twoLine />;

export function ConversationList({ label, ids, twoLine = false }: ConversationListProps) {
  const { device, state } = useEngine();
  const { conversationId } = useShownRoute();
  const nameOf = useCallback(
    (id: string) => {
      const { conversations, users } = state.get();
      const conversation = conversations[id];
      return conversation ? conversationDisplayName(conversation, device.userId, users) : "";
    },
    [device, state],
  );
  return (
    <LongList
      {...{ label, keyOf, nameOf }}
      items={ids}
      row={twoLine ? drawTwoLines : drawLine}
      rowHeight={twoLine ? "var(--row-talk)" : "var(--row)"}
      open={conversationId}
    />
  );
}
