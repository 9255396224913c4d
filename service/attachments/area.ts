/** The sealed files of messages. */
import type { Area } from "../service";
import { attachmentRoutes } from "./attachments";
import { removeFilesOf, removeOld, removeSomeFilesIn, removeUnsent } from "./keeping";

export const attachmentArea: Area = {
  routes: [attachmentRoutes],
  features: ["attachment-keep"],
  start: removeOld,
  forgetUser: removeUnsent,
  forgetMessage: removeFilesOf,
  forgetConversation: removeSomeFilesIn,
};
