/** People in calls with each other, as far as the service's requests go. */
import type { RunningService } from "../server";
import type { Reply } from "./client";
import type { Person } from "./people";
import { ask, openDirect } from "./talk";

/** What a page needs to hear and see the others. */
export interface MediaPass {
  url: string;
  token: string;
  room: string;
}

export interface TestCall {
  id: string;
  conversationId: string;
  /** For the caller and the one who answered. */
  passes: [MediaPass, MediaPass];
}

/** Begins a call in a conversation, or comes to the one that goes on there. */
export function startCall(
  service: RunningService,
  person: Person,
  conversationId: string,
): Promise<Reply["body"]> {
  return ask(service, person, "POST /v1/calls", { conversationId, video: false });
}

/** A direct call that the other person has answered. */
export async function callBetween(service: RunningService, one: Person, other: Person): Promise<TestCall> {
  const conversationId = await openDirect(service, one, other);
  const { call, media } = await startCall(service, one, conversationId);
  const answered = await ask(service, other, `POST /v1/calls/${call.id}/join`);
  return { id: call.id, conversationId, passes: [media, answered.media] };
}
