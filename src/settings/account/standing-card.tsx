/** What the service's staff lets this account do for now. */
import { ShieldAlert, ShieldCheck } from "lucide-react";
import { useEngine, useServerFeature } from "../../application/state/engine-context";
import { Loaded } from "../../application/ui/data/loaded";
import { useOnlineData } from "../../application/ui/data/online-data";
import { Setting, SettingList } from "../../application/ui/settings/setting";
import { Card } from "../../application/ui/settings/settings-card";
import { formatTimeUntil } from "../../i18n/dates";
import { type AccountStanding, accountStanding, STANDING_LEVELS } from "./account-settings-api";
import "./standing-card.css";

/**
 * Keyed by the level type, so a level added to AccountStanding won't compile until it has its
 * texts here. The title and sub describe the current level; the shorter label names a step on the
 * scale.
 */
const STANDING_TEXTS: Readonly<
  Record<AccountStanding["level"], { title: string; sub: string; label: string }>
> = {
  good: { title: "Your account is all good", sub: "Everything works normally.", label: "All good" },
  limited: {
    title: "Your account is limited",
    sub: "You can't start communities or make invitations until the warning ends.",
    label: "Limited",
  },
  very_limited: {
    title: "Your account is very limited",
    sub: "You also can't start new conversations or join communities until a warning ends.",
    label: "Very limited",
  },
  suspended: {
    title: "Your account is suspended",
    sub: "You can read, but you can't send messages until a warning ends.",
    label: "Suspended",
  },
};

/**
 * The feature check sits in a component of its own so that Standing, with its hooks and its
 * request, is mounted just when the server offers the feature. Otherwise the result is false,
 * which React renders as nothing.
 */
export function AccountStandingCard() {
  return useServerFeature("account-standing") && <Standing />;
}

function Standing() {
  const engine = useEngine();
  // Loads once per engine; a new engine object makes it load again.
  const standing = useOnlineData(() => accountStanding(engine), [engine]);
  return (
    <Card title="Account standing">
      <Loaded from={standing}>{(known) => <Level {...known} />}</Loaded>
      <div className="faint">
        <p>Warnings from Vantro's staff count for a set number of days, then stop counting by themselves.</p>
        <p>One warning limits your account, two limit it more, three suspend it.</p>
      </div>
    </Card>
  );
}

/**
 * Draws what the server reported and works nothing out from the warnings: the level arrives
 * ready-made, and the warnings are listed below the scale if there are any.
 */
function Level({ level, warnings }: AccountStanding) {
  const { title, sub, label } = STANDING_TEXTS[level];
  // The three restricted levels share the alert icon; what sets them apart is the level name,
  // which is also used as a CSS class.
  const Icon = level === "good" ? ShieldCheck : ShieldAlert;
  // The place of the current level in STANDING_LEVELS, whose order is therefore the order of the
  // scale. With reached at 2, places 0, 1 and 2 get the "reached" class, and place 2 alone is
  // marked as the current step for screen readers.
  const reached = STANDING_LEVELS.indexOf(level);
  return (
    <>
      <div className={`standing-card-level ${level}`}>
        <span>
          <Icon size={20} aria-hidden />
        </span>
        <div>
          <strong>{title}</strong>
          <p className="faint">{sub}</p>
        </div>
      </div>
      <ol className={`standing-card-scale ${level}`} aria-label={`Standing: ${label}`}>
        {STANDING_LEVELS.map((step, place) => (
          <li
            key={step}
            className={place <= reached ? "reached" : undefined}
            aria-current={step === level ? "step" : undefined}
          >
            {STANDING_TEXTS[step].label}
          </li>
        ))}
      </ol>
      {warnings.length > 0 && (
        <section aria-label="Active warnings">
          <SettingList>
            {warnings.map(({ id, reason, expiresAt }) => (
              <Setting key={id} title={reason} hint={`Ends ${formatTimeUntil(expiresAt)}`} />
            ))}
          </SettingList>
        </section>
      )}
    </>
  );
}
