/** Shows where a link goes, and asks whether to follow it. */
import { externalUrl } from "../../../../desktop/shared/links";
import { getPreferences, updatePreferences } from "../../preferences/prefs";
import { ModalDialog } from "../dialogs/dialog";
import { useCopied } from "../use-copied";
import { displayHostname, linkHost } from "./link-warning";
import "./link-dialog.css";

/** The preferences keep no more. */
const MOST_TRUSTED_SITES = 200;

interface LinkDialogProps {
  href: string;
  warning: string | null;
  onClose: () => void;
}

export function LinkDialog({ href, warning, onClose }: LinkDialogProps) {
  const { copied, copy } = useCopied();
  const host = linkHost(href);
  const canOpen = externalUrl(href) !== null;
  const trust = () => {
    const others = getPreferences().trustedSites.filter((site) => site !== host);
    if (host) updatePreferences({ trustedSites: [...others, host].slice(-MOST_TRUSTED_SITES) });
    onClose();
  };
  return (
    <ModalDialog
      title={displayHostname(href) ?? "Open link"}
      onClose={onClose}
      className="link-dialog"
      footer={
        <>
          <button
            type="button"
            className={canOpen ? "button secondary" : "button"}
            onClick={() => void copy(href)}
          >
            {copied ? "Copied" : "Copy link"}
          </button>
          {canOpen && !warning && host && (
            <a
              className="button secondary"
              href={href}
              target="_blank"
              rel="noopener noreferrer"
              onClick={trust}
            >
              Always trust {host}
            </a>
          )}
          {canOpen && (
            <a className="button" href={href} target="_blank" rel="noopener noreferrer" onClick={onClose}>
              {warning ? "Open anyway" : "Open"}
            </a>
          )}
        </>
      }
    >
      {/* As the browser reads it: no letter of it can turn the others round. */}
      <code dir="ltr">{URL.parse(href)?.href ?? href}</code>
      {warning && (
        <p className="banner warning" role="alert">
          {warning}
        </p>
      )}
      {!warning && canOpen && <p>This is where the link goes. It opens in your browser.</p>}
      {!canOpen && <p>Vantro can't open this address. Copy the link to open it in your browser.</p>}
    </ModalDialog>
  );
}
