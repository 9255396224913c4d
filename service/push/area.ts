/** How the push provider reaches a browser. */
import type { Area } from "../service";
import { forgetRegistrations, pushRoutes } from "./push";

export const pushArea: Area = { routes: [pushRoutes], forgetUser: forgetRegistrations };
