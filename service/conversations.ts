/** The places where people talk. Nobody can open one yet, so everybody's lists are empty. */
import { signedInUser } from "./accounts/sessions";
import type { Routes } from "./router";
import type { Service } from "./service";

export function conversationRoutes(service: Service): Routes {
  return {
    "GET /v1/orgs": (call) => {
      signedInUser(service, call);
      return { orgs: [] };
    },
    "GET /v1/conversations": (call) => {
      signedInUser(service, call);
      return { conversations: [] };
    },
  };
}
