/** The sealed files of messages. */
import type { Area } from "../service";
import { attachmentRoutes } from "./attachments";
import { removeFilesOf, removeSomeFilesIn, removeUnsent, tidyUp } from "./keeping";

export const attachmentArea: Area = {
  routes: [attachmentRoutes],
  features: ["attachment-keep"],
  start: tidyUp,
  forgetUser: removeUnsent,
  forgetMessage: removeFilesOf,
  forgetConversation: removeSomeFilesIn,
};
