/** Finds members of a community by what is typed of their names. */
import { useEngine } from "../../application/state/engine-context";
import { type AsyncData, useAsyncData } from "../../application/ui/async-data";
import { useSettled } from "../../application/ui/use-settled";
import type { MemberRecord } from "../org-records";
import { fetchCommunityMembers } from "./members-api";

const SHORTEST = 2;

export interface MemberSearch extends Pick<AsyncData<MemberRecord[]>, "error"> {
  found: readonly MemberRecord[];
  /** Answers what stands in the field now. */
  isCurrent: boolean;
}

export function useMemberSearch(orgId: string, typed: string): MemberSearch {
  const engine = useEngine();
  const words = typed.trim();
  const settled = useSettled(words);
  const { data, error, loading } = useAsyncData(async () => {
    // Too short a text must not reach the service call, which takes empty words as a request for
    // everybody.
    return settled.length < SHORTEST ? [] : fetchCommunityMembers(engine, orgId, settled);
  }, [engine, orgId, settled]);
  // Judged by the field as it is now, so clearing it hides old results and errors at once. With
  // "ann" typed and "an" settled, the earlier finds still show, but `isCurrent` is false.
  const isSearch = words.length >= SHORTEST;
  const isCurrent = isSearch && settled === words && !loading;
  return { found: (isSearch && data) || [], error: isSearch ? error : null, isCurrent };
}
