/** Sends where the user is, once, after it has been found and perhaps named. */
import { LoaderCircle, MapPin } from "lucide-react";
import { useState } from "react";
import type { SharedLocation } from "../../../contract/messages/message-payload";
import { requestCurrentLocation } from "../../application/messages/rich/current-location";
import { locationText, sanitizeLocation } from "../../application/messages/rich/people-places";
import { type AsyncData, useAsyncData } from "../../application/ui/data/async-data";
import { FormDialog } from "../../application/ui/dialogs/form-dialog";
import { ErrorBanner, TextField } from "../../application/ui/forms/forms";
import "./share-location-dialog.css";

interface ShareLocationDialogProps {
  onSend: (location: SharedLocation) => void;
  onClose: () => void;
}

const AT_REST = { busy: false, error: null };

export default function ShareLocationDialog({ onSend, onClose }: ShareLocationDialogProps) {
  const found = useAsyncData(() => requestCurrentLocation(), []);
  const [label, setLabel] = useState("");
  const location = found.data && sanitizeLocation({ ...found.data, label });
  return (
    <FormDialog
      title="Share your location"
      submit={{ label: "Send location", busyLabel: "Send location", disabled: !location }}
      action={AT_REST}
      onSubmit={() => location && onSend(location)}
      onClose={onClose}
    >
      <Position found={found} />
      <TextField
        label="Place name (optional)"
        placeholder="e.g. Office, 3rd floor"
        hint="Sent once. People open it in their own map app."
        maxLength={120}
        value={label}
        onValue={setLabel}
      />
    </FormDialog>
  );
}

function Position({ found }: { found: AsyncData<SharedLocation> }) {
  const { data, error, loading, reload } = found;
  if (error && !loading) {
    return (
      <ErrorBanner text={error}>
        <button type="button" className="button secondary small" onClick={reload}>
          Try again
        </button>
      </ErrorBanner>
    );
  }
  return (
    <p className="share-location-dialog-position" role="status">
      {data ? (
        <MapPin size={18} aria-hidden />
      ) : (
        <LoaderCircle className="forms-spinner" size={18} aria-hidden />
      )}
      {data ? <bdi>{locationText(data)}</bdi> : "Finding your location…"}
    </p>
  );
}
