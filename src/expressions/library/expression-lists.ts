/**
 * The lists of the communities' own emoji and stickers, each asked for once however many screens show it, and the
 * requests that change them. While a newer list is on its way the last one holds.
 */
import { useMemo } from "react";
import {
  CustomExpression,
  type ExpressionKind,
  ExpressionList,
} from "../../../contract/communities/expression-records";
import { record } from "../../../contract/reading/record";
import { path, withQuery } from "../../application/api/path";
import type { Engine } from "../../application/engine/engine";
import { useAppState, useServerFeature } from "../../application/state/engine-context";
import { serviceCache } from "../../application/state/service-cache";
import { useServed } from "../../application/state/use-served";
import { cleanBody } from "../../media/metadata/clean-body";

/** By community. */
export const expressionLists = serviceCache({
  load: ({ api }, orgId) => api.json("GET", path`/v1/orgs/${orgId}/expressions`, ExpressionList),
  follows: "communitiesRev",
});

/**
 * With refresh the list is reloaded, otherwise fetched from the cache. The requests below that
 * change something pass true, so that screens reading the cache get the new state.
 */
export function fetchCommunityExpressions(
  engine: Engine,
  orgId: string,
  refresh = false,
): Promise<ExpressionList> {
  const lists = expressionLists(engine);
  return refresh ? lists.reload(orgId) : lists.fetch(orgId);
}

const UploadAnswer = record({ expression: CustomExpression });

export async function uploadExpression(
  engine: Engine,
  orgId: string,
  kind: ExpressionKind,
  name: string,
  bytes: Uint8Array,
): Promise<CustomExpression> {
  // Kind and name travel in the query because the body is the picture itself.
  const address = withQuery(path`/v1/orgs/${orgId}/expressions`, { kind, name });
  const { expression } = await engine.api.json("POST", address, UploadAnswer, await cleanBody(bytes));
  // Waits for the reload, so whoever awaits the upload finds the list already renewed.
  await fetchCommunityExpressions(engine, orgId, true);
  return expression;
}

export async function renameExpression(
  engine: Engine,
  { id, orgId }: CustomExpression,
  name: string,
): Promise<void> {
  // Comes before the reload: if the request fails it throws here, and the cached list stays as it
  // was.
  await engine.api.call("PATCH", path`/v1/expressions/${id}`, { body: { name } });
  await fetchCommunityExpressions(engine, orgId, true);
}

export async function deleteExpression(engine: Engine, { id, orgId }: CustomExpression): Promise<void> {
  await engine.api.call("DELETE", path`/v1/expressions/${id}`);
  await fetchCommunityExpressions(engine, orgId, true);
}

/** Null outside the user's communities, and until the list is known. */
export function useCommunityExpressions(orgId: string | null, hideLocked = false): ExpressionList | null {
  const isOffered = useServerFeature("community-expressions");
  const isMember = useAppState(({ orgs }) => orgs.some(({ id }) => id === orgId));
  // A null key stands for no list. The condition sits in the argument because the hook itself has
  // to run on every render.
  const { value: list } = useServed(expressionLists, isOffered && isMember ? orgId : null);
  // Without the memo, hiding locked ones would give a new object on each render and upset whatever
  // depends on it.
  return useMemo(() => (list && hideLocked ? usable(list) : list), [list, hideLocked]);
}

/**
 * Filters into a copy, since the cached list is shared with screens that also show the locked
 * ones.
 */
function usable(list: ExpressionList): ExpressionList {
  return { ...list, expressions: list.expressions.filter(({ locked }) => !locked) };
}

export function expressionsOfKind({ expressions }: ExpressionList, kind: ExpressionKind): CustomExpression[] {
  return expressions.filter((expression) => expression.kind === kind);
}
