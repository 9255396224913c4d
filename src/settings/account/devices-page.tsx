/** The phones and browsers that hold keys of the account. */
import { Globe, Smartphone } from "lucide-react";
import type { AccountDevice } from "../../../contract/accounts/device-records";
import { useKeysNote } from "../../application/account/keys-note";
import { listAccountDevices, removeDevice } from "../../application/api/devices-api";
import { describeWith, failWith } from "../../application/readable-error";
import { useAppState, useEngine } from "../../application/state/engine-context";
import { useAction } from "../../application/ui/data/action";
import { Loaded } from "../../application/ui/data/loaded";
import { useOnlineData } from "../../application/ui/data/online-data";
import { useQuestion } from "../../application/ui/dialogs/question";
import { ErrorBanner } from "../../application/ui/forms/forms";
import { PageFrame } from "../../application/ui/settings/page-frame";
import { Setting, SettingList } from "../../application/ui/settings/setting";
import { Card } from "../../application/ui/settings/settings-card";
import { formatTimeAgo, inText } from "../../i18n/dates";
import { DevicePicture, ThisComputer } from "./device-marks";
import { HistoryUnlockCard } from "./history-unlock-card";

const describeFailure = describeWith("Couldn't remove the device");

export default function DevicesPage({ title }: { title: string }) {
  const engine = useEngine();
  const revision = useAppState((state) => state.accountRev);
  const loaded = useOnlineData(
    () => listAccountDevices(engine).catch(failWith("Couldn't load devices")),
    [engine, revision],
  );
  const action = useAction(describeFailure);
  const { ask, ui } = useQuestion();
  const keysNote = useKeysNote();
  const remove = async ({ id }: AccountDevice) => {
    await action.run(() => removeDevice(engine, id));
    loaded.reload();
  };
  const askToRemove = (device: AccountDevice) =>
    ask(
      {
        title: `Remove ${device.name}?`,
        text: `It's signed out at once and can't open your chats any more. Sign in there again to use it.${keysNote}`,
        confirm: "Remove device",
        danger: true,
      },
      () => void remove(device),
    );
  return (
    <PageFrame
      title={title}
      lead="Every phone and computer signed in to your account. Each shows the same chats: they're kept on Vantro's servers. Remove one to sign it out at once."
    >
      <HistoryUnlockCard />
      <ErrorBanner text={action.error} />
      <Loaded from={loaded}>
        {(devices) => (
          <Card>
            <SettingList>
              {devices
                .filter(({ revokedAt }) => revokedAt === null)
                .map((device) => (
                  <Setting
                    key={device.id}
                    icon={<DevicePicture Icon={isBrowser(device) ? Globe : Smartphone} />}
                    title={device.name}
                    hint={describeUse(device)}
                  >
                    {device.current ? (
                      <ThisComputer />
                    ) : (
                      <button
                        type="button"
                        className="button secondary small quiet-danger"
                        disabled={action.busy}
                        onClick={() => askToRemove(device)}
                      >
                        Remove
                      </button>
                    )}
                  </Setting>
                ))}
            </SettingList>
          </Card>
        )}
      </Loaded>
      {ui}
    </PageFrame>
  );
}

function isBrowser({ name }: AccountDevice): boolean {
  return /^(?:Vantro|Lyrax) Web/.test(name);
}

function describeUse({ current, lastSeenAt, createdAt }: AccountDevice): string {
  const seen = lastSeenAt === null ? "Never connected" : `Last active ${inText(formatTimeAgo(lastSeenAt))}`;
  return `${current ? "This computer" : seen} · linked ${inText(formatTimeAgo(createdAt))}`;
}
