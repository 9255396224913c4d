/** Showing that a channel elsewhere is one's own. */
import { CREATOR_PLATFORM_LABELS } from "../../../contract/accounts/creator-platforms";
import { useAppState, useEngine, useServerFeature } from "../../application/state/engine-context";
import { CopyButton } from "../../application/ui/copy";
import { Loaded } from "../../application/ui/data/loaded";
import { useOnlineData } from "../../application/ui/data/online-data";
import { Setting, SettingList } from "../../application/ui/settings/setting";
import { Card } from "../../application/ui/settings/settings-card";
import { formatCount } from "../../i18n/numbers";
import { ApplicationForm } from "./application-form";
import { wholeMegabytes } from "./creator-form";
import { CREATOR_STATUS_LABELS, describeApplication } from "./creator-words";
import { type CreatorApplication, type CreatorVerification, fetchCreatorVerification } from "./creators-api";
import "./verification-card.css";

/**
 * Gives false where the server lacks the feature. React draws nothing for that, and as
 * Verification isn't mounted, no request is made.
 */
export function CreatorVerificationCard() {
  return useServerFeature("creator-verification") && <Verification />;
}

/**
 * The badge in the card's header stands outside Loaded, so it has to cope with data that hasn't
 * arrived, hence the optional access. Everything inside Loaded gets the data as known.
 */
function Verification() {
  const engine = useEngine();
  // The staff's decision changes the user's profile.
  const revision = useAppState((state) => state.accountRev);
  // As revision isn't part of the request, its place in the list serves only to load again when
  // accountRev changes.
  const loaded = useOnlineData(() => fetchCreatorVerification(engine), [engine, revision]);
  return (
    <Card
      title="Creator verification"
      sub="Run a channel on another platform? Show us it's yours and get the Creator badge on your profile."
      actions={loaded.data?.verified && <span className="tag live">Verified creator</span>}
    >
      <Loaded from={loaded}>
        {(known) => (
          <>
            <Rules {...known} />
            <NextStep verification={known} onSent={loaded.reload} />
            {known.applications.length > 0 && <Applications applications={known.applications} />}
          </>
        )}
      </Loaded>
    </Card>
  );
}

/**
 * A null codeLine means that there is no username to build the line from, so the user is sent to
 * pick one. The list of rules is shown in both cases.
 */
function Rules({ codeLine, rules }: CreatorVerification) {
  // The limits come with the fetched data, so the text follows what the server says and no number
  // has to be kept in step here.
  const { minFollowers, nameMatches, proofMaxBytes } = rules;
  // A nameMatches list with "displayName" in it gives "your username or display name"; a list
  // without it gives "your username".
  const who = nameMatches.includes("displayName") ? "your username or display name" : "your username";
  return (
    <>
      {codeLine === null ? (
        <p>Pick a username in My Profile first.</p>
      ) : (
        <div className="verification-card-code">
          <p>Put this line in your channel's bio while we check:</p>
          <code>{codeLine}</code>
          <CopyButton text={codeLine} label="Copy the code line" />
        </div>
      )}
      <ul className="verification-card-rules">
        <li>At least {formatCount(minFollowers)} followers or subscribers.</li>
        <li>The channel's name matches {who} (capitals, spaces, dots and underscores don't count).</li>
        <li>
          A screenshot of the channel that shows the follower count, as PNG, JPEG or WebP, up to{" "}
          {wholeMegabytes(proofMaxBytes)} MB.
        </li>
        <li>One application at a time. If it's turned down, you'll see why and can apply again.</li>
      </ul>
    </>
  );
}

/**
 * A pending application is looked for before verified is, so a verified user with one still
 * waiting sees the banner. After sending, onSent loads the data again, and once the new
 * application comes back as pending, the banner takes the form's place.
 */
function NextStep({ verification, onSent }: { verification: CreatorVerification; onSent: () => void }) {
  const { verified, applications } = verification;
  if (applications.some(({ status }) => status === "pending")) {
    return (
      <p className="banner" role="status">
        Your application is waiting for review. You can apply again only after it's decided.
      </p>
    );
  }
  // Reached only when nothing is pending. Users who were turned down, or never applied, get the
  // form; verified users get nothing more.
  return verified ? null : <ApplicationForm verification={verification} onSent={onSent} />;
}

/**
 * The caller leaves this out for an empty list, so there is no labelled section without content.
 */
function Applications({ applications }: { applications: readonly CreatorApplication[] }) {
  return (
    <section aria-label="Your applications">
      <SettingList>
        {applications.map((application) => {
          const { id, platform, channelName, status } = application;
          // "unknown" is dealt with before the labels are looked up. Such a channel named Ada is
          // titled "Channel · Ada".
          const place = platform === "unknown" ? "Channel" : CREATOR_PLATFORM_LABELS[platform];
          return (
            <Setting key={id} title={`${place} · ${channelName}`} hint={describeApplication(application)}>
              <span className={status === "approved" ? "tag live" : "tag"}>
                {CREATOR_STATUS_LABELS[status]}
              </span>
            </Setting>
          );
        })}
      </SettingList>
    </section>
  );
}
