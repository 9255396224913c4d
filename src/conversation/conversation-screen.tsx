/** One conversation: what was said, and a field to say more. */
import { type FormEvent, useEffect, useState } from "react";
import { conversationDisplayName } from "../application/conversation-names";
import { sendText } from "../application/engine/compose";
import { setReadingLatest } from "../application/engine/reading";
import { errorMessageOr } from "../application/readable-error";
import { useAppState, useEngine } from "../application/state/engine-context";
import "./conversation-screen.css";

export default function ConversationScreen({ conversationId }: { conversationId: string }) {
  const engine = useEngine();
  const conversation = useAppState((state) => state.conversations[conversationId]);
  const isReady = useAppState((state) => state.messages[conversationId]?.historyReady ?? false);
  useEffect(() => {
    if (isReady) setReadingLatest(engine, conversationId, true);
  }, [engine, conversationId, isReady]);

  const ownId = engine.device.userId;
  const title = useAppState((state) =>
    conversation ? conversationDisplayName(conversation, ownId, state.users) : "",
  );
  return (
    <main className="conversation-screen">
      <h1>{title}</h1>
      <Messages conversationId={conversationId} />
      <Composer key={conversationId} conversationId={conversationId} />
    </main>
  );
}

function Messages({ conversationId }: { conversationId: string }) {
  const items = useAppState((state) => state.messages[conversationId]?.items);
  const users = useAppState((state) => state.users);
  return (
    <ol className="conversation-screen-messages">
      {items?.map(({ id, senderUserId, text, status }) => (
        <li key={id}>
          <strong>{users[senderUserId]?.displayName ?? "Someone"}</strong> {text} <small>{status}</small>
        </li>
      ))}
    </ol>
  );
}

function Composer({ conversationId }: { conversationId: string }) {
  const engine = useEngine();
  const [text, setText] = useState("");
  const send = async (event: FormEvent) => {
    event.preventDefault();
    if (!text.trim()) return;
    setText("");
    try {
      await sendText(engine, conversationId, text);
    } catch (error) {
      setText(text);
      engine.notice("error", errorMessageOr(error, "Couldn't send this message"));
    }
  };
  return (
    <form onSubmit={send}>
      <input
        className="input"
        aria-label="Message"
        value={text}
        onChange={(event) => setText(event.target.value)}
      />
    </form>
  );
}
