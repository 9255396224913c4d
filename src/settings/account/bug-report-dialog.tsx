/*
 * Collects a short title and a description from the user and sends them as a bug report, along
 * with the current page and a client string. `send` trims and measures both texts, then hands the
 * action either a problem text or null, plus the work to do. That work awaits the API call before
 * it closes the dialog and tells the parent. While the action is busy, both fields are disabled.
 */
import { useState } from "react";
import { useRoute } from "../../application/navigation/routes";
import { describeWith } from "../../application/readable-error";
import { useEngine } from "../../application/state/engine-context";
import { useAction } from "../../application/ui/data/action";
import { FormDialog } from "../../application/ui/dialogs/form-dialog";
import { TextField } from "../../application/ui/forms/forms";
import { TextArea } from "../../application/ui/forms/text-area";
import { WEB_CLIENT_VERSION } from "../version";
import { reportBug } from "./account-settings-api";

const describeFailure = describeWith("Couldn't send it. Try again.");
/**
 * Counted in characters. The version stands first in the string, so a long user agent loses its
 * tail and the version stays.
 */
const LONGEST_CLIENT = 200;

export function BugReportDialog({ onClose, onSent }: { onClose: () => void; onSent: () => void }) {
  const engine = useEngine();
  const { section, settingsPage } = useRoute();
  const action = useAction(describeFailure);
  const [summary, setSummary] = useState("");
  const [details, setDetails] = useState("");
  const send = () => {
    // Trimmed before measuring, so spaces can't fill the minimum: a title of "  ab  " counts as 2
    // and is refused.
    const written = { summary: summary.trim(), details: details.trim() };
    const isEnough = written.summary.length >= 4 && written.details.length >= 10;
    const problem = "Give it a short title and say what happened (at least a sentence).";
    action.submit(isEnough ? null : problem, async () => {
      // Only settings has a second level: page "account" gives "/settings/account", any other
      // section gives just its own name.
      const page = section === "settings" ? `/settings/${settingsPage}` : `/${section}`;
      const client = `Vantro Web ${WEB_CLIENT_VERSION}; ${navigator.userAgent}`.slice(0, LONGEST_CLIENT);
      await reportBug(engine, { ...written, page, client });
      // Reached only when the report went through; a rejection skips both calls, and the dialog
      // keeps what was typed.
      onClose();
      onSent();
    });
  };
  return (
    <FormDialog
      title="Report a bug"
      submit={{ label: "Send report", busyLabel: "Sending…" }}
      action={action}
      onSubmit={send}
      onClose={onClose}
    >
      <TextField
        first
        label="What's wrong, in a few words"
        maxLength={120}
        autoComplete="off"
        dir="auto"
        disabled={action.busy}
        value={summary}
        onValue={setSummary}
      />
      <TextArea
        label="What happened, and how to make it happen again"
        rows={6}
        maxLength={4000}
        disabled={action.busy}
        value={details}
        onValue={setDetails}
      />
      <p className="faint">
        We get what you type here, this page's name and Vantro's version. Nothing from your messages is sent.
      </p>
    </FormDialog>
  );
}
