/** Finding what one may see. */
import { dueWords } from "../conversations/messages/due-words";
import { foldKeptWords } from "../conversations/messages/words";
import type { Area } from "../service";
import { searchRoutes } from "./search";

export const searchArea: Area = {
  routes: [searchRoutes],
  features: ["search"],
  start(service) {
    void foldKeptWords(service);
    void dueWords.goOn(service);
  },
};
