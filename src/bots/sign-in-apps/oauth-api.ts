/** Websites and apps that want to know who the user is, and what they have been allowed. */
import * as v from "valibot";
import { orNull, record, shownName, shownWords } from "../../../contract/reading/record";
import type { ApiOwner } from "../../application/api/api";
import { path, withQuery } from "../../application/api/path";
import type { AuthorizeRequest } from "./parse-authorize-request";

const SignInApp = record({ id: v.string(), name: shownName, ownerUsername: orNull(shownName) });

const OAuthRequestInfo = record({
  app: SignInApp,
  scopes: v.array(record({ id: v.string(), description: shownWords })),
  redirectUri: v.string(),
  alreadyAuthorized: v.boolean(),
});
export type OAuthRequestInfo = v.InferOutput<typeof OAuthRequestInfo>;

const OAuthGrant = record({
  app: SignInApp,
  scopes: v.array(v.string()),
  createdAt: v.number(),
  updatedAt: v.number(),
});
export type OAuthGrant = v.InferOutput<typeof OAuthGrant>;

export function fetchOAuthRequestInfo(
  { api }: ApiOwner,
  request: AuthorizeRequest,
): Promise<OAuthRequestInfo> {
  return api.json("GET", withQuery("/v2/oauth/authorize/info", request), OAuthRequestInfo);
}

/** The address that leads back to the app, which is told either way. */
export async function submitOAuthDecision(
  { api }: ApiOwner,
  request: AuthorizeRequest,
  approve: boolean,
): Promise<string> {
  const body = { ...request, approve };
  return (await api.json("POST", "/v2/oauth/authorize", record({ redirect: v.string() }), { body })).redirect;
}

export async function fetchOAuthGrants({ api }: ApiOwner): Promise<OAuthGrant[]> {
  return (await api.json("GET", "/v2/oauth/grants", record({ grants: v.array(OAuthGrant) }))).grants;
}

export async function revokeOAuthGrant({ api }: ApiOwner, appId: string): Promise<void> {
  await api.call("DELETE", path`/v2/oauth/grants/${appId}`);
}

export function safeHttpUrl(text: string): string | null {
  if (!URL.canParse(text)) return null;
  const { protocol, href } = new URL(text);
  return protocol === "https:" || protocol === "http:" ? href : null;
}

/** With its port; what is no address stays as it is. */
export function urlHost(text: string): string {
  return URL.canParse(text) ? new URL(text).host : text;
}
