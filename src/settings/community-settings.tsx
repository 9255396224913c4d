/** The settings of the selected community, as far as the user may change them. */
import { ArrowLeft } from "lucide-react";
import { navigateTo } from "../application/navigation/routes";
import type { ScreenProps } from "../application/navigation/screens";
import { useShellDialogs } from "../application/navigation/shell-dialogs";
import { useAppState } from "../application/state/engine-context";
import { EmptyState, FailedState } from "../application/ui/empty-state";
import { MascotArt } from "../application/ui/mascot-art";
import { SkeletonRows } from "../application/ui/skeleton";
import { useOrgDetail } from "../community/permissions/access";
import { COMMUNITY_PAGES } from "./community-pages";
import { NavRow } from "./nav-row";
import "./settings-view.css";

export default function CommunitySettings({ route, community }: ScreenProps) {
  const { detail, error, reload } = useOrgDetail(community?.id ?? null);
  const features = useAppState(({ server }) => server?.features) ?? [];
  if (!community) return <NoCommunity />;
  const pages = detail
    ? COMMUNITY_PAGES.filter(
        ({ needs, isShown }) => (!needs || features.includes(needs)) && isShown(detail.permissions),
      )
    : [];
  const current = pages.find(({ key }) => key === route.workspacePage) ?? pages[0];
  const groups = [...new Set(pages.map(({ group }) => group))];
  const body = () => {
    if (!detail) return error ? <FailedState onRetry={reload} /> : <SkeletonRows count={6} />;
    if (!current) return <EmptyState title="There is nothing here that you may change." />;
    return (
      <div className="settings-column">
        <h1>{current.label}</h1>
        <current.Page detail={detail} />
      </div>
    );
  };
  return (
    <section className="settings-view community" aria-label={`${community.name} settings`}>
      <nav className="settings-nav scroll" aria-label="Community settings">
        <h2 className="group-heading" dir="auto">
          {community.name}
        </h2>
        {groups.map((group) => (
          // biome-ignore lint/a11y/useSemanticElements: these are no form fields
          <div key={group} role="group" aria-label={group}>
            <h3 className="group-heading">{group}</h3>
            {pages
              .filter((page) => page.group === group)
              .map(({ key, label, Icon }) => (
                <NavRow
                  key={key}
                  icon={<Icon size={18} aria-hidden />}
                  label={label}
                  isCurrent={key === current?.key}
                  onClick={() => navigateTo({ section: "workspace", workspacePage: key })}
                />
              ))}
          </div>
        ))}
        <hr />
        <NavRow
          icon={<ArrowLeft className="turns" size={18} aria-hidden />}
          label="Back to conversations"
          onClick={() => navigateTo({ section: "home" })}
        />
      </nav>
      <div className="settings-page scroll">{body()}</div>
    </section>
  );
}

function NoCommunity() {
  const dialogs = useShellDialogs();
  return (
    <section className="settings-view" aria-label="Workspace">
      <EmptyState
        picture={<MascotArt pose="hello" size={120} />}
        title="No community yet"
        text="Create one for your organisation, start a community, or join one with an invitation code."
      >
        <button type="button" className="button" onClick={() => dialogs.open({ kind: "createWorkspace" })}>
          Create a community
        </button>
        <button
          type="button"
          className="button secondary"
          onClick={() => dialogs.open({ kind: "joinWorkspace" })}
        >
          Join with a code
        </button>
      </EmptyState>
    </section>
  );
}
