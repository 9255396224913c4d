import { useMemo, useRef, useSyncExternalStore } from "react";
import type { CustomExpression, ExpressionList } from "../../../contract/communities/expression-records";
import type { Engine } from "../../application/engine/engine";
import { shallowEqual, useEngine } from "../../application/state/engine-context";
import { useAsyncData } from "../../application/ui/data/async-data";
import { useWhenOnline } from "../../application/ui/data/online-data";
import { expressionLists, fetchCommunityExpressions } from "./expression-lists";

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
  const known = useKnownLists(engine, orgIds);
  const {
    data: failures,
    loading,
    reload,
  } = useAsyncData(() => refreshLists(engine, orgIds), [engine, orgIds]);
  useWhenOnline(() => {
    if (failures) reload();
  });
  const expressions = useMemo(
    () => known.flatMap((list) => list?.expressions.filter(({ locked }) => !locked) ?? []),
    [known],
  );
  return { expressions, isLoading: loading, hasFailed: !loading && failures !== 0 };
}

function useKnownLists(engine: Engine, orgIds: readonly string[]): readonly (ExpressionList | null)[] {
  const lists = expressionLists(engine);
  const last = useRef<readonly (ExpressionList | null)[]>([]);
  return useSyncExternalStore(lists.subscribe, () => {
    const known = orgIds.map((id) => lists.get(id).value);
    if (!shallowEqual(last.current, known)) last.current = known;
    return last.current;
  });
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
