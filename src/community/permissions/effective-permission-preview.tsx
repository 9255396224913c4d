/** What a role or a member may really do here, as the service works it out, and how that comes about. */
import { useState } from "react";
import { memberSubject } from "../../../contract/communities/rule-subjects";
import { useEngine } from "../../application/state/engine-context";
import { useOnlineData } from "../../application/ui/data/online-data";
import { ErrorBanner } from "../../application/ui/forms/forms";
import { ChoiceField } from "../../application/ui/lists/choice-field";
import { type Subject, subjectKind, useSubjects } from "../pickers/subject-choice";
import {
  fetchPermissionPreview,
  type OverwritesAnswer,
  type OverwriteTarget,
  type PermissionPreview,
} from "./overwrites-api";

interface EffectivePermissionPreviewProps {
  orgId: string;
  target: OverwriteTarget;
  roles: OverwritesAnswer["roles"];
  /** What the preview was worked out from: a new one asks again. */
  revision: unknown;
}

/**
 * The two texts stand after the spread so that they win over any of the same name from
 * subjectKind.
 */
const SUBJECT = {
  ...subjectKind((role) => `Member with ${role}`),
  searchLabel: "Find member to preview",
  placeholder: "Find a member by name",
};

/**
 * Each choice leads to a new request, and its answer is drawn by PreviewResult. While that is
 * loading or after it has failed no result is shown, so one subject's permissions don't stand
 * under another's name.
 */
export function EffectivePermissionPreview(props: EffectivePermissionPreviewProps) {
  const { orgId, target, roles, revision } = props;
  const engine = useEngine();
  const [chosen, setChosen] = useState<Subject | null>(null);
  // The user is left out of the list because they are already there as "Me", which is the null
  // choice.
  const { from } = useSubjects({ orgId, roles, without: [memberSubject(engine.device.userId)] });
  const { type, id } = target;
  // The revision isn't used in the request, yet it has to be among the dependencies: syncing with
  // the category while this tab is open changes the rules without changing the target or the
  // choice.
  const preview = useOnlineData(() => {
    // With neither a role nor a user named, the preview is of the user themselves.
    if (!chosen) return fetchPermissionPreview(engine, { type, id }, {});
    // A choice holds either a role or a person, so just one of the two ids is sent.
    const subject = "role" in chosen ? { roleId: chosen.role.id } : { userId: chosen.person.id };
    return fetchPermissionPreview(engine, { type, id }, subject);
  }, [engine, type, id, chosen, revision]);
  return (
    <section className="card overwrites-preview" aria-label="Effective permission preview">
      <h3>View as role or member</h3>
      <p className="faint">
        Read-only preview from the server. A role preview represents a Member holding only that role. Member
        previews include all their roles and personal rules. Posting restrictions such as timeouts and
        onboarding still apply.
      </p>
      <ChoiceField
        label="Preview permissions for"
        kind={SUBJECT}
        from={from}
        chosen={chosen}
        none="Me"
        onChoose={setChosen}
      />
      <ErrorBanner text={preview.error} />
      {preview.loading && <p className="faint">Loading effective permissions…</p>}
      {!preview.loading && !preview.error && preview.data && <PreviewResult preview={preview.data} />}
    </section>
  );
}

/**
 * Shows the outcome first and the way to it on demand. The outcome comes from each capability's
 * allowed flag, while the steps carry only the keys in effect after them.
 */
function PreviewResult({ preview }: { preview: PermissionPreview }) {
  // Each step goes through the full list of capabilities, so a key missing from its effective list
  // is written out as denied. With messages.post in effect after one step and absent after the
  // next, it reads allowed and then denied, which shows where it was lost.
  const { base, steps, capabilities } = preview;
  return (
    <>
      <p>Base role: {base}</p>
      <ul className="overwrites-preview-result">
        {capabilities.map(({ key, label, allowed }) => (
          <li key={key}>
            <span>{label}</span>
            <span className={allowed ? "allowed" : "denied"}>{allowed ? "Allowed" : "Denied"}</span>
          </li>
        ))}
      </ul>
      <details>
        <summary>How these permissions were resolved</summary>
        <ol className="overwrites-preview-steps">
          {steps.map(({ label: step, effective }, index) => (
            // biome-ignore lint/suspicious/noArrayIndexKey: the steps of one answer keep their places
            <li key={index}>
              <strong dir="auto">{step}</strong>
              <ul>
                {capabilities.map(({ key, label }) => (
                  <li key={key}>
                    {label}: {effective.includes(key) ? "allowed" : "denied"}
                  </li>
                ))}
              </ul>
            </li>
          ))}
        </ol>
      </details>
    </>
  );
}
