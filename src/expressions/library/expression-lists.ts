/**
 * The lists of the communities' own emoji and stickers, each asked for once however many screens show it, and the
 * requests that change them. While a newer list is on its way the last one holds.
 */
import { useEffect, useMemo, useSyncExternalStore } from "react";
import { path, withQuery } from "../../application/api/path";
import { type Engine, engineMemory } from "../../application/engine/engine";
import type { Org } from "../../application/records/conversations";
import { record } from "../../application/records/reading";
import { useAppState, useEngine, useServerFeature } from "../../application/state/engine-context";
import { CustomExpression, type ExpressionKind, ExpressionList } from "./expression-records";

class ExpressionLists {
  private readonly requests = new Map<string, Promise<ExpressionList>>();
  /** The records that were asked about last. With a new record of a community, its emoji may have changed too. */
  private readonly asked = new Map<string, Org>();
  private readonly listeners = new Set<() => void>();
  /** By community. It is replaced with every change. */
  known: ReadonlyMap<string, ExpressionList> = new Map();

  constructor(private readonly engine: Engine) {}

  readonly subscribe = (listener: () => void): (() => void) => {
    this.listeners.add(listener);
    return () => this.listeners.delete(listener);
  };

  fetch(orgId: string, refresh: boolean): Promise<ExpressionList> {
    const running = this.requests.get(orgId);
    if (running && !refresh) return running;
    const request = this.engine.api.json("GET", path`/v1/orgs/${orgId}/expressions`, ExpressionList);
    this.requests.set(orgId, request);
    request.then(
      (list) => {
        if (this.requests.get(orgId) === request) this.keep(new Map(this.known).set(orgId, list));
      },
      () => {
        if (this.requests.get(orgId) === request) this.requests.delete(orgId);
      },
    );
    return request;
  }

  want(org: Org): void {
    if (this.asked.get(org.id) === org) return;
    this.asked.set(org.id, org);
    // Without its list a community shows none of its own; the next record of it asks again.
    this.fetch(org.id, true).catch(() => {});
  }

  clear(): void {
    this.requests.clear();
    this.asked.clear();
    this.keep(new Map());
  }

  private keep(known: ReadonlyMap<string, ExpressionList>): void {
    this.known = known;
    for (const listener of [...this.listeners]) listener();
  }
}

export const expressionLists = engineMemory((engine) => new ExpressionLists(engine));

export function fetchCommunityExpressions(
  engine: Engine,
  orgId: string,
  refresh = false,
): Promise<ExpressionList> {
  return expressionLists(engine).fetch(orgId, refresh);
}

const UploadAnswer = record({ expression: CustomExpression });

export async function uploadExpression(
  engine: Engine,
  orgId: string,
  kind: ExpressionKind,
  name: string,
  bytes: Uint8Array,
): Promise<CustomExpression> {
  const address = withQuery(path`/v1/orgs/${orgId}/expressions`, { kind, name });
  const { expression } = await engine.api.json("POST", address, UploadAnswer, { raw: bytes });
  await fetchCommunityExpressions(engine, orgId, true);
  return expression;
}

export async function renameExpression(
  engine: Engine,
  { id, orgId }: CustomExpression,
  name: string,
): Promise<void> {
  await engine.api.call("PATCH", path`/v1/expressions/${id}`, { body: { name } });
  await fetchCommunityExpressions(engine, orgId, true);
}

export async function deleteExpression(engine: Engine, { id, orgId }: CustomExpression): Promise<void> {
  await engine.api.call("DELETE", path`/v1/expressions/${id}`);
  await fetchCommunityExpressions(engine, orgId, true);
}

/** Null outside the user's communities, and until the list is known. */
export function useCommunityExpressions(orgId: string | null, hideLocked = false): ExpressionList | null {
  const lists = expressionLists(useEngine());
  const isOffered = useServerFeature("community-expressions");
  const org = useAppState(({ orgs }) => (isOffered && orgs.find(({ id }) => id === orgId)) || null);
  const list = useSyncExternalStore(lists.subscribe, () => (org && lists.known.get(org.id)) ?? null);
  const isKnown = list !== null;
  // biome-ignore lint/correctness/useExhaustiveDependencies: a list that was dropped is asked for again
  useEffect(() => {
    if (org) lists.want(org);
  }, [lists, org, isKnown]);
  return useMemo(() => (list && hideLocked ? usable(list) : list), [list, hideLocked]);
}

function usable(list: ExpressionList): ExpressionList {
  return { ...list, expressions: list.expressions.filter(({ locked }) => !locked) };
}
