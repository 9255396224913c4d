/** Whether people may be invited as guests, and for how long. */
import type { Org } from "../../../contract/communities/community-records";
import { MEMBER_LIMITS } from "../../../contract/communities/member-limits";
import { useEngine } from "../../application/state/engine-context";
import { TextField } from "../../application/ui/forms/forms";
import { DraftForm } from "../../application/ui/settings/draft-form";
import { SwitchSetting } from "../../application/ui/settings/setting";
import { Card } from "../../application/ui/settings/settings-card";
import { saveGuestPolicy } from "../moderation/safety";
import { useOrgDraft } from "./org-draft";

/**
 * Keyed by the fields of the draft's value, so DraftForm can name a field in the same words that
 * label its control.
 */
const NAMES = { guestsAllowed: "Allow guests", days: "Longest a guest may stay (days)" };

/**
 * Typed text stays a string in the draft until it is saved, so half-typed input can be kept, shown
 * and refused with a sentence.
 */
export function GuestPolicyCard({ org }: { org: Org }) {
  const engine = useEngine();
  const draft = useOrgDraft({
    org,
    // No limit is null in the record and an empty string in the field: 30 is read as "30", null as
    // "".
    read: ({ guestsAllowed, guestMaxDays }) => ({ guestsAllowed, days: guestMaxDays?.toString() ?? "" }),
    save: async ({ guestsAllowed, days }) => {
      // The empty string has to be caught before Number, which would turn it into 0 days instead
      // of no limit.
      const policy = { guestsAllowed, guestMaxDays: days === "" ? null : Number(days) };
      await saveGuestPolicy(engine, org.id, policy);
      // useOrgDraft lays this over the record it saved from, so the names must be those of Org and
      // not those of the draft.
      return policy;
    },
  });
  const { guestsAllowed, days } = draft.value;
  return (
    <Card
      title="Guests"
      sub="Guests see only the channels they're added to and can't create documents or meetings."
    >
      <DraftForm
        draft={draft}
        names={NAMES}
        problem={
          isStay(days) ? null : `Use a whole number from 1 to ${MEMBER_LIMITS.guestDays}, or leave it empty.`
        }
      >
        <SwitchSetting
          title={NAMES.guestsAllowed}
          on={guestsAllowed}
          onChange={(on) => draft.change({ guestsAllowed: on })}
        />
        <TextField
          label={NAMES.days}
          // A field for numbers would hide from us what isn't one.
          inputMode="numeric"
          placeholder="No limit"
          hint="A shorter maximum brings current guests' end dates forward. Turning guests off refuses new guest invitations but removes nobody."
          value={days}
          onValue={(text) => draft.change({ days: text })}
        />
      </DraftForm>
    </Card>
  );
}

/**
 * Number takes the whole text or gives NaN, so "3e" is refused where parseInt would read 3. "2.5"
 * fails as a fraction, and a lone space becomes 0 and fails the lower bound. Both ends of the
 * range are allowed.
 */
function isStay(days: string): boolean {
  const count = Number(days);
  return days === "" || (Number.isInteger(count) && count >= 1 && count <= MEMBER_LIMITS.guestDays);
}
