/** Finding what one may see. */
import { foldKeptWords } from "../conversations/messages/words";
import type { Area } from "../service";
import { searchRoutes } from "./search";

export const searchArea: Area = {
  routes: [searchRoutes],
  features: ["search"],
  start: foldKeptWords,
};
