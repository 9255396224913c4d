/** The programme for creators who show Vantro to others. */
import { Check, Circle } from "lucide-react";
import { navigateTo } from "../../application/navigation/routes";
import { useAppState, useEngine, useServerFeature } from "../../application/state/engine-context";
import { useAction } from "../../application/ui/data/action";
import { Loaded } from "../../application/ui/data/loaded";
import { useOnlineData } from "../../application/ui/data/online-data";
import { ErrorBanner } from "../../application/ui/forms/forms";
import { PageFrame } from "../../application/ui/settings/page-frame";
import { Card } from "../../application/ui/settings/settings-card";
import { CreatorPosts } from "./creator-posts";
import { CREATOR_STATUS_LABELS, describeApplication } from "./creator-words";
import { applyToCreatorProgram, type CreatorProgram, fetchCreatorProgram } from "./creators-api";
import "./creators-page.css";

/**
 * The feature check comes before everything else: the request is made inside Programme, so while
 * the server lacks "creator-program" that component isn't mounted and nothing is fetched.
 */
export default function CreatorsPage({ title }: { title: string }) {
  if (useServerFeature("creator-program")) return <Programme title={title} />;
  return (
    <PageFrame title={title}>
      <p className="faint">This server doesn't have the creator programme yet.</p>
    </PageFrame>
  );
}

/**
 * Loads the user's standing and picks what stands under the steps. Unverified users see
 * VerifyFirst, verified ones who aren't approved see Joining, and approved ones see CreatorPosts.
 * The last check doesn't look at verified, so { verified: false, approved: true } shows both
 * VerifyFirst and CreatorPosts. Joining and CreatorPosts get loaded.reload, so the steps are read
 * again from the server after a change instead of being adjusted here.
 */
function Programme({ title }: { title: string }) {
  const engine = useEngine();
  // The staff's decisions change the user's profile.
  const revision = useAppState((state) => state.accountRev);
  // The request doesn't use revision. It is in the list so that a new accountRev is a reason to
  // load again.
  const loaded = useOnlineData(() => fetchCreatorProgram(engine), [engine, revision]);
  return (
    <PageFrame
      title={title}
      lead="Make videos or posts about Vantro? Join the creator programme, send us links to what you made, and we'll look at each one."
    >
      <Loaded from={loaded}>
        {({ steps, application, posts }) => (
          <>
            <Steps steps={steps} />
            {!steps.verified && <VerifyFirst />}
            {steps.verified && !steps.approved && (
              <Joining application={application} onApplied={loaded.reload} />
            )}
            {steps.approved && <CreatorPosts posts={posts} onSent={loaded.reload} />}
          </>
        )}
      </Loaded>
    </PageFrame>
  );
}

/**
 * Each step takes its tick from its own flag, so a later step can be done while an earlier one
 * isn't. The number shown is the position in the array plus one, so reordering the entries
 * renumbers them.
 */
function Steps({ steps: { verified, applied, approved } }: Pick<CreatorProgram, "steps">) {
  // "as const" keeps each entry a tuple. Without it, name, text and isDone would all have the type
  // string | boolean.
  const steps = [
    ["Verified channel", "Your channel is verified and you hold the Creator badge.", verified],
    ["Apply", "Ask to join the programme.", applied],
    ["Approved", "Send links to what you make.", approved],
  ] as const;
  return (
    <ol className="settings-card creators-page-steps" aria-label="Steps">
      {steps.map(([name, text, isDone], place) => {
        // The capital letter matters: JSX takes a lowercase name for an HTML tag. The icon is
        // hidden from screen readers, which get "done" or "not yet" from the hidden text at the
        // end of the item.
        const Mark = isDone ? Check : Circle;
        return (
          <li key={name} className={isDone ? "done" : undefined}>
            <Mark size={18} aria-hidden />
            <span className="two-lines">
              <strong>
                {place + 1}. {name}
              </strong>
              <small>{text}</small>
            </span>
            <span className="visually-hidden">{isDone ? "done" : "not yet"}</span>
          </li>
        );
      })}
    </ol>
  );
}

function VerifyFirst() {
  return (
    <Card
      title="First, verify your channel"
      sub="Creator verification is in My Account. Once it's approved, come back here to apply."
      actions={
        <button
          type="button"
          className="button"
          onClick={() => navigateTo({ section: "settings", settingsPage: "account" })}
        >
          Go to My Account
        </button>
      }
    />
  );
}

interface JoiningProps extends Pick<CreatorProgram, "application"> {
  /**
   * Called only after the request has succeeded, to have the page load its data again.
   */
  onApplied: () => void;
}

/**
 * Without an application there is only the button. With one, a card shows its status, and the
 * button to apply again is left out while that status is "pending".
 */
function Joining({ application, onApplied }: JoiningProps) {
  const engine = useEngine();
  const { busy, error, run } = useAction();
  // If the request throws, onApplied is skipped and the old data stays on the page, with the error
  // in the banner below.
  const apply = () =>
    void run(async () => {
      await applyToCreatorProgram(engine);
      onApplied();
    });
  // A plain function, so that the first application and a repeated one share the same click
  // handler and busy state and differ only in their label.
  const button = (label: string) => (
    <button type="button" className="button" disabled={busy} onClick={apply}>
      {busy ? "Applying…" : label}
    </button>
  );
  if (!application) {
    return (
      <>
        <div>{button("Apply to the programme")}</div>
        <ErrorBanner text={error} />
      </>
    );
  }
  return (
    <Card
      title={`Your application: ${CREATOR_STATUS_LABELS[application.status]}`}
      sub={describeApplication(application)}
      actions={application.status !== "pending" && button("Apply again")}
    >
      <ErrorBanner text={error} />
    </Card>
  );
}
