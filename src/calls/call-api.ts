/** What the service is asked and told about calls. */
import {
  CallAnswer,
  CallJoin,
  CallListAnswer,
  type CallRecord,
} from "../../contract/conversations/call-records";
import { ApiError } from "../application/api/api";
import { path } from "../application/api/path";
import type { Engine } from "../application/engine/engine";

type Api = Pick<Engine, "api">;

export function postCall({ api }: Api, conversationId: string, video: boolean): Promise<CallJoin> {
  return api.json("POST", "/v1/calls", CallJoin, { body: { conversationId, video } });
}

export function postJoin({ api }: Api, callId: string): Promise<CallJoin> {
  return api.json("POST", path`/v1/calls/${callId}/join`, CallJoin);
}

/** Null for a call that the service doesn't know. */
export async function fetchCall({ api }: Api, callId: string): Promise<CallRecord | null> {
  try {
    return (await api.json("GET", path`/v1/calls/${callId}`, CallAnswer)).call;
  } catch (error) {
    if (error instanceof ApiError && error.status === 404) return null;
    throw error;
  }
}

export async function fetchActiveCalls({ api }: Api): Promise<CallRecord[]> {
  return (await api.json("GET", "/v1/calls/active", CallListAnswer)).calls;
}

export async function postHand({ api }: Api, callId: string, raised: boolean): Promise<CallRecord> {
  const body = { raised };
  return (await api.json("POST", path`/v1/calls/${callId}/hand`, CallAnswer, { body })).call;
}

export type Moderation = "mute" | "lower_hand" | "remove";

export async function postModeration(
  { api }: Api,
  callId: string,
  userId: string,
  action: Moderation,
): Promise<void> {
  await api.json("POST", path`/v1/calls/${callId}/moderate`, CallAnswer, { body: { userId, action } });
}

/** Never fails: the service finds out by itself what it isn't told. */
export async function tellService(
  { api }: Api,
  callId: string,
  news: "connected" | "alerted" | "decline",
  body?: { reason: "declined" | "busy" },
): Promise<void> {
  await api.call("POST", path`/v1/calls/${callId}/${news}`, { body }).catch(() => {});
}

/** Takes this device out of the call, or ends the call for everybody. Never fails either. */
export async function quitCall(
  { api }: Api,
  callId: string,
  way: "leave" | "end",
  keepalive = false,
): Promise<void> {
  const quit = (how: string) => api.call("POST", path`/v1/calls/${callId}/${how}`, { keepalive });
  await quit(way)
    .catch(() => quit("leave"))
    .catch(() => {});
}
