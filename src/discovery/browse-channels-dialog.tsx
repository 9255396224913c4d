/** Every channel of a community that the user may see, to open or to join. */
import { useState } from "react";
import type { Conversation } from "../../contract/conversations/conversation-records";
import { textFinder } from "../../contract/text/searching";
import { listOrgChannels } from "../application/api/conversation-api";
import { navigateTo } from "../application/navigation/routes";
import { describeWith, failWith } from "../application/readable-error";
import { useEngine } from "../application/state/engine-context";
import { useAction } from "../application/ui/data/action";
import { Loaded } from "../application/ui/data/loaded";
import { useOnlineData } from "../application/ui/data/online-data";
import { wayOut } from "../application/ui/data/way-out";
import { ModalDialog } from "../application/ui/dialogs/dialog";
import { EmptyState } from "../application/ui/empty-state";
import { Facts } from "../application/ui/facts";
import { ErrorBanner } from "../application/ui/forms/forms";
import { SearchField } from "../application/ui/forms/search-field";
import { LongList } from "../application/ui/lists/long-list";
import { SkeletonRows } from "../application/ui/skeleton";
import { ChannelAccessIcon } from "../community/channels/channel-access";
import { joinCommunityChannel, updateChannel } from "../community/channels/channels-api";
import { MemberCount } from "../i18n/member-count";
import "./browse-channels-dialog.css";

const describe = describeWith("Couldn't join");
const describeRestoring = describeWith("Couldn't restore the channel.");

interface BrowseChannelsDialogProps {
  orgId: string;
  onClose: () => void;
}

export default function BrowseChannelsDialog({ orgId, onClose }: BrowseChannelsDialogProps) {
  const engine = useEngine();
  const action = useAction(describe);
  const restoring = useAction(describeRestoring);
  const [joining, setJoining] = useState<string | null>(null);
  const [query, setQuery] = useState("");
  const channels = useOnlineData(
    () => listOrgChannels(engine, orgId, true).catch(failWith("Couldn't load channels")),
    [engine, orgId],
  );

  const open = (conversationId: string, goTo = navigateTo) => {
    onClose();
    goTo({ section: "home", conversationId });
  };
  const join = (id: string) => {
    setJoining(id);
    const joinAndOpen = (left: AbortSignal) =>
      wayOut(left, async (goTo) => {
        await joinCommunityChannel(engine, id);
        open(id, goTo);
      });
    void action.run(joinAndOpen);
  };
  const restore = (id: string) =>
    void restoring.run(async () => {
      await updateChannel(engine, id, { archived: false });
      channels.reload();
    });
  return (
    <ModalDialog title="Browse channels" wide onClose={onClose}>
      <div className="browse-channels-dialog">
        <SearchField label="Search channels" value={query} onValue={setQuery} data-autofocus />
        <ErrorBanner text={action.error ?? restoring.error} />
        <Loaded from={channels} shape={<SkeletonRows of="people" />}>
          {(list) => {
            const isFound = textFinder(query);
            const shown = list.filter(({ name, topic }) => isFound(name, topic));
            if (list.length === 0) return <EmptyState title="No channels here yet." />;
            if (shown.length === 0) return <EmptyState title="No channels match." />;
            return (
              <LongList
                label="Channels"
                items={shown}
                keyOf={({ id }) => id}
                nameOf={({ name }) => name ?? ""}
                rowHeight="57px"
                row={(channel) => (
                  <ChannelRow
                    channel={channel}
                    busy={(action.busy && joining === channel.id) || restoring.busy}
                    onOpen={() => open(channel.id)}
                    onJoin={() => join(channel.id)}
                    onRestore={() => restore(channel.id)}
                  />
                )}
              />
            );
          }}
        </Loaded>
      </div>
    </ModalDialog>
  );
}

interface ChannelRowProps {
  channel: Conversation;
  busy: boolean;
  onOpen: () => void;
  onJoin: () => void;
  onRestore: () => void;
}

function ChannelRow({ channel, busy, onOpen, onJoin, onRestore }: ChannelRowProps) {
  const { name, topic, kind, archived, joined, canManage, memberCount, scopeName } = channel;
  const title = name || "channel";
  return (
    <div className="browse-channels-dialog-row">
      <ChannelAccessIcon {...channel} size={18} />
      <span className="two-lines">
        <strong>
          <Facts of={[title, archived && "archived"]} />
        </strong>
        <small>
          <Facts of={[topic, <MemberCount key="members" of={memberCount} />, scopeName]} />
        </small>
      </span>
      {archived && canManage && (
        <button
          type="button"
          className="button secondary small"
          aria-label={`Restore ${title}`}
          disabled={busy}
          onClick={onRestore}
        >
          Restore
        </button>
      )}
      {joined && (
        <button
          type="button"
          className="button secondary small"
          aria-label={`Open ${title}`}
          onClick={onOpen}
        >
          Open
        </button>
      )}
      {!joined && kind === "PRIVATE" && <span className="tag">Invite only</span>}
      {!joined && kind !== "PRIVATE" && (
        <button
          type="button"
          className="button small"
          aria-label={`Join ${title}`}
          disabled={busy || archived}
          onClick={onJoin}
        >
          Join
        </button>
      )}
    </div>
  );
}
