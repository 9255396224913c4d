/** The settings of the selected community, as far as the user may change them. */
import { ArrowLeft } from "lucide-react";
import { useRef } from "react";
import { navigateTo, type Route } from "../application/navigation/routes";
import type { ScreenProps } from "../application/navigation/screens";
import { useShellDialogs } from "../application/navigation/shell-dialogs";
import { useAppState, useCommunityChannelsEnabled } from "../application/state/engine-context";
import { EmptyState, FailedState } from "../application/ui/empty-state";
import { useMediaQuery } from "../application/ui/media-query";
import { MascotArt } from "../application/ui/pictures/mascot-art";
import { PageFrame } from "../application/ui/settings/page-frame";
import { SkeletonRows } from "../application/ui/skeleton";
import { PHONE_LAYOUT_QUERY } from "../application/ui/viewport";
import { useWaitingCounts } from "../community/moderation/waiting-counts";
import { useOrgDetail } from "../community/permissions/access";
import { useText } from "../i18n/text";
import { COMMUNITY_SETTINGS_PAGES, settingsPages } from "./community-pages";
import { groupPages, isOffered, NavGroups, NavRow, type PageGroup } from "./settings-nav";
import { usePageTop } from "./use-page-top";
import "./settings-view.css";

/**
 * The keys of the table's rows and of the counts are both of this type, so a count can be looked
 * up by a page's key.
 */
type PageKey = Route["workspacePage"];

const openPage = (workspacePage: PageKey) => navigateTo({ section: "workspace", workspacePage });
const leave = () => navigateTo({ section: "home" });

/**
 * Draws the list of pages beside the chosen one. The route says which page is asked for, the
 * community's detail which ones the user may see, and the server's features which ones exist.
 * Choosing a page only navigates; the new route then brings the new page.
 */
export default function CommunitySettings({ route, community }: ScreenProps) {
  const text = useText();
  // All hooks stand before the return for a missing community, since React needs them to run in
  // the same order at each render. That is why the ones that need a community are given null when
  // there is none.
  const { detail, error, reload } = useOrgDetail(community?.id ?? null);
  // Keyed by page and partial: a page without an entry simply has no count beside its label.
  const waiting: { [key in PageKey]?: number } = useWaitingCounts(community?.id ?? null);
  // Falls back to an empty list while there is no server state, so that the checks for a feature
  // below can run and find nothing.
  const features = useAppState(({ server }) => server?.features) ?? [];
  const hasCategories = useCommunityChannelsEnabled();
  const isPhone = useMediaQuery(PHONE_LAYOUT_QUERY);
  const column = useRef<HTMLElement>(null);
  usePageTop(column, route.workspacePage);
  if (!community) return <NoCommunity />;
  const { name } = community;
  // The pages that this kind of service knows, listed for this user or not. It is kept beside the
  // filtered pages because the current page is looked up here first, under the label that fits the
  // service.
  const known = settingsPages(hasCategories, features.includes("community-lobby"));
  // Until the detail has arrived, a row with an isShown is held back, and a row without one is
  // listed if its feature is offered. The list can therefore grow once the permissions are known.
  const pages = known.filter(
    (page) =>
      isOffered(page, features) && (!page.isShown || (detail !== null && page.isShown(detail.permissions))),
  );
  // Its safety has a section there.
  const asked = route.workspacePage === "security" ? "overview" : route.workspacePage;
  // Compares with asked and not with the route itself, so that an address with "security" finds
  // the overview.
  const isAsked = ({ key }: { key: PageKey }) => key === asked;
  // Whoever follows a link to a page that isn't listed for them is told there what they may not do.
  const current = known.find(isAsked) ?? COMMUNITY_SETTINGS_PAGES.find(isAsked) ?? pages[0];
  // The count is added to a copy of each row before grouping, so that the list and the phone's
  // choice show the same numbers.
  const groups = groupPages(pages.map((page) => ({ ...page, waiting: waiting[page.key] })));
  // Decides what stands in the column: without a detail a failure or placeholders, then a notice
  // if there is no page at all, and otherwise the page itself.
  const body = () => {
    // The detail is asked about before the error, so a page that can be shown stays in place when
    // an error turns up beside a detail that is still held.
    if (!detail) {
      const state = error ? <FailedState title={error} onRetry={reload} /> : <SkeletonRows count={6} />;
      return current ? <PageFrame title={current.label}>{state}</PageFrame> : state;
    }
    if (!current) return <EmptyState title="There is nothing here that you may change." />;
    // Whoever loses the right to a page has it begin anew, and is told so by the service.
    const key = `${community.id} ${current.key} ${pages.includes(current)}`;
    // A changed key makes React drop the page and its state and mount it afresh. For a community
    // with the id 7, losing the right to bans turns "7 bans true" into "7 bans false". The id is
    // part of it so that nothing typed for one community is carried into the next.
    return <current.Page key={key} title={current.label} detail={detail} />;
  };
  return (
    <section
      className="settings-view community"
      // A phone shows nothing beside it.
      role={isPhone ? "main" : undefined}
      aria-label={`${name} settings`}
    >
      <nav
        className="settings-nav scroll"
        aria-label={hasCategories ? "Community settings" : "Community pages"}
      >
        <h2 className="group-heading">
          <span dir="auto">{name}</span>
        </h2>
        <NavGroups groups={groups} current={current?.key} onOpen={openPage} />
        <hr />
        <NavRow
          icon={<ArrowLeft className="turns" size={18} aria-hidden />}
          label={text("conv_back")}
          onClick={leave}
        />
      </nav>
      <section
        ref={column}
        className="settings-page scroll"
        aria-label={current?.label ?? name}
        // biome-ignore lint/a11y/noNoninteractiveTabindex: the keys scroll it, also where nothing in it can be pressed
        tabIndex={0}
      >
        <PageChoice name={name} groups={groups} current={current?.key} />
        {body()}
      </section>
    </section>
  );
}

