/** The sealed files of messages. */
import type { Area } from "../service";
import { attachmentRoutes } from "./attachments";
import { removeFilesOf, removeSomeFilesIn, removeUnsent } from "./keeping";

export const attachmentArea: Area = {
  routes: [attachmentRoutes],
  features: ["attachment-keep"],
  forgetUser: removeUnsent,
  forgetMessage: removeFilesOf,
  forgetConversation: removeSomeFilesIn,
};
