/** The foot of a place where nobody can write any more: why, and what somebody was just writing there. */
import { Copy } from "lucide-react";
import type { ReactNode } from "react";
import { useEngine } from "../../application/state/engine-context";
import { copyAndTell } from "../../application/ui/clipboard";
import { useText } from "../../i18n/text";
import { TransferList } from "./files/transfer-list";
import { useWriting } from "./writing";
import "./composer.css";
import "./closed-composer.css";

interface ClosedComposerProps {
  conversationId: string;
  threadRoot?: string;
  /** Says why. */
  children?: ReactNode;
}

export function ClosedComposer({ conversationId, threadRoot, children }: ClosedComposerProps) {
  const { text } = useWriting(conversationId, threadRoot);
  return (
    <div className="composer">
      {/* Files that were on their way when it closed still tell what has become of them. */}
      <TransferList conversationId={conversationId} />
      {text.trim() !== "" && <UnsentWords text={text} />}
      {children}
    </div>
  );
}

export function UnsentWords({ text }: { text: string }) {
  const engine = useEngine();
  const copy = useText()("common_copy");
  return (
    <div className="composer-box closed-composer-words">
      <p className="faint">You were writing this. It hasn't been sent.</p>
      <div className="composer-row">
        <textarea
          className="composer-field"
          aria-label="What you were writing"
          dir="auto"
          rows={1}
          readOnly
          value={text}
        />
        <button
          type="button"
          className="icon-button"
          aria-label={copy}
          title={copy}
          onClick={() => void copyAndTell(engine, text, "Text copied.")}
        >
          <Copy size={18} aria-hidden />
        </button>
      </div>
    </div>
  );
}
