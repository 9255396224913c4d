/** Brings a Discord server over, step by step: connecting it, choosing what comes along, and following how it goes. */
import { useEffect, useState } from "react";
import type { DiscordConnection } from "../../../contract/communities/import-records";
import { DISCORD_ORIGIN } from "../../../contract/deployment";
import type { DiscordReturn } from "../../application/navigation/shell-dialogs";
import { describeWith } from "../../application/readable-error";
import { useEngine } from "../../application/state/engine-context";
import { ErrorBanner } from "../../application/ui/forms/forms";
import { SkeletonRows } from "../../application/ui/skeleton";
import { ConnectStep } from "./connect-step";
import {
  completeDiscordConnect,
  type DiscordStatus,
  fetchDiscordStatus,
  startDiscordConnect,
} from "./import-api";
import { ProgressStep } from "./progress-step";
import { ReviewStep } from "./review-step";
import "./discord-import-dialog.css";

/**
 * Each step carries just what its view needs, so a review without a connection or a progress view
 * without an import id can't be expressed.
 */
type Step =
  | { kind: "loading" }
  | { kind: "finishing" }
  | { kind: "start" }
  | { kind: "review"; connection: DiscordConnection }
  | { kind: "importing"; importId: string };

const describeOpening = describeWith("Couldn't reach the server. Try again.");
const describeConnecting = describeWith("Couldn't start connecting Discord. Try again.");

interface DiscordImportDialogProps {
  /** The answer of a visit to Discord that left this page. */
  returned: DiscordReturn | null;
  onClose: () => void;
}

/**
 * Two ways lead to a review. In a browser the page leaves for Discord, and the answer arrives as
 * `returned` when the dialog opens anew; in the desktop app `connect` waits for the answer in
 * place. Both finish through `completeDiscordConnect` and `remember`.
 */
export function DiscordImportDialog({ returned, onClose }: DiscordImportDialogProps) {
  const engine = useEngine();
  const [step, setStep] = useState<Step>({ kind: "loading" });
  const [status, setStatus] = useState<DiscordStatus>({ configured: false, connections: [] });
  const [error, setError] = useState<string | null>(null);
  const [isConnecting, setConnecting] = useState(false);

  const remember = (connection: DiscordConnection) => {
    // Uses the state of the moment, as this runs after requests during which `status` may have
    // changed. A server connected again replaces its old entry and moves to the front: with [a, b]
    // known, a new b gives [b, a].
    setStatus(({ connections, ...rest }) => {
      return { ...rest, connections: [connection, ...connections.filter(({ id }) => id !== connection.id)] };
    });
    setStep({ kind: "review", connection });
  };
  const fail = (text: string) => {
    setError(text);
    setStep({ kind: "start" });
  };

  // biome-ignore lint/correctness/useExhaustiveDependencies: what came back is taken up once
  useEffect(() => {
    // Turns false when the dialog closes or the effect runs anew, so that late answers and
    // failures no longer change the step.
    let isWanted = true;
    const open = async () => {
      const known = await fetchDiscordStatus(engine);
      if (!isWanted) return;
      // Set before any step that shows `ConnectStep`, which needs to know whether the service is
      // configured and what is connected.
      setStatus(known);
      if (returned?.kind === "cancelled") {
        return fail("Discord wasn't connected: the bot wasn't added. You can try again.");
      }
      // An answer from Discord is taken up only if the service is configured; otherwise the dialog
      // opens at the start.
      if (!returned || !known.configured) return setStep({ kind: "start" });
      setStep({ kind: "finishing" });
      const connection = await completeDiscordConnect(engine, returned);
      if (isWanted) remember(connection);
    };
    // Takes failures of both requests, the status and the completing of a connection, and leads
    // each back to the start with a text.
    open().catch((failure) => isWanted && fail(describeOpening(failure)));
    return () => {
      isWanted = false;
      // A desktop authorization may still be waiting when the dialog goes away, and nobody would
      // be there to cancel it.
      cancelAuthorization();
    };
  }, [engine, returned]);

  const connect = async () => {
    setConnecting(true);
    setError(null);
    try {
      const url = await startDiscordConnect(engine);
      if (new URL(url).origin !== DISCORD_ORIGIN) throw new Error("An unexpected address");
      const desktop = window.vantroDesktop;
      // A browser's page leaves for Discord, and the answer waits for the page that comes back.
      if (!desktop) return window.location.assign(url);
      const result = await desktop.discordAuthorize(url);
      setStep({ kind: "finishing" });
      remember(await completeDiscordConnect(engine, result));
    } catch (failure) {
      fail(describeConnecting(failure));
    }
    // Reached after success and failure alike, but not when a browser page leaves: that return
    // keeps the buttons disabled while the navigation is under way.
    setConnecting(false);
  };

  return (
    <div className="discord-import-dialog">
      <ErrorBanner text={error} />
      {step.kind === "loading" && <SkeletonRows count={6} />}
      {step.kind === "finishing" && <p role="status">Checking with Discord that you manage this server…</p>}
      {step.kind === "start" && (
        <ConnectStep
          status={status}
          isConnecting={isConnecting}
          onConnect={() => void connect()}
          onCancel={cancelAuthorization}
          onChoose={(connection) => {
            // A message from an earlier try would otherwise stand above the review.
            setError(null);
            setStep({ kind: "review", connection });
          }}
        />
      )}
      {step.kind === "review" && (
        <ReviewStep
          connection={step.connection}
          onBack={() => setStep({ kind: "start" })}
          onDisconnected={() => {
            // The connection no longer exists, so its "Continue with" button has to go before the
            // start is shown again.
            const connections = status.connections.filter(({ id }) => id !== step.connection.id);
            setStatus({ ...status, connections });
            setStep({ kind: "start" });
          }}
          onStarted={(importId) => setStep({ kind: "importing", importId })}
        />
      )}
      {step.kind === "importing" && <ProgressStep importId={step.importId} onClose={onClose} />}
    </div>
  );
}

/** The request that waits for it ends with a failure. */
function cancelAuthorization(): void {
  // In a browser there is no `vantroDesktop`, and the optional chaining skips the whole line,
  // `catch` included. A failure to cancel is dropped.
  window.vantroDesktop?.cancelDiscord().catch(() => {});
}
