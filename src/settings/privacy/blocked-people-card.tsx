import { fetchUserProfile } from "../../application/api/people-api";
import type { Engine } from "../../application/engine/engine";
import { useEngine } from "../../application/state/engine-context";
import { useAction } from "../../application/ui/action";
import { ErrorBanner } from "../../application/ui/forms";
import { useOnlineData } from "../../application/ui/online-data";
import { SettingsCard } from "../../application/ui/setting";
import { fetchBlockedUsers, unblockUser } from "../../people/privacy";

async function fetchBlocked(engine: Engine): Promise<{ id: string; name: string }[]> {
  const ids = await fetchBlockedUsers(engine);
  return Promise.all(
    ids.map(async (id) => {
      const person = await fetchUserProfile(engine, id).catch(() => null);
      return { id, name: person ? `${person.displayName} (@${person.username})` : "Someone" };
    }),
  );
}

export function BlockedPeopleCard() {
  const engine = useEngine();
  const { data, error, loading, reload } = useOnlineData(() => fetchBlocked(engine), [engine]);
  const action = useAction();
  const unblock = (id: string) =>
    void action.run(async () => {
      await unblockUser(engine, id);
      reload();
    });
  return (
    <>
      <h2>Blocked people</h2>
      <p className="muted">
        They see only your username, display name and colour. Block someone from their profile in a
        conversation's details.
      </p>
      <ErrorBanner text={action.error ?? error} />
      {data?.length === 0 && <p>Nobody.</p>}
      {data && data.length > 0 && (
        <SettingsCard>
          {data.map(({ id, name }) => (
            <div key={id} className="setting" aria-busy={loading}>
              <span className="list-row-name" dir="auto">
                {name}
              </span>
              <button
                type="button"
                className="button secondary small"
                disabled={action.busy}
                onClick={() => unblock(id)}
              >
                Unblock
              </button>
            </div>
          ))}
        </SettingsCard>
      )}
    </>
  );
}
