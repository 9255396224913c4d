/** Addresses through which other programs post into channels. */
import type { Area } from "../service";
import { webhookRoutes } from "./management";
import { webhookPostRoutes } from "./posts";
import { removeWebhooksIn } from "./webhook-records";

export const webhookArea: Area = {
  routes: [webhookRoutes, webhookPostRoutes],
  features: ["channel-webhooks"],
  forgetConversation: removeWebhooksIn,
};
