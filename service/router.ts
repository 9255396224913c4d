/** Finds the handler of a request in the areas' route tables. */
import { ApiFailure } from "./failure";
import type { Answer, Call } from "./http";

/** Gives the JSON of a successful answer, or an `Answer` of its own. */
export type Handler = (call: Call) => unknown | Answer | Promise<unknown | Answer>;

/** Handlers by method and path, as in "DELETE /v2/account/sessions/:id". */
export type Routes = Readonly<Record<string, Handler>>;

interface Route {
  name: string;
  method: string;
  segments: string[];
  /** The path without the names of its segments. */
  shape: string;
  handler: Handler;
}

export class Router {
  private readonly routes: Route[] = [];

  add(routes: Routes): void {
    for (const [name, handler] of Object.entries(routes)) {
      const [method = "", path = ""] = name.split(" ");
      const segments = path.split("/");
      const shape = segments.map((part) => (part.startsWith(":") ? ":" : part)).join("/");
      if (this.routes.some((known) => known.method === method && known.shape === shape)) {
        throw new Error(`Two areas answer ${name}`);
      }
      this.routes.push({ name, method, segments, shape, handler });
    }
    // A word stands before a name: "/v1/users/me" isn't the user "me", whichever area comes first.
    const order = ({ segments }: Route) => segments.map((part) => (part.startsWith(":") ? 1 : 0)).join("");
    this.routes.sort((one, other) => order(one).localeCompare(order(other)));
  }

  find(method: string, path: string): Pick<Route, "name" | "handler"> & { params: Record<string, string> } {
    const segments = path.split("/").map(decodeSegment);
    let pathKnown = false;
    for (const route of this.routes) {
      const params = match(route.segments, segments);
      if (!params) continue;
      if (route.method === method) return { name: route.name, handler: route.handler, params };
      pathKnown = true;
    }
    if (pathKnown) throw new ApiFailure(405, "method_not_allowed", "This address doesn't take that method.");
    throw new ApiFailure(404, "not_found", "There is nothing at this address.");
  }
}

function match(pattern: string[], segments: string[]): Record<string, string> | null {
  if (pattern.length !== segments.length) return null;
  const params: Record<string, string> = {};
  for (const [index, part] of pattern.entries()) {
    const segment = segments[index] ?? "";
    if (part.startsWith(":") && segment !== "") params[part.slice(1)] = segment;
    else if (part !== segment) return null;
  }
  return params;
}

function decodeSegment(segment: string): string {
  try {
    return decodeURIComponent(segment);
  } catch {
    throw new ApiFailure(400, "invalid_request", "The address has a bad escape.");
  }
}
