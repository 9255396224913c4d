/** The buttons in a conversation's head that this folder brings: those before the pins, and those after them. */
import type { Conversation } from "../../../contract/conversations/conversation-records";
import type { Route } from "../../application/navigation/routes";
import { WordyLaunchButton } from "../../bots/wordy/wordy-launch-button";
import { MemberPanelToggle } from "./head/member-panel-toggle";
import { ConversationMoreMenu } from "./head/more-menu";
import { ChannelNotificationBell } from "./head/notification-bell";
import { TicketChannelActions } from "./head/ticket-actions";

/**
 * Voice channels get neither the bell nor the launch button. The ticket actions are placed in
 * every channel, because they decide for themselves whether to draw anything.
 */
export function ChannelTools({ conversation }: { conversation: Conversation }) {
  if (conversation.type !== "CHANNEL") return null;
  return (
    <>
      {!conversation.voice && <ChannelNotificationBell channel={conversation} />}
      <TicketChannelActions channel={conversation} />
      {!conversation.voice && <WordyLaunchButton channel={conversation} />}
    </>
  );
}

interface PanelToolsProps {
  conversation: Conversation;
  route: Route;
}

/**
 * The menu is for conversations other than channels. The toggle is placed for all of them and
 * draws nothing for voice or for the user's own notes, so this may come out with fewer buttons
 * than it names.
 */
export function PanelTools(props: PanelToolsProps) {
  return (
    <>
      <MemberPanelToggle {...props} />
      {props.conversation.type !== "CHANNEL" && <ConversationMoreMenu {...props} />}
    </>
  );
}
