/** Lets pages into the media server, which loads with the first of them: it takes time and memory, and many never call. */
import { Answer } from "../http";
import type { Routes } from "../router";
import type { Service, SocketTaker } from "../service";
import { guestWith } from "./admission";
import { mediaOf, noteMedia } from "./media";
import { callTables } from "./records";
import { tellAll } from "./telling";

export const takeMediaSocket: SocketTaker = async (service, request, socket, head) => {
  const { MediaServer } = await import("./signalling/media-server");
  const media =
    mediaOf(service) ??
    new MediaServer(
      (token) => guestWith(service, token),
      (callId) => tellScreens(service, callId),
      service.log,
    );
  noteMedia(service, media);
  media.accept(request, socket, head);
};

function tellScreens(service: Service, callId: string): void {
  const call = callTables(service).live.get(callId);
  if (call) tellAll(service, call, "updated");
}

export function mediaSocketRoutes(service: Service): Routes {
  return {
    /** Pages ask here why they weren't let in, and from another origin. */
    "GET /rtc/v1/validate": ({ url }) => {
      const isGuest = guestWith(service, url.searchParams.get("access_token") ?? "") !== null;
      const headers = { "access-control-allow-origin": "*", "content-type": "text/plain" };
      return new Answer(isGuest ? 200 : 401, headers, Buffer.from(isGuest ? "success" : "invalid token"));
    },
  };
}
