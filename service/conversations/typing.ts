/** Passes on who is writing. Nobody keeps it. */
import * as v from "valibot";
import { memberAccess } from "../rights/access";
import type { Routes } from "../router";
import type { Service } from "../service";
import { audienceInPassing } from "./audience";

const typingFrame = v.object({ c: v.string(), on: v.boolean() });
/** The client says it every 2.5 seconds, and whenever somebody stops. */
const OFTEN = { times: 120, withinMs: 60_000 };

export function typingRoutes(service: Service): Routes {
  service.realtime.on("typing", ({ userId }, frame) => {
    const read = v.safeParse(typingFrame, frame);
    if (!read.success) return;
    service.limits.attempt(`typing ${userId}`, OFTEN);
    const { c, on } = read.output;
    const { conversation } = memberAccess(service, c, userId);
    // Whoever is asked to let somebody write tells nothing before they do.
    if (conversation.request) return;
    const others = audienceInPassing(service, conversation, userId).userIds.filter((id) => id !== userId);
    service.realtime.sendToUsers(others, { t: "typing", c, u: userId, on });
  });
  return {};
}
