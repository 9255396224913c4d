/*
 * Lists the sessions of the signed-in account and lets the reader end those other than the one in
 * use. The list comes from the server through useOnlineData and reaches the rows through Loaded. A
 * click on Sign out sends endSession through the shared action, then reloads the list. Because the
 * rows share that one action, its busy flag disables all the Sign out buttons at once and its
 * error appears in one banner above them.
 */
import { Globe, LogOut } from "lucide-react";
import type { AccountSessionInfo } from "../../../contract/accounts/account-records";
import { endSession, sessions } from "../../application/api/account-api";
import { useAppState, useEngine } from "../../application/state/engine-context";
import { useAction } from "../../application/ui/data/action";
import { Loaded } from "../../application/ui/data/loaded";
import { useOnlineData } from "../../application/ui/data/online-data";
import { ErrorBanner } from "../../application/ui/forms/forms";
import { Setting, SettingList } from "../../application/ui/settings/setting";
import { Card } from "../../application/ui/settings/settings-card";
import { formatTimeAgo, inText } from "../../i18n/dates";
import { DevicePicture, ThisComputer } from "./device-marks";

export function SessionsCard({ lockouts }: { lockouts: number }) {
  const engine = useEngine();
  const revision = useAppState((state) => state.accountRev);
  // The two extra dependencies aren't read by the loader. They are there to fetch the list again:
  // lockouts when the parent raises its count, revision when accountRev changes in the app state.
  const loaded = useOnlineData(() => sessions(engine), [engine, lockouts, revision]);
  const action = useAction();
  const end = async (id: string) => {
    await action.run(() => endSession(engine, id));
    // Also after a failure: another device may have ended it first.
    loaded.reload();
  };
  return (
    <Card
      title="Where you're signed in"
      sub="Sessions of your account. Signing one out keeps that device's keys; it needs your password to come back. To remove a device and its keys, use Devices."
    >
      <ErrorBanner text={action.error} />
      <Loaded from={loaded}>
        {(open) => (
          <SettingList>
            {open.map((session) => (
              <Setting
                key={session.id}
                icon={<DevicePicture Icon={Globe} />}
                title={session.label ?? "Unnamed device"}
                hint={describeUse(session)}
              >
                {session.current ? (
                  <ThisComputer />
                ) : (
                  <button
                    type="button"
                    className="button secondary small"
                    disabled={action.busy}
                    onClick={() => void end(session.id)}
                  >
                    <LogOut size={14} aria-hidden />
                    Sign out
                  </button>
                )}
              </Setting>
            ))}
          </SettingList>
        )}
      </Loaded>
    </Card>
  );
}

function describeUse({ createdAt, lastUsedAt }: AccountSessionInfo): string {
  const signedIn = `Signed in ${inText(formatTimeAgo(createdAt))}`;
  // A session without a recorded use shows just the first half, such as "Signed in 3 days ago";
  // otherwise "· last used 2 hours ago" follows it.
  return lastUsedAt === null ? signedIn : `${signedIn} · last used ${inText(formatTimeAgo(lastUsedAt))}`;
}
