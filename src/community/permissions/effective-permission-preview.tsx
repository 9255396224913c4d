/** What a role or a member may really do here, as the service works it out, and how that comes about. */
import { useState } from "react";
import { useEngine } from "../../application/state/engine-context";
import { useAsyncData } from "../../application/ui/async-data";
import { ErrorBanner } from "../../application/ui/forms";
import { SearchField } from "../../application/ui/search-field";
import { SelectField } from "../../application/ui/select-field";
import { useMemberSearch } from "../members/member-search";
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

const ME = { value: "", label: "Me" };

export function EffectivePermissionPreview(props: EffectivePermissionPreviewProps) {
  const { orgId, target, roles, revision } = props;
  const engine = useEngine();
  const [chosen, setChosen] = useState(ME);
  const [typed, setTyped] = useState("");
  const search = useMemberSearch(orgId, typed);
  const { type, id } = target;
  const preview = useAsyncData(() => {
    const [, kind, subjectId] = /^(role|user):(.+)$/s.exec(chosen.value) ?? [];
    const subject = kind === "role" ? { roleId: subjectId } : { userId: subjectId };
    return fetchPermissionPreview(engine, { type, id }, subject);
  }, [engine, type, id, chosen, revision]);

  const listed = [
    ME,
    ...roles.map((role) => ({ value: `role:${role.id}`, label: `Member with ${role.name}` })),
    ...search.found
      .filter((member) => member.id !== engine.device.userId)
      .map((member) => ({
        value: `user:${member.id}`,
        label: `${member.displayName} (@${member.username})`,
      })),
  ];
  // Whoever is chosen stays in the list while the field finds others.
  const options = listed.some(({ value }) => value === chosen.value) ? listed : [...listed, chosen];
  return (
    <section className="card overwrites-preview" aria-label="Effective permission preview">
      <h3>View as role or member</h3>
      <p className="faint">
        Read-only preview from the server. A role preview represents a Member holding only that role. Member
        previews include all their roles and personal rules. Posting restrictions such as timeouts and
        onboarding still apply.
      </p>
      <SearchField
        label="Find member to preview"
        placeholder="Find a member by name"
        value={typed}
        onValue={setTyped}
        maxLength={40}
      />
      {search.error && (
        <p className="faint" role="status">
          {search.error}
        </p>
      )}
      <SelectField
        label="Preview permissions for"
        value={chosen.value}
        options={options}
        onValue={(value) => setChosen(options.find((option) => option.value === value) ?? ME)}
      />
      <ErrorBanner text={preview.error} />
      {preview.loading && <p className="faint">Loading effective permissions…</p>}
      {!preview.loading && !preview.error && preview.data && <PreviewResult preview={preview.data} />}
    </section>
  );
}

function PreviewResult({ preview }: { preview: PermissionPreview }) {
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
