import type { Org } from "../../../contract/communities/community-records";
import { useEngine } from "../../application/state/engine-context";
import { type Draft, useDraft } from "../../application/ui/settings/use-draft";
import { fetchOrgDetail } from "../org-api";

interface OrgDraftSource<Value> {
  org: Org;
  /** What of the community's own record can be changed. */
  read: (org: Org) => Value;
  /** Answers with what it has changed there. */
  save: (value: Value, base: Org) => Promise<Partial<Org>>;
  /** What the page goes on with where a save leaves out what isn't finished. */
  keepUnfinished?: (typed: Value, saved: Value) => Partial<Value>;
  /** Says in words what went wrong. It must stay the same function. */
  describe?: (failure: unknown) => string;
}

export function useOrgDraft<Value extends object>(source: OrgDraftSource<Value>): Draft<Value> {
  const { org, read, save, keepUnfinished, describe } = source;
  const engine = useEngine();
  return useDraft({
    stored: org,
    read,
    load: async () => (await fetchOrgDetail(engine, org.id)).org,
    looksFirst: true,
    save: async (value, base) => ({ ...base, ...(await save(value, base)) }),
    keepUnfinished,
    describe,
  });
}
