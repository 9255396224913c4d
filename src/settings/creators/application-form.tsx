/*
 * Collects a creator's channel, notes and screenshot and sends them as one application. The typed
 * fields live in one object and the screenshot in a state of its own, because it is checked at
 * once when it is picked, while the fields are checked on sending. The first problem found is
 * shown in the banner and nothing is sent. After a successful send the form is emptied and the
 * parent is told through onSent; after a refusal everything stays as it was, so that it can be
 * corrected.
 */
import { useState } from "react";
import { CREATOR_LIMITS } from "../../../contract/accounts/creator-platforms";
import { useEngine } from "../../application/state/engine-context";
import { useAction } from "../../application/ui/data/action";
import { UnsavedChanges } from "../../application/ui/dialogs/unsaved-changes";
import { FileButton } from "../../application/ui/forms/file-button";
import { ErrorBanner, TextField } from "../../application/ui/forms/forms";
import { SelectField } from "../../application/ui/forms/select-field";
import { TextArea } from "../../application/ui/forms/text-area";
import { CardForm } from "../account/card-form";
import { checkCreatorScreenshot, validateCreatorApplication } from "./creator-form";
import { platformOptions } from "./creator-words";
import {
  applyForCreatorVerification,
  type CreatorApplicationFields,
  type CreatorVerification,
} from "./creators-api";
import "./application-form.css";

interface ApplicationFormProps {
  /**
   * Supplies the limits and the platforms that the service allows, so they are not fixed in this
   * form.
   */
  verification: CreatorVerification;
  /**
   * Called after the service has accepted the application and the form has been emptied.
   */
  onSent: () => void;
}

export function ApplicationForm({ verification, onSent }: ApplicationFormProps) {
  const { codeLine, rules } = verification;
  const engine = useEngine();
  const action = useAction();
  // What isn't offered must not be sent for somebody who leaves the choice as it is.
  const [first = "youtube"] = rules.platforms;
  // YouTube is preselected if it is offered, otherwise the first platform that is: with "tiktok"
  // and "x" the form starts on "tiktok". The default above covers an empty list, from which first
  // would be undefined.
  const platform = rules.platforms.includes("youtube") ? "youtube" : first;
  // Serves both as the first state and as what the form returns to after sending, so the
  // preselected platform is the same in both cases.
  const empty = { platform, channelName: "", link: "", notes: "", bioLineConfirmed: false };
  const [fields, setFields] = useState<CreatorApplicationFields>(empty);
  const [screenshot, setScreenshot] = useState<File | null>(null);
  // Decides whether leaving the form needs a question first. The platform and the tick box don't
  // count, as they are quickly set again; a picked screenshot counts through its name.
  const isWritten = [fields.channelName, fields.link, fields.notes, screenshot?.name].some(Boolean);
  // Lays the changes over the fields of the current render, so whatever has to change together
  // belongs in one call.
  const change = (changes: Partial<CreatorApplicationFields>) => setFields({ ...fields, ...changes });

  // A file that fails the check also removes the one picked before, so that the name shown is
  // never that of a file other than the last choice. Setting the error to null after a good file
  // clears the earlier message.
  const pick = (file: File) => {
    const problem = checkCreatorScreenshot(file, rules);
    setScreenshot(problem ? null : file);
    action.setError(problem);
  };
  const send = () => {
    // Only told when the typed fields have no problem, since it stands behind the ?? in the call
    // below.
    const missing = screenshot ? null : "Add a screenshot of your channel.";
    action.submit(validateCreatorApplication(fields, rules.notesMax) ?? missing, async () => {
      // Tells TypeScript that there is a file from here on; a missing one has already been
      // reported as a problem.
      if (!screenshot) return;
      // The file is read into memory as a whole, which stays bounded because pick has kept out
      // anything above the service's size limit.
      const bytes = new Uint8Array(await screenshot.arrayBuffer());
      await applyForCreatorVerification(engine, fields, bytes);
      // Reached only if the request succeeded: a refusal throws at the await above and skips the
      // clearing.
      setFields(empty);
      setScreenshot(null);
      onSent();
    });
  };

  // The question about unsaved changes is switched off while sending. Apply stays disabled while
  // codeLine is null, because there is then no line that the user could have put into a bio.
  return (
    <section aria-label="Apply for creator verification">
      <UnsavedChanges active={isWritten && !action.busy} />
      <CardForm onSubmit={send}>
        <SelectField
          label="Platform"
          value={fields.platform}
          options={platformOptions(rules.platforms)}
          onValue={(chosen) => change({ platform: chosen })}
        />
        <TextField
          label="Channel name"
          maxLength={CREATOR_LIMITS.channelName}
          value={fields.channelName}
          onValue={(channelName) => change({ channelName })}
        />
        <TextField
          label="Link to the channel"
          type="url"
          dir="ltr"
          placeholder="https://"
          maxLength={CREATOR_LIMITS.link}
          value={fields.link}
          onValue={(link) => change({ link })}
        />
        <TextArea
          label="Notes (optional)"
          rows={2}
          maxLength={rules.notesMax}
          value={fields.notes}
          onValue={(notes) => change({ notes })}
        />
        <div className="application-form-screenshot">
          <FileButton accept={rules.proofTypes.join()} onFile={pick}>
            {screenshot ? "Change screenshot" : "Add screenshot"}
          </FileButton>
          <span className="faint" dir="auto">
            {screenshot?.name ?? "Shows the channel and its follower count"}
          </span>
        </div>
        <label className="check">
          <input
            type="checkbox"
            checked={fields.bioLineConfirmed}
            onChange={({ target }) => change({ bioLineConfirmed: target.checked })}
          />
          The code line is in my channel's bio
        </label>
        <ErrorBanner text={action.error} />
        <div>
          <button type="submit" className="button" disabled={action.busy || codeLine === null}>
            {action.busy ? "Sending…" : "Apply"}
          </button>
        </div>
      </CardForm>
    </section>
  );
}
