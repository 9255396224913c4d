/** Invitation links to copy and share. */
import { Check, Copy, Link, Share2 } from "lucide-react";
import { type ReactNode, useId, useState } from "react";
import { buildInviteLink } from "../../application/navigation/links";
import { describeWith } from "../../application/readable-error";
import { useAppState, useEngine } from "../../application/state/engine-context";
import { useAction } from "../../application/ui/data/action";
import { useOnlineData } from "../../application/ui/data/online-data";
import { ErrorBanner, FormField } from "../../application/ui/forms/forms";
import { SelectField } from "../../application/ui/forms/select-field";
import { useCopied } from "../../application/ui/use-copied";
import { formatTimeUntil } from "../../i18n/dates";
import { pluralize } from "../../i18n/pluralize";
import { createInvite, createStandardInvite, type NewInvite } from "./invitations-api";
import { INVITE_EXPIRY_OPTIONS, INVITE_MAX_USES_OPTIONS } from "./invite-terms";
import "./invite-links.css";

interface InviteLinkRowProps {
  label: string;
  link: string | null;
  /** What stands there until the link does. */
  placeholder?: string;
  /** Makes the link, where that doesn't happen by itself. */
  makeButton?: ReactNode;
}

function InviteLinkRow({ label, link, placeholder = "Making your link…", makeButton }: InviteLinkRowProps) {
  const id = useId();
  const { copied, copy } = useCopied();
  return (
    <FormField id={id} label={label}>
      <div className="invite-links-row">
        <input
          id={id}
          className="input"
          readOnly
          value={link ?? ""}
          placeholder={placeholder}
          onFocus={(event) => event.target.select()}
        />
        {(!link && makeButton) || (
          <button
            type="button"
            className="button secondary"
            disabled={!link}
            onClick={() => link && void copy(link)}
          >
            {copied ? <Check size={16} aria-hidden /> : <Copy size={16} aria-hidden />}
            {copied ? "Copied" : "Copy"}
          </button>
        )}
      </div>
    </FormField>
  );
}

/** The links that stay: the standing invitation, and the community's own name for it. */
export function InvitePanel({ orgId }: { orgId: string }) {
  const engine = useEngine();
  const slug = useAppState(({ orgs }) => orgs.find(({ id }) => id === orgId)?.inviteSlug ?? null);
  const code = useOnlineData(() => createStandardInvite(engine, orgId), [engine, orgId]);
  return (
    <div className="invite-links">
      <ErrorBanner text={code.error}>
        <button type="button" className="button secondary small" onClick={code.reload}>
          Try again
        </button>
      </ErrorBanner>
      {!code.error && (
        <InviteLinkRow label="Invitation link" link={code.data && buildInviteLink(code.data)} />
      )}
      {slug && <InviteLinkRow label="Custom invite link" link={buildInviteLink(slug)} />}
      <p className="faint">Your invite link never expires.</p>
    </div>
  );
}

const describe = describeWith("Couldn't create the link. Try again.");

/** Makes a link for a few people and a few days. */
export function QuickInviteBox({ orgId }: { orgId: string }) {
  const engine = useEngine();
  const action = useAction(describe);
  const [hours, setHours] = useState(168);
  const [uses, setUses] = useState(10);
  const [invite, setInvite] = useState<NewInvite | null>(null);
  const [isChanging, setChanging] = useState(false);
  const make = () =>
    action.run(async () => {
      const terms = { role: "MEMBER", branchId: null, teamId: null, maxUses: uses, expiresInHours: hours };
      setInvite(await createInvite(engine, orgId, terms));
      setChanging(false);
    });
  const makeLabel = invite ? "Make a new link" : "Create link";
  const makeButton = (
    <button type="button" className="button" disabled={action.busy} onClick={make}>
      {action.busy ? "Creating…" : makeLabel}
    </button>
  );
  return (
    <div className="invite-links">
      <ErrorBanner text={action.error} />
      <InviteLinkRow
        label="Invitation link"
        link={invite && buildInviteLink(invite.code)}
        placeholder="Create a link to share"
        makeButton={makeButton}
      />
      {!isChanging && (
        <p className="faint">
          {invite
            ? `Admits ${admitted(invite.maxUses)} · expires ${formatTimeUntil(invite.expiresAt)}. Revoke it any time in Invitations.`
            : `Your link will expire after ${expiryLabel(hours)} and admit ${admitted(uses)}.`}{" "}
          <button type="button" className="link-button" onClick={() => setChanging(true)}>
            Change
          </button>
        </p>
      )}
      {isChanging && (
        <div className="invite-links-terms">
          <SelectField
            label="Expires after"
            value={hours}
            options={INVITE_EXPIRY_OPTIONS.map((option) => ({ value: option.hours, label: option.label }))}
            onValue={setHours}
          />
          <SelectField
            label="Max uses"
            value={uses}
            options={INVITE_MAX_USES_OPTIONS.map((count) => ({
              value: count,
              label: pluralize(count, "person", "people"),
            }))}
            onValue={setUses}
          />
        </div>
      )}
      {invite && isChanging && makeButton}
    </div>
  );
}

function admitted(uses: number): string {
  return uses === 1 ? "one person" : `up to ${uses} people`;
}

function expiryLabel(hours: number): string {
  return INVITE_EXPIRY_OPTIONS.find((option) => option.hours === hours)?.label ?? `${hours} hours`;
}

export function InviteShareButtons({ code }: { code: string }) {
  const { copied, copy } = useCopied();
  const [isRefused, setRefused] = useState(false);
  const link = buildInviteLink(code);
  const copyOrShow = async (text: string) => setRefused(!(await copy(text)));
  // Whoever closes the sheet without sharing has done nothing wrong.
  const share = () => void navigator.share({ title: "Join me on Vantro", url: link }).catch(() => {});
  return (
    <div className="invite-links-share">
      <button type="button" className="button secondary small" onClick={() => copyOrShow(link)}>
        {copied === link ? <Check size={14} aria-hidden /> : <Link size={14} aria-hidden />}
        {copied === link ? "Link copied" : "Copy link"}
      </button>
      <button type="button" className="button secondary small" onClick={() => copyOrShow(code)}>
        {copied === code ? <Check size={14} aria-hidden /> : <Copy size={14} aria-hidden />}
        {copied === code ? "Copied" : "Copy code"}
      </button>
      {"share" in navigator && (
        <button type="button" className="button secondary small" onClick={share}>
          <Share2 size={14} aria-hidden />
          Share…
        </button>
      )}
      {isRefused && (
        <input
          className="input"
          readOnly
          aria-label="Invitation link"
          value={link}
          onFocus={(event) => event.target.select()}
        />
      )}
    </div>
  );
}
