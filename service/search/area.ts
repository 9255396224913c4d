/** Finding what one may see. */
import { dueWords } from "../conversations/messages/due-words";
import type { Area } from "../service";
import { searchRoutes } from "./search";

export const searchArea: Area = {
  routes: [searchRoutes],
  features: ["search"],
  start: dueWords.goOn,
};
