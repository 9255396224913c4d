/** Everybody who has reacted to a message, by emoji. */
import { useState } from "react";
import type { LocalMessage } from "../../../application/messages/local-message";
import { useAppState } from "../../../application/state/engine-context";
import { ModalDialog } from "../../../application/ui/dialogs/dialog";
import { Tabs } from "../../../application/ui/tabs";
import { ReactionEmoji } from "../../../expressions/emoji/reaction-emoji";
import { useText } from "../../../i18n/text";
import { UserAvatar } from "../../../people/look/user-avatar";
import { useMessagePlace } from "../message-place";
import { useReactors } from "./reactors";

interface ReactionsDialogProps {
  message: LocalMessage;
  /** The one that is shown first. */
  emoji?: string;
  onClose: () => void;
}

export function ReactionsDialog({ message, emoji, onClose }: ReactionsDialogProps) {
  const text = useText();
  const { orgId } = useMessagePlace();
  const { id, conversationId } = message;
  const live = useAppState(({ messages }) => messages[conversationId]?.items.find((item) => item.id === id));
  const [chosen, setChosen] = useState(emoji);
  const reactions = Object.entries((live ?? message).reactions).filter(([, userIds]) => userIds.length > 0);
  const [shown] = reactions.filter(([name]) => name === chosen).concat(reactions);
  return (
    <ModalDialog title={text("react_dialog_title")} isTranslated onClose={onClose}>
      {shown ? (
        <>
          <Tabs
            label={text("react_dialog_title")}
            tabs={reactions.map(([name, userIds]) => ({
              id: name,
              label: "",
              mark: (
                <>
                  <ReactionEmoji emoji={name} orgId={orgId} /> {userIds.length}
                </>
              ),
            }))}
            chosen={shown[0]}
            onChoose={setChosen}
          />
          <Reactors userIds={shown[1]} />
        </>
      ) : (
        <p className="muted">{text("react_none")}</p>
      )}
    </ModalDialog>
  );
}

function Reactors({ userIds }: { userIds: readonly string[] }) {
  const text = useText();
  const reactors = useReactors(userIds);
  const users = useAppState((state) => state.users);
  return (
    <ul className="reactions-people" aria-label={text("react_count", { n: reactors.length })}>
      {reactors.map(({ id, name }) => (
        <li key={id} className="person-row">
          <UserAvatar
            userId={id}
            // "You" has other initials than the user.
            name={users[id]?.displayName || name}
            colorIndex={users[id]?.avatarColor ?? 0}
            photoRev={users[id]?.photoRev}
            size={32}
          />
          <strong dir="auto">{name}</strong>
        </li>
      ))}
    </ul>
  );
}
