/** The media server of each running service: none until the first page wants to connect, and so no one in it. */
import type { Service } from "../service";
import type { CallParticipant } from "./records";
import type { MediaServer } from "./signalling/media-server";

const servers = new WeakMap<Service, MediaServer>();

export function mediaOf(service: Service): MediaServer | undefined {
  return servers.get(service);
}

export function noteMedia(service: Service, server: MediaServer): void {
  servers.set(service, server);
}

/** By which the media server and the pages know a participant. */
export function identityOf({ userId, deviceId }: Pick<CallParticipant, "userId" | "deviceId">): string {
  return `${userId}.${deviceId}`;
}
