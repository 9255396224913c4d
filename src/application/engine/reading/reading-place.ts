/** Where the user is reading at this moment. */
import { type Engine, engineMemory } from "../engine";

export interface ReadingPlace {
  /** The conversation on screen. */
  conversationId: string | null;
  /** The thread beside it. */
  threadRoot: string | null;
  /** It opens for one of its replies. */
  isLedToReply: boolean;
  /** Above the thread's newest reply. */
  isFurtherUpInThread: boolean;
  /** Its newest messages are there, and not only a preview of them. */
  isReady: boolean;
  /** The end of the timeline is in sight. */
  atLatest: boolean;
  /** Above the end of what is shown, be it the newest or only what was there last time. */
  isFurtherUp: boolean;
  /** The window is in front, and nothing covers the conversation. */
  isFocused: boolean;
  isInSight: (messageId: string) => boolean;
}

export const readingPlace = engineMemory(
  (): ReadingPlace => ({
    conversationId: null,
    threadRoot: null,
    isLedToReply: false,
    isFurtherUpInThread: false,
    isReady: false,
    atLatest: false,
    isFurtherUp: false,
    isFocused: true,
    isInSight: () => false,
  }),
);

/** The conversation whose newest messages the user sees as they come. */
export function viewedConversation(engine: Engine): string | null {
  const { conversationId, atLatest, isFocused } = readingPlace(engine);
  return isFocused && atLatest ? conversationId : null;
}

/**
 * The conversation at the end of which the user stands without the service: of the newest messages, they see those that
 * the device has.
 */
export function viewedOffline(engine: Engine): string | null {
  const { conversationId, isReady, isFurtherUp, isFocused } = readingPlace(engine);
  const window = conversationId === null ? undefined : engine.state.get().messages[conversationId];
  const isWithoutService = isReady && window?.historyReady === false;
  return isFocused && isWithoutService && !isFurtherUp ? conversationId : null;
}

/** The thread in which the user sees each reply as it comes. */
export function viewedThread(engine: Engine): string | null {
  const { threadRoot, isFurtherUpInThread, isFocused } = readingPlace(engine);
  return isFocused && !isFurtherUpInThread ? threadRoot : null;
}