interface PageChoiceProps {
  /** The community's. */
  name: string;
  groups: readonly PageGroup<PageKey>[];
  /**
   * Undefined only when no page could be found for the route and none is listed either. It may
   * also name a page that isn't in the groups.
   */
  current: PageKey | undefined;
}

/** Stands on phones in the list's place. */
function PageChoice({ name, groups, current }: PageChoiceProps) {
  const pages = groups.flatMap((group) => group.pages);
  const choose = (chosen: string) => {
    // The select hands back a plain string. Looking it up among the listed pages turns it into a
    // typed key again, and a value that matches none is ignored.
    const page = pages.find(({ key }) => key === chosen);
    if (page) openPage(page.key);
  };
  // When the current page isn't among the listed ones, as after following a link to it, the
  // disabled first option is selected, so the select doesn't claim another page is open. A count
  // of 3 makes "Reports (3)"; a count that is zero or absent leaves the bare label.
  return (
    <div className="settings-choice">
      <button type="button" className="icon-button" aria-label="Back to community" onClick={leave}>
        <ArrowLeft className="turns" size={18} aria-hidden />
      </button>
      <select
        className="select"
        aria-label="Community settings page"
        value={pages.some(({ key }) => key === current) ? current : ""}
        onChange={(event) => choose(event.target.value)}
      >
        <option value="" disabled>
          Choose a settings page
        </option>
        {groups.map((group) => (
          <optgroup key={group.name ?? ""} label={group.name ?? name}>
            {group.pages.map(({ key, label, waiting }) => (
              <option key={key} value={key}>
                {waiting ? `${label} (${waiting})` : label}
              </option>
            ))}
          </optgroup>
        ))}
      </select>
    </div>
  );
}

/**
 * Takes the place of the whole view, list included, since without a community there are no pages
 * to choose from. Both buttons open dialogs of the shell.
 */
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
