/** Everything about a community as a whole, for those who run it, and one's own place in it. */
import { useEffect, useRef } from "react";
import { useRoute } from "../../application/navigation/routes";
import { useAppState } from "../../application/state/engine-context";
import { CommunityAvatar } from "../../application/ui/pictures/user-photos";
import { PageFrame } from "../../application/ui/settings/page-frame";
import { TicketsSection } from "../../bots/tickets/tickets-section";
import { formatCount } from "../../i18n/numbers";
import { AppearanceCard } from "../look/appearance-card";
import { TagCard } from "../look/tag-card";
import { AccessRulesCard } from "../moderation/access-rules-card";
import { JoinQuestionsCard } from "../moderation/join-questions-card";
import { COMMUNITY_ADMIN_FEATURES } from "../moderation/safety";
import { SafetySection } from "../moderation/safety-section";
import type { OrgDetail } from "../org-records";
import { getRoleLabel } from "../roles/base-roles";
import { AboutCard, DetailsCard } from "./details-card";
import { DiscoverySection } from "./discovery-card";
import { GuestPolicyCard } from "./guest-policy-card";
import { KindCard } from "./kind-card";
import { CommunityLinksSection } from "./links-section";
import { MembershipCard } from "./membership-card";
import { useNewestOrg } from "./newest-org";
import { OwnershipCard } from "./ownership-card";
import { TemplateCard } from "./template-card";
import "./overview-page.css";

/**
 * What is shown depends on two things: what the service offers and what the person may do. Some
 * cards are left out for those who can't manage the community, while others stay and get canEdit
 * as false.
 */
export default function OverviewPage({ title, detail }: { title: string; detail: OrgDetail }) {
  // Cards below are given this record and not detail.org, so a change the state has already heard
  // of shows without waiting for the page's detail to load again.
  const org = useNewestOrg(detail.org);
  const { permissions } = detail;
  const { canManageOrg } = permissions;
  // As long as the server isn't known the list is empty. Cards that hang on a feature are then
  // left out, while the details, the safety section and the membership card still appear.
  const features = useAppState(({ server }) => server?.features) ?? [];
  const has = (feature: string) => features.includes(feature);
  // Splits the page in two. With channels come links, template, discovery, access rules and
  // tickets. Without them, AppearanceCard and KindCard can take their place, if the service has
  // the feature each one needs.
  const hasChannels = has("community-channels");
  // Needs both the right and the feature: an owner on a service without "guest-expiry" gets no
  // guest card, and neither does a plain member on a service that has it.
  const manages = (feature: string) => canManageOrg && has(feature);
  return (
    <PageFrame title={title}>
      <Summary detail={detail} />
      {canManageOrg ? <DetailsCard org={org} /> : <AboutCard {...org} />}
      {!hasChannels && has("community-branding") && <AppearanceCard org={org} canEdit={canManageOrg} />}
      {has("community-tags") && <TagCard org={org} canEdit={canManageOrg} />}
      {hasChannels && (
        <>
          {manages(COMMUNITY_ADMIN_FEATURES.settings) && <CommunityLinksSection orgId={org.id} />}
          {manages("template-links") && <TemplateCard org={org} />}
          {manages("discovery-listing") && <DiscoverySection orgId={org.id} />}
          <AccessRulesCard org={org} canEdit={canManageOrg} />
          {manages("join-applications") && <JoinQuestionsCard org={org} />}
        </>
      )}
      <Safety org={org} permissions={permissions} />
      {hasChannels && <TicketsSection detail={detail} />}
      {manages("guest-expiry") && <GuestPolicyCard org={org} />}
      {has("communities") && !hasChannels && <KindCard org={org} />}
      {permissions.canTransferOwnership && <OwnershipCard org={org} />}
      <MembershipCard org={org} permissions={permissions} />
    </PageFrame>
  );
}

/**
 * Takes the detail and not just the org, as the numbers of members, channels, branches and teams
 * lie beside the record.
 */
function Summary({ detail: { org, stats, branches, teams } }: { detail: OrgDetail }) {
  const { id, name, photoRev, kind, myRole } = org;
  // Missing stats count as zero, both as a whole and one by one, so the line reads "0 members" and
  // not "undefined members".
  const { members = 0, channels = 0 } = stats ?? {};
  const role = getRoleLabel(myRole);
  const counts = [`${formatCount(members)} ${members === 1 ? "member" : "members"}`, `${channels} channels`];
  // A community reads like "Community · role · 12 members · 3 channels". Any other kind drops the
  // first word and ends with its branches and teams.
  const about =
    kind === "community"
      ? ["Community", role, ...counts]
      : [role, ...counts, `${branches.length} branches`, `${teams.length} teams`];
  return (
    <div className="overview-page-summary">
      <CommunityAvatar orgId={id} name={name} photoRev={photoRev} size={64} />
      <div>
        <h2 dir="auto">{name}</h2>
        <p className="faint">{about.join(" · ")}</p>
      </div>
    </div>
  );
}

/** Links to a community's security lead here. */
function Safety(props: Pick<OrgDetail, "org" | "permissions">) {
  // The security address opens this same page, so the section has to be brought into view by hand.
  const isAskedFor = useRoute().workspacePage === "security";
  const section = useRef<HTMLDivElement>(null);
  // Runs after rendering, when the ref is set. As it depends on isAskedFor alone, later renders
  // don't pull a reader who has scrolled on back to this section.
  useEffect(() => {
    if (isAskedFor) section.current?.scrollIntoView();
  }, [isAskedFor]);
  return (
    <div ref={section} className="overview-page-safety">
      <SafetySection {...props} />
    </div>
  );
}
