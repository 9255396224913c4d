/** The id of what the user has built, to copy, and what can be done with it. */
import { CopyButton } from "../../application/ui/copy";

interface OwnerAction {
  label: string;
  danger?: boolean;
  disabled?: boolean;
  /** For what opens a part of the page. */
  expanded?: boolean;
  onClick: () => void;
}

interface OwnedIdProps {
  label: string;
  id: string;
  /** What the button is called by those who don't see the id beside it. */
  copyLabel: string;
  actions: readonly OwnerAction[];
}

export function OwnedId({ label, id, copyLabel, actions }: OwnedIdProps) {
  return (
    <div className="developer-id">
      <span>{label}</span>
      <code>{id}</code>
      <CopyButton text={id} label={copyLabel} />
      <span className="developer-acts">
        {actions.map(({ label: name, danger, disabled, expanded, onClick }) => (
          <button
            key={name}
            type="button"
            className={danger ? "button plain small quiet-danger" : "button plain small"}
            disabled={disabled}
            aria-expanded={expanded}
            onClick={onClick}
          >
            {name}
          </button>
        ))}
      </span>
    </div>
  );
}
