/** Names a community's emoji or sticker, and shows before an upload what members will see. */
import { type ReactNode, useEffect, useState } from "react";
import type { CustomExpression, ExpressionKind } from "../../../contract/communities/expression-records";
import { errorMessageOr } from "../../application/readable-error";
import { useEngine } from "../../application/state/engine-context";
import { FormDialog } from "../../application/ui/dialogs/form-dialog";
import { ErrorBanner, TextField } from "../../application/ui/forms/forms";
import { DraftQuestion } from "../../application/ui/settings/draft-question";
import { useTextDraft } from "../../application/ui/settings/text-draft";
import { formatByteSize } from "../../i18n/numbers";
import { fetchCommunityExpressions, renameExpression, uploadExpression } from "./expression-lists";
import {
  expressionNameFromFile,
  type PreparedExpression,
  prepareExpressionImage,
} from "./prepare-expression-image";
import "./expression-dialogs.css";

/** With room for the two colons that people type around it. */
const LONGEST_NAME = 34;

const PREVIEW_SIZE: Readonly<Record<ExpressionKind, number>> = { emoji: 64, sticker: 128 };

/** The name in a text like " :Party_Parrot: ". */
export function cleanExpressionName(text: string): string {
  // Trimming comes first, or the spaces would hide the colons from the pattern. At most one colon
  // goes from each end: "::hi::" becomes ":hi:", which `isExpressionName` then refuses.
  return text.trim().toLowerCase().replace(/^:|:$/g, "");
}

export function isExpressionName(name: string): boolean {
  // Expects a name that has been cleaned already, since capitals and colons don't pass. "a" is too
  // short, "ok" is the shortest length that does.
  return /^[a-z0-9_]{2,32}$/.test(name);
}

interface NameDialogProps {
  title: string;
  startingName: string;
  /** Not until there is something to name. */
  isReady?: boolean;
  /** What it is called by now, where it has a name. */
  load?: () => Promise<string>;
  /**
   * Gets the cleaned name. The dialog closes only once this promise is fulfilled.
   */
  onSave: (name: string) => Promise<unknown>;
  onClose: () => void;
  children?: ReactNode;
}

/**
 * The common part of renaming and uploading. The draft holds the text just as it was typed, while
 * the cleaned name is worked out from it on each render, for the hint and the check.
 */
function NameDialog(props: NameDialogProps) {
  const { title, startingName, isReady = true, load, onSave, onClose, children } = props;
  const draft = useTextDraft({
    stored: startingName,
    load: load ?? (async () => startingName),
    // Cleans the text again, because the draft hands over what was typed. If `onSave` fails,
    // `onClose` is never reached, so the dialog stays and the error goes on to the draft.
    save: async (text) => {
      await onSave(cleanExpressionName(text));
      onClose();
    },
  });
  const { text } = draft.value;
  const name = cleanExpressionName(text);
  // Three things hold back saving: nothing to name yet, a name that breaks the rules, or a text in
  // `draft.theirs`. Submitting checks this too, and doesn't rely on the disabled button alone.
  const isComplete = isReady && isExpressionName(name) && draft.theirs.text === undefined;
  return (
    <FormDialog
      title={title}
      submit={{ label: "Save", busyLabel: "Saving…", disabled: !isComplete }}
      action={draft}
      question={<DraftQuestion draft={draft} names={{ text: "Name" }} />}
      onSubmit={() => isComplete && draft.save()}
      onClose={onClose}
    >
      {children}
      <div className="expression-dialogs-name">
        <TextField
          label="Name"
          hint={`2–32 lowercase letters, digits or _. Used as :${name || "name"}: in messages.`}
          placeholder="party_parrot"
          maxLength={LONGEST_NAME}
          autoComplete="off"
          spellCheck={false}
          data-autofocus
          value={text}
          onValue={(typed) => draft.change({ text: typed })}
        />
      </div>
    </FormDialog>
  );
}

interface RenameExpressionDialogProps {
  expression: CustomExpression;
  onClose: () => void;
}

export function RenameExpressionDialog({ expression, onClose }: RenameExpressionDialogProps) {
  const engine = useEngine();
  return (
    <NameDialog
      title={`Rename :${expression.name}:`}
      startingName={expression.name}
      load={async () => {
        const { expressions } = await fetchCommunityExpressions(engine, expression.orgId, true);
        // Looked up by id, as the name may have changed since the dialog's expression was read. If
        // it is no longer in the list, the name known before is used.
        return expressions.find(({ id }) => id === expression.id)?.name ?? expression.name;
      }}
      onSave={(name) => renameExpression(engine, expression, name)}
      onClose={onClose}
    />
  );
}

interface UploadExpressionDialogProps {
  orgId: string;
  kind: ExpressionKind;
  file: File;
  onClose: () => void;
}

export function UploadExpressionDialog({ orgId, kind, file, onClose }: UploadExpressionDialogProps) {
  const engine = useEngine();
  // After an error `prepared` stays null, so Save remains disabled and the banner takes the place
  // of the preview.
  const { prepared, error } = usePrepared(file, kind);
  // What gets uploaded are the prepared bytes, not the chosen file. The size in the hint follows:
  // the file's own at first, then that of the prepared bytes.
  return (
    <NameDialog
      title={kind === "sticker" ? "Upload a sticker" : "Upload an emoji"}
      startingName={expressionNameFromFile(file.name)}
      isReady={prepared !== null}
      onSave={async (name) => prepared && uploadExpression(engine, orgId, kind, name, prepared.bytes)}
      onClose={onClose}
    >
      <ErrorBanner text={error} />
      {!error && (
        <div className="expression-dialogs-preview" aria-busy={!prepared}>
          {prepared ? <Preview prepared={prepared} kind={kind} /> : "Preparing preview…"}
        </div>
      )}
      <p className="field-hint">
        {file.name} · {formatByteSize(prepared?.bytes.length ?? file.size)} · 256 KB maximum
      </p>
      {prepared && (
        <p className="field-hint">
          {prepared.converted
            ? "Resized and converted to PNG. The preview shows what members will see."
            : "Original image kept, including any animation."}
        </p>
      )}
    </NameDialog>
  );
}

function usePrepared(file: File, kind: ExpressionKind) {
  const [prepared, setPrepared] = useState<PreparedExpression | null>(null);
  const [error, setError] = useState<string | null>(null);
  useEffect(() => {
    // Preparing can't be called off here, so a result for an earlier file or kind, or after
    // closing, is dropped instead.
    let isWanted = true;
    prepareExpressionImage(file, kind).then(
      (made) => isWanted && setPrepared(made),
      (failure) => isWanted && setError(errorMessageOr(failure, "Couldn't prepare this picture.")),
    );
    return () => {
      isWanted = false;
    };
  }, [file, kind]);
  return { prepared, error };
}

function Preview({ prepared, kind }: { prepared: PreparedExpression; kind: ExpressionKind }) {
  const [address, setAddress] = useState<string>();
  useEffect(() => {
    const made = URL.createObjectURL(new Blob([prepared.bytes], { type: prepared.mime }));
    setAddress(made);
    // An object URL keeps its blob in memory until it is revoked, so each one is released when
    // another image replaces it or the preview goes.
    return () => URL.revokeObjectURL(made);
  }, [prepared]);
  const size = PREVIEW_SIZE[kind];
  // The address is made in the effect, after the first render, so at first there is nothing to
  // draw.
  return address && <img src={address} alt="Upload preview" width={size} height={size} />;
}
