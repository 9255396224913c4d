/** Who is kept out of a community, and out of its voice channels, with the way back. */
import type { Engine } from "../../application/engine/engine";
import { useEngine, useServerFeature } from "../../application/state/engine-context";
import { useAction } from "../../application/ui/data/action";
import { Loaded } from "../../application/ui/data/loaded";
import { Facts } from "../../application/ui/facts";
import { ErrorBanner } from "../../application/ui/forms/forms";
import { PageFrame } from "../../application/ui/settings/page-frame";
import { Setting, SettingList } from "../../application/ui/settings/setting";
import { Card } from "../../application/ui/settings/settings-card";
import { formatListTime } from "../../i18n/dates";
import type { OrgDetail } from "../org-records";
import { type BanRecord, fetchBans, fetchVoiceBans, liftBan, liftVoiceBan } from "./moderation-api";
import { COMMUNITY_ADMIN_FEATURES } from "./safety";
import { useModerationList } from "./use-moderation-list";

/**
 * Gathers all that differs between the two kinds of ban, in words and in requests. BansCard itself
 * never asks which kind it shows, so another kind needs only another such object.
 */
interface BanKind {
  title: string;
  sub: string;
  empty: string;
  /** Begins the line that tells when and by whom. */
  done: string;
  /**
   * Both the button's text and the start of its accessible name, where the person's name follows
   * to tell equal buttons apart.
   */
  lift: string;
  load: (engine: Engine, orgId: string) => Promise<BanRecord[]>;
  /**
   * Its result is not used; the list is fetched again instead.
   */
  end: (engine: Engine, orgId: string, userId: string) => Promise<unknown>;
}

/**
 * A constant outside the components, because BansCard has kind among the dependencies of its list.
 * An object made anew on each render would count as a change each time.
 */
const BANS: BanKind = {
  title: "Bans",
  sub: "Banned people can't come back by invitation or from Discover until you lift the ban. Ban someone from their row in Members.",
  empty: "Nobody is banned. Peaceful.",
  done: "Banned",
  lift: "Lift ban",
  load: fetchBans,
  end: liftBan,
};

const VOICE_BANS: BanKind = {
  title: "Voice bans",
  sub: "They can't join this community's voice channels, but can still read and chat. Voice ban someone from their row in Members.",
  empty: "Nobody is banned from voice. Calm skies.",
  done: "Voice banned",
  lift: "Lift voice ban",
  load: fetchVoiceBans,
  end: liftVoiceBan,
};

export default function BansPage({ title, detail }: { title: string; detail: OrgDetail }) {
  // Without this feature the second card is not mounted, so voice bans are not requested from a
  // server that doesn't offer them.
  const hasVoiceBans = useServerFeature(COMMUNITY_ADMIN_FEATURES.safety);
  return (
    <PageFrame title={title}>
      <BansCard orgId={detail.org.id} kind={BANS} />
      {hasVoiceBans && <BansCard orgId={detail.org.id} kind={VOICE_BANS} />}
    </PageFrame>
  );
}

/**
 * Loads and shows one kind of ban. Each card has its own action, so lifting a ban disables the
 * buttons of this card and leaves the other usable.
 */
function BansCard({ orgId, kind }: { orgId: string; kind: BanKind }) {
  const engine = useEngine();
  const action = useAction();
  const bans = useModerationList(() => kind.load(engine, orgId), [engine, orgId, kind]);
  const lift = (userId: string) =>
    void action.run(async () => {
      // The reload must wait for this request, or it could bring back the ban that is just being
      // lifted. If the request fails, the reload is skipped and the person stays listed.
      await kind.end(engine, orgId, userId);
      bans.reload();
    });
  // The count joins the title once there is data, as in "Bans - 3". An error from lifting goes
  // before one from loading, and a loading error reaches the banner only while a list is there to
  // show beneath it.
  return (
    <Card title={bans.data ? `${kind.title} - ${bans.data.length}` : kind.title} sub={kind.sub}>
      <ErrorBanner text={action.error ?? (bans.data && bans.error)} />
      <Loaded from={bans}>
        {(list) =>
          list.length === 0 ? (
            <p className="faint">{kind.empty}</p>
          ) : (
            <SettingList>
              {list.map((ban) => (
                <Setting
                  key={ban.userId}
                  title={
                    <>
                      <bdi>{ban.displayName}</bdi> @{ban.username}
                    </>
                  }
                  hint={<Facts of={[describeBan(ban, kind.done), ban.reason]} />}
                >
                  <button
                    type="button"
                    className="button secondary small"
                    aria-label={`${kind.lift}: ${ban.displayName}`}
                    disabled={action.busy}
                    onClick={() => lift(ban.userId)}
                  >
                    {kind.lift}
                  </button>
                </Setting>
              ))}
            </SettingList>
          )
        }
      </Loaded>
    </Card>
  );
}

/**
 * Begins with the words of the kind, then the time, then the moderator if a name is known: "Voice
 * banned", a time, "by Alice". Without a name the line ends after the time.
 */
function describeBan({ bannedAt, bannedByName }: BanRecord, done: string): string {
  const by = bannedByName ? ` by ${bannedByName}` : "";
  return `${done} ${formatListTime(bannedAt)}${by}`;
}
