/** The first words to somebody, from their card. */

import { ArrowUp } from "lucide-react";
import { type FormEvent, useState } from "react";
import type { UserProfile } from "../../../contract/people/people-records";
import { openDirectConversation } from "../../application/engine/conversations";
import { sendText } from "../../application/engine/messages/compose";
import { useEngine } from "../../application/state/engine-context";
import { useAction } from "../../application/ui/data/action";
import { wayOut } from "../../application/ui/data/way-out";
import { ErrorBanner } from "../../application/ui/forms/forms";

/**
 * The field's maxLength, which the browser counts in UTF-16 units, so an emoji can take up two or
 * more.
 */
const LONGEST_MESSAGE = 4000;

interface ProfileMessageFormProps {
  profile: UserProfile;
  onDone: () => void;
}

export function ProfileMessageForm({
  profile: { id, displayName, username },
  onDone,
}: ProfileMessageFormProps) {
  const engine = useEngine();
  const [text, setText] = useState("");
  const action = useAction();
  // The order matters: the message needs the id of the opened conversation, and the card closes
  // only when both steps have succeeded. If either throws, onDone isn't reached, so the card stays
  // open with the text still in the field.
  const open = (left: AbortSignal) =>
    wayOut(left, async (goTo) => {
      const conversationId = await openDirectConversation(engine, id);
      // Blank text only opens the conversation. Anything else is sent as typed: the trimming is
      // just for this test, so " hi " keeps its spaces.
      if (text.trim()) await sendText(engine, conversationId, text);
      onDone();
      goTo({ section: "dms", conversationId });
    });
  const submit = (event: FormEvent) => {
    // Without this the browser would submit the form itself and reload the page.
    event.preventDefault();
    void action.run(open);
  };
  // Uses the same test as the sending, so the button's label tells what a press will do: "hi"
  // gives the sending label, three spaces the opening one.
  const label = text.trim() ? `Send to ${displayName}` : `Open a conversation with ${displayName}`;
  return (
    <form className="profile-pop-message" onSubmit={submit}>
      <ErrorBanner text={action.error} />
      <input
        className="input"
        placeholder={`Message @${username}`}
        aria-label={`Message ${displayName}`}
        maxLength={LONGEST_MESSAGE}
        value={text}
        onChange={(event) => setText(event.target.value)}
        dir="auto"
      />
      <button
        type="submit"
        className={text.trim() ? "icon-button round go" : "icon-button round"}
        aria-label={label}
        disabled={action.busy}
      >
        <ArrowUp size={18} aria-hidden />
      </button>
    </form>
  );
}
