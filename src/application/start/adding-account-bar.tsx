/** A line above a signed-out screen that leads to the other accounts of this browser. */
import { authErrorText } from "../account/auth-error-text";
import { isAskedFirst } from "../navigation/leaving";
import { useAction } from "../ui/data/action";
import "./adding-account-bar.css";

interface AddingAccountBarProps {
  text: string;
  /** On success the page is replaced. */
  choices: readonly { label: string; choose: () => Promise<void> }[];
}

export function AddingAccountBar({ text, choices }: AddingAccountBarProps) {
  const action = useAction(authErrorText);
  // Gives isAskedFirst a callback that starts the same leave over, so that a choice that was held
  // back can be taken up again. As long as it answers true, nothing runs here.
  const leaveBy = (choose: () => Promise<void>) => {
    if (!isAskedFirst(() => leaveBy(choose), true)) void action.run(choose);
  };
  // A failed choice can also be the reason that the list is now empty, as when the account turned
  // out to be gone. The bar therefore stays while there is an error to tell.
  if (choices.length === 0 && !action.error) return null;
  return (
    <div className="adding-account-bar">
      {text}
      {choices.map(({ label, choose }) => (
        <button
          key={label}
          type="button"
          className="button secondary small"
          disabled={action.busy}
          onClick={() => leaveBy(choose)}
        >
          {label}
        </button>
      ))}
      {action.error && <strong role="alert">{action.error}</strong>}
    </div>
  );
}
