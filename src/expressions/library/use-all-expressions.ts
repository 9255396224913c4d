import { useMemo, useSyncExternalStore } from "react";
import type { Engine } from "../../application/engine/engine";
import { useEngine } from "../../application/state/engine-context";
import { useAsyncData } from "../../application/ui/async-data";
import { expressionLists, fetchCommunityExpressions } from "./expression-lists";
import type { CustomExpression } from "./expression-records";

const ASKED_AT_ONCE = 4;

interface AllExpressions {
  /** What is known of them so far, without those that can't be used at present. */
  expressions: readonly CustomExpression[];
  isLoading: boolean;
  /** Some communities are missing. */
  hasFailed: boolean;
}

/** The newest emoji and stickers of several communities. What was known before shows at once. */
export function useAllExpressions(orgIds: readonly string[]): AllExpressions {
  const engine = useEngine();
  const lists = expressionLists(engine);
  const known = useSyncExternalStore(lists.subscribe, () => lists.known);
  const { data: failures, loading } = useAsyncData(() => refreshLists(engine, orgIds), [engine, orgIds]);
  const expressions = useMemo(
    () => orgIds.flatMap((id) => known.get(id)?.expressions.filter(({ locked }) => !locked) ?? []),
    [orgIds, known],
  );
  return { expressions, isLoading: loading, hasFailed: !loading && failures !== 0 };
}

/** Gives the number of those that couldn't be had. */
async function refreshLists(engine: Engine, orgIds: readonly string[]): Promise<number> {
  const waiting = [...orgIds];
  let failures = 0;
  const work = async () => {
    for (let id = waiting.shift(); id !== undefined; id = waiting.shift()) {
      await fetchCommunityExpressions(engine, id, true).catch(() => {
        failures += 1;
      });
    }
  };
  await Promise.all(Array.from({ length: ASKED_AT_ONCE }, work));
  return failures;
}
