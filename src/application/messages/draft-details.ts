/** What a text that hasn't been sent yet needs besides itself. */
import type { CustomExpressionRef } from "../../../contract/messages/message-payload";
import type { LocalMessage } from "./local-message";

export interface DraftDetails {
  /** The message that it answers. */
  answered?: LocalMessage;
  /** What the names in it mean. */
  roles?: readonly DraftRole[];
  emoji?: readonly CustomExpressionRef[];
}

export interface DraftRole {
  id: string;
  name: string;
}
