/** Nearly every start shows a conversation first, so it is loaded before anybody asks for it. */
export const loadConversationScreen = () => import("../conversation/conversation-screen");
