/** Locking a community against a raid, and what it asks of newcomers before they may come in and write. */
import type { Org, OrgSafety } from "../../../contract/communities/community-records";
import { useEngine } from "../../application/state/engine-context";
import { useAction } from "../../application/ui/data/action";
import { ErrorBanner } from "../../application/ui/forms/forms";
import { useRedrawAt } from "../../application/ui/redraw-at";
import { SelectSetting, SwitchSetting } from "../../application/ui/settings/setting";
import { Card } from "../../application/ui/settings/settings-card";
import { formatTimeUntil } from "../../i18n/dates";
import {
  COMMUNITY_LOCK_DURATIONS,
  isActiveUntil,
  NEW_ACCOUNT_GATES,
  pauseOrLockCommunity,
  VERIFICATION_LEVELS,
} from "./safety";
import "./case-card.css";

/**
 * What both cards share: the settings to show and the way to change them. Neither card keeps a
 * draft, so a control shows a new value once it arrives through safety.
 */
interface SafetyCardProps {
  safety: OrgSafety;
  /**
   * Each control passes only the field it changes, so saving one setting doesn't send the others
   * along with values that may be outdated.
   */
  save: (changes: Partial<OrgSafety>) => Promise<void>;
}

interface RaidProtectionCardProps extends SafetyCardProps {
  org: Org;
  /**
   * Governs the automatic switch only. The buttons to lock and unlock stay usable without it.
   */
  canEdit: boolean;
}

/**
 * Locking by hand goes through pauseOrLockCommunity, while the automatic switch goes through save.
 * The lock itself is read from the community's record and not from the safety settings, which only
 * tell why it was set.
 */
export function RaidProtectionCard({ org, safety, save, canEdit }: RaidProtectionCardProps) {
  const engine = useEngine();
  // One action for the buttons and the switch: while any of them runs all are disabled, and the
  // error of the last one has a single place to appear.
  const action = useAction();
  const { lockedUntil } = org;
  // The lock ends by itself, without any change to the record. Without a redraw at that moment the
  // card would go on saying "Locked" and offering "Unlock" until something else drew it again.
  useRedrawAt(lockedUntil);
  // Also narrows lockedUntil to a number, which the text with the remaining time relies on.
  const isLocked = isActiveUntil(lockedUntil, Date.now());
  // Used only in the text for a locked community, so a lockReason that outlasts its lock isn't
  // shown.
  const reason = safety.lockReason === "raid" ? " (raid protection did it)" : "";
  return (
    <Card
      title="Raid protection"
      sub={
        isLocked
          ? `Locked: unlocks ${formatTimeUntil(lockedUntil)}${reason}. Nobody new can join and only moderators can post.`
          : "Lock the community for a while: nobody new can join and only moderators can post."
      }
    >
      <ErrorBanner text={action.error} />
      <div className="case-card-buttons">
        {isLocked ? (
          <button
            type="button"
            className="button secondary small"
            disabled={action.busy}
            onClick={() => void action.run(() => pauseOrLockCommunity(engine, org.id, null, true))}
          >
            Unlock
          </button>
        ) : (
          COMMUNITY_LOCK_DURATIONS.map((choice) => (
            <button
              key={choice.duration}
              type="button"
              className="button secondary small"
              disabled={action.busy}
              onClick={() => void action.run(() => pauseOrLockCommunity(engine, org.id, choice, true))}
            >
              Lock for {choice.label.toLowerCase()}
            </button>
          ))
        )}
      </div>
      <SwitchSetting
        title="Automatic raid protection"
        hint="Locks for 15 minutes after 60 joins in a minute, and slows a channel to one message every 5 seconds when 6 people send 30 messages in 10 seconds."
        on={safety.raidProtection}
        disabled={!canEdit || action.busy}
        onChange={(raidProtection) => void action.run(() => save({ raidProtection }))}
      />
    </Card>
  );
}

export function WhoCanPostCard({ safety, save }: SafetyCardProps) {
  // Separate from the action of the raid card, so saving here doesn't disable the buttons to lock
  // or unlock.
  const action = useAction();
  // The saved level picks the hint as well as the selected option, so the explanation changes
  // together with the saved value and not with the click.
  const { verificationLevel, newAccountGate } = safety;
  return (
    <Card title="Who can post" sub="Moderators, people with a role and bots skip these checks.">
      <ErrorBanner text={action.error} />
      <SelectSetting
        title="Verification level"
        hint={VERIFICATION_LEVELS.find(({ level }) => level === verificationLevel)?.hint}
        value={verificationLevel}
        options={VERIFICATION_LEVELS.map(({ level, label }) => ({ value: level, label }))}
        disabled={action.busy}
        onChange={(level) => void action.run(() => save({ verificationLevel: level }))}
      />
      <SelectSetting
        title="New accounts"
        hint="Accounts this new can't join. Moderators and Vantro staff are never held back."
        value={newAccountGate}
        options={NEW_ACCOUNT_GATES.map(({ gate, label }) => ({ value: gate, label }))}
        disabled={action.busy}
        onChange={(gate) => void action.run(() => save({ newAccountGate: gate }))}
      />
    </Card>
  );
}
