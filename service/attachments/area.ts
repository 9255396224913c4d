/** The sealed files of messages. */
import type { Area } from "../service";
import { attachmentRoutes } from "./attachments";

export const attachmentArea: Area = {
  routes: [attachmentRoutes],
  features: ["attachment-keep"],
};
