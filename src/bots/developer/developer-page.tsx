/** Where members build on the service. */
import { serviceOrigin } from "../../application/api/config";
import { useServerFeature } from "../../application/state/engine-context";
import { PageFrame } from "../../application/ui/settings/page-frame";
import { AppsSection } from "./apps-section";
import { BotsSection } from "./bots-section";

const LEAD =
  "Build on Vantro: bots that post and answer slash commands in communities, and apps people sign in to with their Vantro account.";

export default function DeveloperPage({ title }: { title: string }) {
  // Both features are read before anything is drawn, as hooks must run in the same order on every
  // render.
  const hasBots = useServerFeature("bots");
  const hasApps = useServerFeature("oauth-apps");
  return (
    <PageFrame title={title} lead={LEAD}>
      {hasBots && <BotsSection apiOrigin={serviceOrigin()} />}
      {hasApps && <AppsSection webOrigin={location.origin} apiOrigin={serviceOrigin()} />}
      {!hasBots && !hasApps && <p className="faint">This server doesn't offer bots or apps yet.</p>}
    </PageFrame>
  );
}
