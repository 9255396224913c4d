/** Where a message stands: what the user may do with the messages there, and where their buttons lead. */
import { createContext, useContext } from "react";
import type { LocalMessage } from "../../application/messages/local-message";

export interface MessageRights {
  post: boolean;
  /** Nothing keeps them from it for now, as a locked community does. */
  postNow: boolean;
  react: boolean;
  /** Also with an emoji that nobody has given the message yet. */
  addReactions: boolean;
  /** Be the first to answer in a message's thread. */
  startThreads: boolean;
  /** Pins, and the messages of others. */
  moderate: boolean;
  /** What others have answered in threads. */
  moderateThreads: boolean;
}

export interface MessagePlace {
  conversationId: string;
  /** Null outside communities. */
  orgId: string | null;
  /** Of the roles that a message may name there. */
  roleNames: readonly string[];
  rights: MessageRights;
  /** Null where answers have no place, as in a thread. */
  reply: ((message: LocalMessage) => void) | null;
  openThread: ((message: LocalMessage) => void) | null;
  jumpTo: (messageId: string) => void;
  /** Lets the user look at the security key that holds their messages up. */
  review: () => void;
  /** Opens the field in the message's place; null closes it. */
  edit: (messageId: string | null) => void;
  translated: (messageId: string, translation: string | null) => void;
  /** Offers the emoji that the message hasn't got yet, beside the button. */
  pickReaction: (message: LocalMessage, button: HTMLElement) => void;
}

const MessagePlaceContext = createContext<MessagePlace | null>(null);

export const MessagePlaceProvider = MessagePlaceContext.Provider;

export function useMessagePlace(): MessagePlace {
  const place = useContext(MessagePlaceContext);
  if (!place) throw new Error("A message outside a timeline");
  return place;
}
