/** The link by which others start a community like this one. */
import { useState } from "react";
import type { Org } from "../../../contract/communities/community-records";
import { buildTemplateLink } from "../../application/navigation/links";
import { useEngine } from "../../application/state/engine-context";
import { serviceCache } from "../../application/state/service-cache";
import { CopyButton } from "../../application/ui/copy";
import { useAction } from "../../application/ui/data/action";
import { Loaded } from "../../application/ui/data/loaded";
import { useServedData } from "../../application/ui/data/served-data";
import { FormDialog } from "../../application/ui/dialogs/form-dialog";
import { useOwnDialog } from "../../application/ui/dialogs/own-dialog";
import { ErrorBanner, Form } from "../../application/ui/forms/forms";
import { NameField } from "../../application/ui/forms/name-field";
import { Card } from "../../application/ui/settings/settings-card";
import {
  createOwnTemplate,
  deleteOwnTemplate,
  fetchOwnTemplate,
  type OwnTemplate,
  syncOwnTemplate,
} from "../../discovery/templates-api";
import { formatTimeAgo, inText } from "../../i18n/dates";
import { pluralize } from "../../i18n/pluralize";
import "./template-card.css";

const LONGEST_NAME = 100;

/** Nothing is an answer, too. */
const knownTemplates = serviceCache({
  // The answer is wrapped in an object, so a community without a template still yields a value.
  // The card then tells the two cases apart by the template inside, not by whether an answer came.
  load: async (engine, orgId) => ({ template: await fetchOwnTemplate(engine, orgId) }),
  follows: "communitiesRev",
});

/**
 * Chooses between the form that creates a template and the row that shows its link, judging only
 * by what the cache holds for this community. Both get the same function for changes, so creating,
 * syncing and deleting all end in a fresh look at the service.
 */
export function TemplateCard({ org: { id, name } }: { org: Org }) {
  const engine = useEngine();
  const known = useServedData(knownTemplates, id);
  // The reload comes after the step and is awaited too, so whoever runs a change is done only when
  // the cache has been asked again. A step that fails throws before the reload: the cache keeps
  // what it had, and the error goes to the action that ran the step.
  const change = async (step: () => Promise<unknown>) => {
    await step();
    await knownTemplates(engine).reload(id);
  };
  return (
    <Card
      title="Community template"
      sub="A link that starts a new community with this one's open channels, categories, roles and permissions. Messages, members and pictures never come along."
    >
      <Loaded from={known}>
        {({ template }) =>
          template ? (
            <TemplateLinkRow orgId={id} template={template} change={change} />
          ) : (
            <NewTemplate orgId={id} name={name} change={change} />
          )
        }
      </Loaded>
    </Card>
  );
}

/**
 * What both faces of the card need. Neither touches the cache itself; they hand their request to
 * the change function instead.
 */
interface TemplatePartProps {
  orgId: string;
  /** Shows what the service has made of a step. */
  change: (step: () => Promise<unknown>) => Promise<void>;
}

/**
 * The community's name is only the placeholder here, so a field left empty sends an empty name and
 * not the one shown in grey. Once the template exists, the reload makes the card put the link row
 * in place of this form, which is why nothing resets the typed text.
 */
function NewTemplate({ orgId, name, change }: TemplatePartProps & { name: string }) {
  const engine = useEngine();
  const action = useAction();
  const [typed, setTyped] = useState("");
  const create = () => change(() => createOwnTemplate(engine, orgId, typed));
  return (
    <Form onSubmit={() => void action.run(create)}>
      <ErrorBanner text={action.error} />
      <NameField
        label="Name"
        dir="auto"
        placeholder={name}
        maxLength={LONGEST_NAME}
        value={typed}
        onValue={setTyped}
      />
      <button type="submit" className="button secondary small template-card-create" disabled={action.busy}>
        {action.busy ? "Creating…" : "Create template link"}
      </button>
    </Form>
  );
}

/**
 * Syncing runs in this row's own action, so its error stands in the banner here and both buttons
 * are disabled meanwhile. Deleting runs in the dialog's action and leaves this one alone.
 */
function TemplateLinkRow({ orgId, template, change }: TemplatePartProps & { template: OwnTemplate }) {
  const engine = useEngine();
  const action = useAction();
  const { show, ui } = useOwnDialog();
  const link = buildTemplateLink(template.code);
  // This is the name the template carries, which needn't be the community's present name.
  const { name, counts, uses, updatedAt, outOfDate } = template;
  const about = [
    pluralize(counts.categories, "category", "categories"),
    pluralize(counts.channels, "channel"),
    pluralize(counts.roles, "role"),
    `used ${pluralize(uses, "time")}`,
    `copied ${inText(formatTimeAgo(updatedAt))}`,
  ];
  // The deletion is wrapped in the change function before the dialog gets it, so the dialog's
  // action also waits for the reload. The dialog is drawn as part of this row and goes when the
  // card no longer shows the row.
  const askToDelete = () =>
    show((onClose) => (
      <DeleteTemplateDialog
        onClose={onClose}
        onDelete={() => change(() => deleteOwnTemplate(engine, orgId))}
      />
    ));
  return (
    <>
      <div className="template-card-link">
        <code dir="ltr">{link}</code>
        <CopyButton text={link} label="Copy the template link" />
      </div>
      <p className="faint">
        <strong dir="auto">{name}</strong> · {about.join(" · ")}
      </p>
      {outOfDate && (
        <p className="banner" role="status">
          The community changed since this copy. Sync it so new communities get the changes.
        </p>
      )}
      <ErrorBanner text={action.error} />
      <div className="template-card-buttons">
        <button
          type="button"
          className="button secondary small"
          disabled={action.busy}
          onClick={() => void action.run(() => change(() => syncOwnTemplate(engine, orgId)))}
        >
          Sync template
        </button>
        <button type="button" className="button secondary small" disabled={action.busy} onClick={askToDelete}>
          Delete template
        </button>
      </div>
      {ui}
    </>
  );
}

interface DeleteTemplateDialogProps {
  onDelete: () => Promise<void>;
  onClose: () => void;
}

/**
 * Has an action of its own, handed to the form dialog together with the submit handler, so the
 * state of a deletion belongs to the dialog and not to the row beneath.
 */
function DeleteTemplateDialog({ onDelete, onClose }: DeleteTemplateDialogProps) {
  const action = useAction();
  return (
    <FormDialog
      title="Delete template"
      submit={{ label: "Delete template", busyLabel: "Deleting…", danger: true }}
      action={action}
      onSubmit={() => void action.run(onDelete)}
      onClose={onClose}
    >
      <p>Delete the template? Its link stops working; communities already made from it stay as they are.</p>
    </FormDialog>
  );
}
