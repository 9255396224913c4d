/** The channels of a community for those who look after them: who may use each, and which are put away. */
import { useCallback, useMemo } from "react";
import type { Conversation } from "../../../contract/conversations/conversation-records";
import { listOrgChannels } from "../../application/api/conversation-api";
import { useAppState, useEngine } from "../../application/state/engine-context";
import { Loaded } from "../../application/ui/data/loaded";
import { useOnlineData } from "../../application/ui/data/online-data";
import { ErrorBanner } from "../../application/ui/forms/forms";
import { GroupedList, LongList, type RowGroup } from "../../application/ui/lists/long-list";
import { PageFrame } from "../../application/ui/settings/page-frame";
import { Card } from "../../application/ui/settings/settings-card";
import { SkeletonRows } from "../../application/ui/skeleton";
import type { OrgDetail } from "../org-records";
import { CommunityChannelRow } from "./community-channel-row";
import { NewChannelForm } from "./new-channel-form";
import "./channels-page.css";

const ROWS = {
  keyOf: ({ id }: Conversation) => id,
  nameOf: ({ name }: Conversation) => name ?? "",
  rowHeight: "52px",
};

export default function ChannelsPage({ title, detail }: { title: string; detail: OrgDetail }) {
  const engine = useEngine();
  const orgId = detail.org.id;
  const { canCreateChannels, canManageOrg } = detail.permissions;
  const withArchived = canCreateChannels || canManageOrg;
  // Others change channels, too.
  const changedAt = useAppState(({ communitiesRev }) => communitiesRev);
  const channels = useOnlineData(
    () => listOrgChannels(engine, orgId, withArchived),
    [engine, orgId, withArchived, changedAt],
  );
  const { data, error, reload } = channels;
  const row = useCallback(
    (channel: Conversation) => <CommunityChannelRow channel={channel} onChanged={reload} />,
    [reload],
  );
  const archived = data?.filter((channel) => channel.archived && channel.canManage) ?? [];
  return (
    <PageFrame title={title}>
      {canCreateChannels && <NewChannelForm detail={detail} onCreated={reload} />}
      <Card title="Channels" sub="Channels you can see in this community.">
        <ErrorBanner text={data && error} />
        <Loaded from={channels} shape={<SkeletonRows of="people" count={8} />}>
          {(list) => <OpenChannels channels={list} row={row} />}
        </Loaded>
      </Card>
      {archived.length > 0 && (
        <Card
          title="Archived channels"
          sub="Read-only for everyone. Restoring brings a channel back as it was."
        >
          <div className="channels-page-list">
            <LongList {...ROWS} label="Archived channels" items={archived} row={row} />
          </div>
        </Card>
      )}
    </PageFrame>
  );
}

interface OpenChannelsProps {
  channels: readonly Conversation[];
  row: (channel: Conversation) => React.ReactNode;
}

function OpenChannels({ channels, row }: OpenChannelsProps) {
  const groups = useMemo(() => groupByCategory(channels.filter(({ archived }) => !archived)), [channels]);
  if (groups.length === 0) return <p className="faint">No channels yet.</p>;
  return (
    <div className="channels-page-list">
      <GroupedList {...ROWS} groups={groups} row={row} />
    </div>
  );
}

/** The service has them in the order of everybody's sidebar. */
function groupByCategory(channels: readonly Conversation[]): RowGroup<Conversation>[] {
  const groups = new Map<string | null, Conversation[]>();
  for (const channel of channels) {
    const group = groups.get(channel.categoryId);
    if (group) group.push(channel);
    else groups.set(channel.categoryId, [channel]);
  }
  return [...groups].map(([categoryId, items]) => {
    const name = items[0]?.categoryName;
    const heading = name && (
      <h3 className="group-heading">
        <span dir="auto">{name}</span>
      </h3>
    );
    return { key: categoryId ?? "none", label: name ?? "No category", heading, items };
  });
}
