/** This service carries no calls yet; what asks for them hears of none. */
import { signedInUser } from "./accounts/sessions";
import { visibleConversation } from "./conversations/access";
import type { Routes } from "./router";
import type { Service } from "./service";

export function callRoutes(service: Service): Routes {
  return {
    "GET /v1/calls/active": (call) => {
      signedInUser(service, call);
      return { calls: [] };
    },

    "GET /v1/conversations/:id/calls": (call) => {
      const { user } = signedInUser(service, call);
      visibleConversation(service, call.param("id"), user.id);
      return { calls: [] };
    },
  };
}
