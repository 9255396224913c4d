/** The archived channels that the user looks after: they stand in no list, and come back from here. */
import { listOrgChannels } from "../../application/api/conversation-api";
import { describeWith } from "../../application/readable-error";
import { useEngine } from "../../application/state/engine-context";
import { useAction } from "../../application/ui/data/action";
import { useOnlineData } from "../../application/ui/data/online-data";
import { ErrorBanner } from "../../application/ui/forms/forms";
import { Setting } from "../../application/ui/settings/setting";
import { updateChannel } from "./channels-api";

const describe = describeWith("Couldn't restore the channel.");

interface ArchivedChannelsProps {
  orgId: string;
  onRestored?: () => void;
}

export function ArchivedChannels({ orgId, onRestored }: ArchivedChannelsProps) {
  const engine = useEngine();
  const action = useAction(describe);
  const { data, reload } = useOnlineData(() => listOrgChannels(engine, orgId, true), [engine, orgId]);
  const channels = data?.filter(({ archived, canManage }) => archived && canManage) ?? [];
  const restore = (id: string) =>
    void action.run(async () => {
      await updateChannel(engine, id, { archived: false });
      reload();
      onRestored?.();
    });
  if (channels.length === 0) return null;
  return (
    <section aria-label="Archived channels">
      <h3 className="group-heading">Archived channels</h3>
      <p className="faint">Read-only for everyone. Restoring brings a channel back as it was.</p>
      <ErrorBanner text={action.error} />
      {channels.map(({ id, name, voice }) => (
        <Setting key={id} title={voice ? (name ?? "channel") : `#${name ?? "channel"}`}>
          <button
            type="button"
            className="button secondary small"
            aria-label={`Restore ${name ?? "channel"}`}
            disabled={action.busy}
            onClick={() => restore(id)}
          >
            Restore
          </button>
        </Setting>
      ))}
    </section>
  );
}
