/** Making a community from what a dialog has asked for. */
import { useState } from "react";
import type { Org } from "../../contract/communities/community-records";
import { newRequestId } from "../application/api/request-id";
import { describeWith } from "../application/readable-error";
import { useEngine } from "../application/state/engine-context";
import { type Action, useAction } from "../application/ui/data/action";
import { createOrg, type NewOrg } from "../community/org-api";

const describe = describeWith("Couldn't create the community.");

interface Creation {
  action: Action;
  submit: (form: NewOrg) => void;
}

/** However often one dialog tries, it makes one community. */
export function useCreation(onCreated: (org: Org) => void): Creation {
  const engine = useEngine();
  const action = useAction(describe);
  // The function is passed uncalled, so React runs it for the first render and keeps the result. A
  // retry after a lost answer thus carries the same id, while a newly mounted dialog gets a fresh
  // one.
  const [requestId] = useState(newRequestId);
  const submit = (form: NewOrg) =>
    action.submit(form.name.trim() ? null : "Give the community a name.", async (left) => {
      // The dialog may be gone once this resolves. As onCreated closes and navigates, an aborted
      // signal leads to a notice instead.
      const org = await createOrg(engine, form, requestId);
      if (left.aborted) engine.notice("info", `${org.name} was created.`);
      else onCreated(org);
    });
  return { action, submit };
}
