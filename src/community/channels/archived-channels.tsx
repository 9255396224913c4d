/** The archived channels that the user is in or looks after: they stand in no list, and are found again here. */
import { listOrgChannels } from "../../application/api/conversation-api";
import { navigateTo } from "../../application/navigation/routes";
import { describeWith } from "../../application/readable-error";
import { useEngine } from "../../application/state/engine-context";
import { useAction } from "../../application/ui/data/action";
import { useOnlineData } from "../../application/ui/data/online-data";
import { ErrorBanner } from "../../application/ui/forms/forms";
import { LongList } from "../../application/ui/lists/long-list";
import { Setting } from "../../application/ui/settings/setting";
import { updateChannel } from "./channels-api";

const describe = describeWith("Couldn't restore the channel.");

/**
 * One action serves all rows: while a channel is being restored every Restore button is disabled,
 * and a failure shows in the single banner above the list.
 */
export function ArchivedChannels({ orgId }: { orgId: string }) {
  const engine = useEngine();
  const action = useAction(describe);
  const { data, reload } = useOnlineData(() => listOrgChannels(engine, orgId, true), [engine, orgId]);
  // Archived is checked here whatever the request returned. A channel that the user has left but
  // manages stays listed, with Restore and without Open; one that is joined but not managed has
  // only Open. Until there is data the list is empty.
  const channels = data?.filter(({ archived, joined, canManage }) => archived && (joined || canManage)) ?? [];
  const restore = (id: string) =>
    void action.run(async () => {
      // The list is loaded again only after the update went through. A failure skips the reload,
      // so the channel stays in its place and can be tried again.
      await updateChannel(engine, id, { archived: false });
      reload();
    });
  // Stands after the hooks, which must run in the same order on each render. With nothing to list,
  // the heading and the banner are left out too.
  if (channels.length === 0) return null;
  return (
    <section aria-label="Archived channels">
      <h3 className="group-heading">Archived channels</h3>
      <p className="faint">
        Read-only for everyone.
        {channels.some(({ canManage }) => canManage) && " Restoring brings a channel back as it was."}
      </p>
      <ErrorBanner text={action.error} />
      <LongList
        label="Archived channels"
        items={channels}
        keyOf={({ id }) => id}
        nameOf={({ name }) => name ?? ""}
        row={({ id, name, voice, joined, canManage }) => (
          <Setting title={voice ? (name ?? "channel") : `#${name ?? "channel"}`}>
            {joined && (
              <button
                type="button"
                className="button secondary small"
                aria-label={`Open ${name ?? "channel"}`}
                onClick={() => navigateTo({ section: "home", conversationId: id })}
              >
                Open
              </button>
            )}
            {canManage && (
              <button
                type="button"
                className="button secondary small"
                aria-label={`Restore ${name ?? "channel"}`}
                disabled={action.busy}
                onClick={() => restore(id)}
              >
                Restore
              </button>
            )}
          </Setting>
        )}
      />
    </section>
  );
}
