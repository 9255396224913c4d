/*
 * Lets an owner choose how a community is presented, and saves the choice as soon as a card is
 * picked, with no draft to confirm. The pick goes through the action to updateOrg, and a failure
 * comes back as the banner above the cards. The card shown as chosen follows the org prop, not the
 * click.
 */
import type { Org } from "../../../contract/communities/community-records";
import { useEngine } from "../../application/state/engine-context";
import { useAction } from "../../application/ui/data/action";
import { ChoiceCards } from "../../application/ui/forms/choice-cards";
import { ErrorBanner } from "../../application/ui/forms/forms";
import { Card } from "../../application/ui/settings/settings-card";
import { updateOrg } from "../org-api";
import { COMMUNITY_KINDS } from "./community-kinds";

const TITLE = "Kind of community";

/** For services on which teams and communities look different. */
export function KindCard({ org }: { org: Org }) {
  const engine = useEngine();
  const action = useAction();
  // Others still see which kind is chosen, as the fieldset is disabled and not left out. It is
  // also disabled while a save runs, so a second pick can't overtake the first.
  const isOwner = org.myRole === "OWNER";
  return (
    <Card
      title={TITLE}
      sub={
        isOwner
          ? "Changes what Vantro shows first. Nothing is added or removed."
          : "Only owners can change this."
      }
    >
      <ErrorBanner text={action.error} />
      <fieldset disabled={!isOwner || action.busy}>
        <ChoiceCards
          label={TITLE}
          choices={COMMUNITY_KINDS}
          chosen={org.kind === "community" ? "community" : "team"}
          onChoose={(kind) => void action.run(() => updateOrg(engine, org.id, { kind }))}
        />
      </fieldset>
    </Card>
  );
}
