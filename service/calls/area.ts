/** Calls and voice rooms: who rings whom, who is there, and the media server that carries what they say and show. */
import type { Area } from "../service";
import { lookAfterCalls } from "./clock";
import { findingRoutes } from "./finding";
import { joiningRoutes } from "./joining";
import { forgetCalls, leaveCalls } from "./keeping";
import { mediaOf } from "./media";
import { mediaSocketRoutes, takeMediaSocket } from "./media-socket";
import { moderationRoutes } from "./moderation";
import { forgetMutes } from "./mutes";
import { ringingRoutes } from "./ringing";

export const callArea: Area = {
  routes: [findingRoutes, joiningRoutes, ringingRoutes, moderationRoutes, mediaSocketRoutes],
  sockets: { "/rtc/v1": takeMediaSocket },
  features: ["voice-rooms"],
  forgetUser(service, userId) {
    leaveCalls(service, userId);
    forgetMutes(service, (mute) => mute.userId === userId);
  },
  forgetConversation: forgetCalls,
  forgetOrg: (service, orgId) => forgetMutes(service, (mute) => mute.orgId === orgId),
  everySecond: lookAfterCalls,
  stop: async (service) => mediaOf(service)?.stop(),
};
