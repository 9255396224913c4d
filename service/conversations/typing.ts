/** Passes on who is writing. Nobody keeps it. */
import * as v from "valibot";
import type { Routes } from "../router";
import type { Service } from "../service";
import { memberIdsOf, membershipOf } from "./access";

const typingFrame = v.object({ c: v.string(), on: v.boolean() });

export function typingRoutes(service: Service): Routes {
  service.realtime.on("typing", ({ userId }, frame) => {
    const read = v.safeParse(typingFrame, frame);
    if (userId === null || !read.success || !membershipOf(service, read.output.c, userId)) return;
    const { c, on } = read.output;
    const others = memberIdsOf(service, c).filter((id) => id !== userId);
    service.realtime.sendToUsers(others, { t: "typing", c, u: userId, on });
  });
  return {};
}
