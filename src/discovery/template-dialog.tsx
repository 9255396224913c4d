/** Starts a community from the plan that another one shares by a link. */
import { LayoutTemplate, Users } from "lucide-react";
import { useState } from "react";
import { cutText } from "../../contract/text/cutting";
import { useEngine } from "../application/state/engine-context";
import { useOnlineData } from "../application/ui/data/online-data";
import { ModalDialog } from "../application/ui/dialogs/dialog";
import { FormDialog } from "../application/ui/dialogs/form-dialog";
import { Facts } from "../application/ui/facts";
import { ErrorBanner } from "../application/ui/forms/forms";
import { NameField } from "../application/ui/forms/name-field";
import { CommunityAvatar } from "../application/ui/pictures/user-photos";
import { SkeletonRows } from "../application/ui/skeleton";
import { ChannelKindIcon } from "../community/channels/channel-kinds";
import { openCommunity } from "../community/open-community";
import { pluralize } from "../i18n/pluralize";
import { useCreation } from "./creation";
import { type CommunityTemplate, fetchTemplate } from "./templates-api";
import "./template-dialog.css";

/**
 * Limits both the prefilled name and the field, so a long template name doesn't start out over the
 * maximum.
 */
const LONGEST_NAME = 100;

/**
 * Spread into the dialog that loads and the one with the form, so title, subtitle and width stay
 * the same when the template arrives.
 */
const HEAD = {
  title: "Create a community from this template",
  subtitle: "Its channels, categories, roles and permissions. Never messages or members.",
  wide: true,
};

interface TemplateDialogProps {
  code: string;
  onClose: () => void;
}

/** Another link may be opened while one is looked at. */
export default function TemplateDialog(props: TemplateDialogProps) {
  // The key makes React mount everything anew for another code. Without it, the name typed for the
  // first template could remain in the form of the second, because `useState` reads its initial
  // value only at mounting.
  return <LinkedTemplate key={props.code} {...props} />;
}

/**
 * Picks one of three views: the form once there is data, an error with a button that fetches
 * again, or placeholder rows while there is neither. Data is looked at first, so the form stays
 * even if an error is set beside it.
 */
function LinkedTemplate({ code, onClose }: TemplateDialogProps) {
  const engine = useEngine();
  const { data, error, reload } = useOnlineData(() => fetchTemplate(engine, code), [engine, code]);
  if (data) return <CreateFromTemplate template={data} onClose={onClose} />;
  return (
    <ModalDialog {...HEAD} onClose={onClose}>
      {error ? (
        <ErrorBanner text={`${error} Ask whoever shared the link for a new one.`}>
          <button type="button" className="button secondary small" onClick={reload}>
            Try again
          </button>
        </ErrorBanner>
      ) : (
        <SkeletonRows count={7} />
      )}
    </ModalDialog>
  );
}

interface CreateFromTemplateProps {
  template: CommunityTemplate;
  onClose: () => void;
}

/**
 * Sends the name and the template's code, and nothing of the channels and roles it lists: those
 * are a preview, and a change to how they are shown doesn't alter what is created.
 */
function CreateFromTemplate({ template, onClose }: CreateFromTemplateProps) {
  // Both lists are shown in the template's own order and are never rearranged here, which is what
  // lets an index serve as key. A category without a name shows its channels under no heading, and
  // with no roles their whole section is left out.
  const { code, categories, roles } = template;
  // Read at the first render only, so later edits aren't overwritten. That works because
  // `LinkedTemplate` mounts this component only when the template is there.
  const [name, setName] = useState(cutText(template.name, LONGEST_NAME));
  // Runs with the new community once it has been created: the dialog is closed first, then the
  // community is opened by its id.
  const { action, submit } = useCreation(({ id }) => {
    onClose();
    openCommunity(id);
  });
  // A name made only of spaces counts as empty and keeps the button disabled.
  return (
    <FormDialog
      {...HEAD}
      submit={{ label: "Create community", busyLabel: "Creating…", disabled: !name.trim() }}
      action={action}
      onSubmit={() => submit({ name, description: "", kind: "community", templateCode: code })}
      onClose={onClose}
    >
      <TemplateHead template={template} />
      <NameField
        label="Community name"
        maxLength={LONGEST_NAME}
        autoComplete="off"
        value={name}
        onValue={setName}
        data-autofocus
      />
      <section className="template-dialog-part" aria-label="Channels">
        <h3>Channels</h3>
        <div className="template-dialog-channels">
          {categories.map(({ name: category, channels }, index) => (
            // biome-ignore lint/suspicious/noArrayIndexKey: categories of a template may share a name, and keep their places
            <div key={index}>
              {category && (
                <h4 className="group-heading" dir="auto">
                  {category}
                </h4>
              )}
              {channels.map((channel, place) => (
                // biome-ignore lint/suspicious/noArrayIndexKey: so may its channels
                <div key={place} className="list-row" title={channel.topic ?? undefined}>
                  <ChannelKindIcon {...channel} />
                  <span className="list-row-name" dir="auto">
                    {channel.name}
                  </span>
                </div>
              ))}
            </div>
          ))}
        </div>
      </section>
      {roles.length > 0 && (
        <section className="template-dialog-part" aria-label="Roles">
          <h3>Roles</h3>
          <div className="template-dialog-roles">
            {roles.map((role, index) => (
              // biome-ignore lint/suspicious/noArrayIndexKey: roles of a template may share a name, and keep their places
              <span key={index} className="chip">
                <span className="template-dialog-dot" style={{ background: role.color ?? undefined }} />
                <span dir="auto">{role.name}</span>
              </span>
            ))}
          </div>
        </section>
      )}
    </FormDialog>
  );
}

/**
 * Tells where the plan comes from and how large it is. `source` may be null; then an icon takes
 * the avatar's place and the first fact is null instead of a "From" text. The numbers are the
 * service's own `counts`, not the lengths of the lists below.
 */
function TemplateHead({ template }: { template: CommunityTemplate }) {
  const { name, source, counts, uses } = template;
  return (
    <div className="template-dialog-head">
      {source ? (
        <CommunityAvatar orgId={source.id} name={source.name} photoRev={source.photoRev} size={48} />
      ) : (
        <LayoutTemplate size={32} aria-hidden />
      )}
      <span className="template-dialog-about">
        <strong dir="auto">{name}</strong>
        <small>
          <Facts
            of={[
              source && `From ${source.name}`,
              pluralize(counts.channels, "channel"),
              pluralize(counts.roles, "role"),
            ]}
          />{" "}
          · <Users size={12} aria-hidden /> used {pluralize(uses, "time")}
        </small>
      </span>
    </div>
  );
}
