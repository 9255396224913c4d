/** The emoji and stickers of communities, and GIFs. */
import type { Area } from "../service";
import { expressionRoutes, removeExpressionsOf } from "./expressions";
import { gifRoutes } from "./gifs";

export const expressionArea: Area = {
  routes: [expressionRoutes, gifRoutes],
  features: ["community-expressions"],
  forgetOrg: removeExpressionsOf,
};
