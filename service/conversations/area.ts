/** Conversations, and what is said in them. */
import type { Area } from "../service";
import { blockRoutes } from "./blocks";
import { closePast } from "./closed-past";
import { conversationRoutes } from "./conversations";
import { endings } from "./ending";
import { departures, leaveConversations } from "./forgetting";
import { groupPhotoRoutes } from "./groups";
import { importRoutes } from "./messages/import";
import { pageRoutes } from "./messages/pages";
import { postingRoutes } from "./messages/posting";
import { queueRoutes } from "./queue";
import { requestRoutes } from "./requests";
import { summaryRoutes } from "./summary";
import { typingRoutes } from "./typing";

/**
 * What a user's going or fresh start means for conversations is handed on as plain functions. For
 * a fresh start that is closePast, which shuts what was said so far unless any newcomer could read
 * it.
 */
export const conversationArea: Area = {
  routes: [
    conversationRoutes,
    groupPhotoRoutes,
    requestRoutes,
    blockRoutes,
    postingRoutes,
    pageRoutes,
    summaryRoutes,
    importRoutes,
    queueRoutes,
    typingRoutes,
  ],
  features: ["group-photos", "message-collections", "message-requests", "self-controls", "thread-marks"],
  start(service) {
    // Neither piece of work is waited for, so start returns while both may still be running.
    for (const work of [endings, departures]) void work.goOn(service);
  },
  forgetUser: leaveConversations,
  beginAfresh: closePast,
};
