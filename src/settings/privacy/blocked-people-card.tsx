/*
 * Shows whom the account has blocked and lets each of them be unblocked. The service gives only
 * ids, so fetchBlocked looks up a profile for each before the list is shown. The list loads again
 * after an unblock, and whenever the state's connectionsRev changes.
 */
import { fetchUserProfile } from "../../application/api/people-api";
import type { Engine } from "../../application/engine/engine";
import { useAppState, useEngine } from "../../application/state/engine-context";
import { useAction } from "../../application/ui/data/action";
import { Loaded } from "../../application/ui/data/loaded";
import { useOnlineData } from "../../application/ui/data/online-data";
import { ErrorBanner } from "../../application/ui/forms/forms";
import { PageSection } from "../../application/ui/settings/page-frame";
import { Setting, SettingList } from "../../application/ui/settings/setting";
import { Card } from "../../application/ui/settings/settings-card";
import { NameAndUsername } from "../../people/person-summary";
import { fetchBlockedUsers, unblockUser } from "../../people/privacy";

async function fetchBlocked(engine: Engine) {
  const ids = await fetchBlockedUsers(engine);
  // The profiles are fetched side by side and keep the order of the ids. One that fails becomes
  // null instead of failing the whole list, so that person appears as "Someone" and can still be
  // unblocked by id. A failure to get the ids themselves isn't caught here.
  return Promise.all(
    ids.map(async (id) => ({ id, person: await fetchUserProfile(engine, id).catch(() => null) })),
  );
}

export function BlockedPeopleCard() {
  const engine = useEngine();
  // Also somebody who was blocked on another device.
  const revision = useAppState(({ connectionsRev }) => connectionsRev);
  // The revision isn't used in the loading itself; it stands among the dependencies only to start
  // it again.
  const blocked = useOnlineData(() => fetchBlocked(engine), [engine, revision]);
  // One action serves all rows, so while one unblock runs every button is disabled, and a single
  // banner above the list shows the error.
  const action = useAction();
  const unblock = (id: string) =>
    void action.run(async () => {
      // The reload has to wait for this, or it could bring the same person back. If it throws, the
      // list stays as it is.
      await unblockUser(engine, id);
      blocked.reload();
    });
  return (
    <PageSection
      title="Blocked people"
      text="They see only your username, display name and colour. Block someone from their profile in a conversation's details."
    >
      <ErrorBanner text={action.error} />
      <Loaded from={blocked}>
        {(people) =>
          people.length === 0 ? (
            <p className="faint">Nobody.</p>
          ) : (
            <Card>
              <SettingList>
                {people.map(({ id, person }) => (
                  <Setting key={id} title={person ? <NameAndUsername {...person} /> : "Someone"}>
                    <button
                      type="button"
                      className="button secondary small"
                      aria-label={`Unblock ${person?.displayName ?? "someone"}`}
                      disabled={action.busy}
                      onClick={() => unblock(id)}
                    >
                      Unblock
                    </button>
                  </Setting>
                ))}
              </SettingList>
            </Card>
          )
        }
      </Loaded>
    </PageSection>
  );
}
