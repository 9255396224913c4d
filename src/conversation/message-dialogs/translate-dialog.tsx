/** Says what a message means in another language. Its words never leave this device. */
import { useId, useState } from "react";
import { updatePreferences, usePreferences } from "../../application/preferences/prefs";
import { useEngine } from "../../application/state/engine-context";
import { ModalDialog } from "../../application/ui/dialogs/dialog";
import { ErrorBanner, FormField } from "../../application/ui/forms/forms";
import { resolveUiLanguage } from "../../i18n/language";
import { useText } from "../../i18n/text";
import {
  defaultTranslationTarget,
  onDeviceTranslationAvailable,
  TRANSLATION_TARGETS,
  TranslationError,
  translateOnDevice,
} from "../../i18n/translate";
import { useMessagePlace } from "../message/message-place";
import type { MessageDialogProps } from "./message-dialog";
import "./message-dialogs.css";

export default function TranslateDialog(props: MessageDialogProps) {
  return onDeviceTranslationAvailable() ? <Translation {...props} /> : <NoTranslation {...props} />;
}

function Translation({ message, onClose }: MessageDialogProps) {
  const text = useText();
  const selectId = useId();
  const { translated } = useMessagePlace();
  const { translateConsent, translateTarget, language } = usePreferences();
  const [target, setTarget] = useState(() =>
    defaultTranslationTarget(translateConsent, translateTarget, resolveUiLanguage(language)),
  );
  const [progress, setProgress] = useState<string | null>(null);
  const [error, setError] = useState<string | null>(null);
  const translate = async () => {
    setError(null);
    setProgress(text("tr_busy"));
    updatePreferences({ translateConsent: true, translateTarget: target });
    const showModel = (fraction: number) =>
      setProgress(fraction < 1 ? text("tr_model", { n: Math.round(fraction * 100) }) : text("tr_busy"));
    try {
      translated(message.id, await translateOnDevice(message.text, target, showModel));
      onClose();
    } catch (failure) {
      setError(failure instanceof TranslationError ? failure.message : text("tr_failed"));
      setProgress(null);
    }
  };
  return (
    <ModalDialog
      title={text("tr_title")}
      isTranslated
      onClose={onClose}
      footer={
        <button
          type="button"
          className="button"
          disabled={progress !== null}
          onClick={() => void translate()}
        >
          {progress ?? text("tr_button")}
        </button>
      }
    >
      <div className="message-dialogs">
        {!translateConsent && <p className="faint">{text("tr_consent")}</p>}
        <FormField id={selectId} label={text("tr_into")}>
          <select
            id={selectId}
            className="select"
            value={target}
            onChange={(event) => {
              const chosen = TRANSLATION_TARGETS.find(({ code }) => code === event.target.value);
              if (chosen) setTarget(chosen.code);
            }}
          >
            {TRANSLATION_TARGETS.map(({ code, label }) => (
              <option key={code} value={code}>
                {label}
              </option>
            ))}
          </select>
        </FormField>
        <ErrorBanner text={error} />
      </div>
    </ModalDialog>
  );
}

function NoTranslation({ message, onClose }: MessageDialogProps) {
  const text = useText();
  const engine = useEngine();
  const copy = () =>
    navigator.clipboard
      .writeText(message.text)
      .then(onClose, () => engine.notice("error", "Couldn't copy that."));
  return (
    <ModalDialog
      title={text("tr_title")}
      isTranslated
      onClose={onClose}
      footer={
        <button type="button" className="button" onClick={() => void copy()}>
          {text("msg_copy_text")}
        </button>
      }
    >
      <p>{text("tr_unsupported")}</p>
      <p className="faint">{text("tr_unsupported_sub")}</p>
    </ModalDialog>
  );
}
