import { Camera, Trash2 } from "lucide-react";
import { type KeyboardEvent, useRef } from "react";
import type { WebhookRecord } from "../../../contract/communities/webhook-records";
import { serviceOrigin } from "../../application/api/config";
import { useEngine, useServerFeature } from "../../application/state/engine-context";
import { OneTimeSecretBox } from "../../application/ui/copy";
import { useAction } from "../../application/ui/data/action";
import { useQuestion } from "../../application/ui/dialogs/question";
import { Facts } from "../../application/ui/facts";
import { useFileChooser } from "../../application/ui/forms/file-chooser";
import { ErrorBanner } from "../../application/ui/forms/forms";
import { DraftQuestion } from "../../application/ui/settings/draft-question";
import { useTextDraft } from "../../application/ui/settings/text-draft";
import { WebhookAvatar } from "../../conversation/message/webhook-identity";
import { formatTimeAgo, inText } from "../../i18n/dates";
import { animatedImageBytes, prepareIconImage } from "../../media/pictures/profile-pictures";
import {
  deleteWebhook,
  fetchChannelWebhooks,
  identityOf,
  type NewAddress,
  removeWebhookAvatar,
  renameWebhook,
  rotateWebhookToken,
  setWebhookAvatar,
  webhookUrl,
} from "./webhooks-api";

const LONGEST_NAME = 80;
const PICTURE_SIZE = 44;

interface WebhookRowProps {
  webhook: WebhookRecord;
  orgId: string;
  /** The last part of its address, while that is shown. */
  token: string | null;
  /** What the box tells that shows it. */
  box: { onKept: () => void; onDone: () => void };
  /** Another webhook's address may have to be copied first. */
  beforeAddress: (begin: () => void) => void;
  onAddress: (address: NewAddress) => void;
  onChanged: (webhook: WebhookRecord) => void;
  onDeleted: () => void;
}

export function WebhookRow(props: WebhookRowProps) {
  const { webhook, orgId, token, box, beforeAddress, onAddress, onChanged, onDeleted } = props;
  const engine = useEngine();
  const { busy, error, run } = useAction();
  const mayMove = useServerFeature("animated-community-images");
  const { ask, ui } = useQuestion();
  const { id, name, lastUsedAt, createdBy } = webhook;
  const identity = identityOf(webhook);

  const change = (work: () => Promise<WebhookRecord>) => void run(async () => onChanged(await work()));
  const setPicture = (file: File) =>
    change(async () => {
      const bytes = (await animatedImageBytes(file, "icon", mayMove)) ?? (await prepareIconImage(file));
      return setWebhookAvatar(engine, orgId, webhook, bytes);
    });
  const askToRotate = () => {
    const text = "The current URL stops working right away. Anything using it needs the new one.";
    ask({ title: `New URL for ${name}?`, text, confirm: "Make a new URL" }, () => {
      void run(async () => onAddress(await rotateWebhookToken(engine, orgId, webhook)));
    });
  };
  const askToDelete = () => {
    const text = "Its URL stops working right away. Messages it already posted stay.";
    ask({ title: `Delete ${name}?`, text, confirm: "Delete", danger: true, first: true }, () => {
      void run(async () => {
        await deleteWebhook(engine, orgId, webhook);
        onDeleted();
      });
    });
  };
  const use = lastUsedAt === null ? "Not used yet" : `Last used ${inText(formatTimeAgo(lastUsedAt))}`;
  return (
    <div className="webhooks-panel-row">
      <PictureButton label={`Change ${name}'s picture`} disabled={busy} onFile={setPicture}>
        <WebhookAvatar {...identity} size={PICTURE_SIZE} />
      </PictureButton>
      <div className="webhooks-panel-text">
        <NameInput webhook={webhook} orgId={orgId} disabled={busy} onRenamed={onChanged} />
        <small className="faint">
          <Facts of={[use, createdBy && `made by ${createdBy.displayName}`]} />
        </small>
      </div>
      <span className="webhooks-panel-buttons">
        {identity.avatarRev !== null && (
          <button
            type="button"
            className="button plain small"
            disabled={busy}
            onClick={() => change(() => removeWebhookAvatar(engine, orgId, webhook))}
          >
            Standard picture
          </button>
        )}
        <button
          type="button"
          className="button secondary small"
          disabled={busy}
          onClick={() => beforeAddress(askToRotate)}
        >
          New URL
        </button>
        <button
          type="button"
          className="icon-button"
          aria-label={`Delete ${name}`}
          title="Delete"
          disabled={busy}
          onClick={askToDelete}
        >
          <Trash2 size={18} aria-hidden />
        </button>
      </span>
      <ErrorBanner text={error} />
      {token !== null && (
        <OneTimeSecretBox
          title="Webhook URL"
          text="Copy it now, you won't see it again. Anyone who has it can post here as this webhook."
          secret={webhookUrl(serviceOrigin(), id, token)}
          copyLabel="Copy the webhook URL"
          {...box}
        />
      )}
      {ui}
    </div>
  );
}

interface PictureButtonProps {
  label: string;
  disabled: boolean;
  onFile: (file: File) => void;
  children: React.ReactNode;
}

function PictureButton({ label, disabled, onFile, children }: PictureButtonProps) {
  const chooser = useFileChooser({ accept: "image/*", onFiles: ([file]) => file && onFile(file) });
  return (
    <>
      <button
        type="button"
        className="webhooks-panel-picture"
        aria-label={label}
        title={label}
        disabled={disabled}
        onClick={chooser.open}
      >
        {children}
        <span>
          <Camera size={12} aria-hidden />
        </span>
      </button>
      {chooser.ui}
    </>
  );
}

interface NameInputProps extends Pick<WebhookRowProps, "webhook" | "orgId"> {
  disabled: boolean;
  onRenamed: (webhook: WebhookRecord) => void;
}

/** Whoever leaves the field has named it. What couldn't be saved stays in it. */
function NameInput({ webhook, orgId, disabled, onRenamed }: NameInputProps) {
  const engine = useEngine();
  const field = useRef<HTMLInputElement>(null);
  const { id, name, channelId } = webhook;
  const draft = useTextDraft({
    stored: name,
    load: async () => {
      const { webhooks } = await fetchChannelWebhooks(engine, { orgId, channelId });
      return webhooks.find((known) => known.id === id)?.name ?? name;
    },
    save: async (text) => onRenamed(await renameWebhook(engine, orgId, webhook, text.trim())),
  });
  const { text } = draft.value;
  const finish = () => {
    if (draft.theirs.text !== undefined) return;
    if (text.trim() && text.trim() !== name) draft.save();
    else if (draft.isDirty) draft.change({ text: name });
  };
  const leaveOnEnter = (event: KeyboardEvent<HTMLInputElement>) => {
    if (event.key === "Enter") event.currentTarget.blur();
  };
  return (
    <>
      <input
        ref={field}
        className="input"
        aria-label="Webhook name"
        dir="auto"
        maxLength={LONGEST_NAME}
        readOnly={disabled || draft.busy}
        value={text}
        onChange={(event) => draft.change({ text: event.target.value })}
        onKeyDown={leaveOnEnter}
        onBlur={finish}
        data-unmissed={(draft.error === null && draft.theirs.text === undefined) || undefined}
      />
      <ErrorBanner text={draft.error} />
      <DraftQuestion
        draft={{
          ...draft,
          // It is saved as any other name, by leaving the field.
          keepMine: () => {
            draft.keepMine();
            field.current?.focus();
          },
        }}
        names={{ text: "Webhook name" }}
      />
    </>
  );
}
