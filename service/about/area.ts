/** What the service says of itself to anybody. */
import type { Area } from "../service";
import { proofRoutes } from "./proof";
import { serverInfoRoutes } from "./server-info";

export const aboutArea: Area = { routes: [serverInfoRoutes, proofRoutes] };
