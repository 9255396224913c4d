/** How the push provider reaches a browser. */
import type { Area } from "../service";
import { pushRoutes } from "./push";

export const pushArea: Area = { routes: [pushRoutes] };
