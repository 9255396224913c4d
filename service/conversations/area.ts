/** Everything that the service answers about conversations and what is said in them. */
import type { Routes } from "../router";
import type { Service } from "../service";
import { blockRoutes } from "./blocks";
import { conversationRoutes } from "./conversations";
import { groupPhotoRoutes } from "./groups";
import { importRoutes } from "./import";
import { managementRoutes } from "./management";
import { messagingPrivacyRoutes } from "./messaging-privacy";
import { pageRoutes } from "./pages";
import { postingRoutes } from "./posting";
import { presenceRoutes } from "./presence";
import { queueRoutes } from "./queue";
import { requestRoutes } from "./requests";
import { summaryRoutes } from "./summary";
import { typingRoutes } from "./typing";

const PARTS = [
  conversationRoutes,
  managementRoutes,
  groupPhotoRoutes,
  requestRoutes,
  blockRoutes,
  messagingPrivacyRoutes,
  postingRoutes,
  pageRoutes,
  summaryRoutes,
  importRoutes,
  queueRoutes,
  typingRoutes,
  presenceRoutes,
];

export function conversationArea(service: Service): Routes {
  return Object.assign({}, ...PARTS.map((routes) => routes(service)));
}
