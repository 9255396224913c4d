import type { Engine } from "../../../application/engine/engine";
import { arrange } from "../../../application/preferences/workspace-prefs-sync";
import { useEngine, useServerFeature } from "../../../application/state/engine-context";
import { ModalDialog } from "../../../application/ui/dialogs/dialog";
import { MUTE_DURATIONS } from "../../../community/channels/waits";

type Channels = readonly { id: string; categoryId: string | null }[];

export function muteForever(engine: Engine, channels: Channels): void {
  for (const { id, categoryId } of channels) {
    void arrange(engine, id, { op: "notify", conversationId: id, level: "none", categoryId });
  }
}

export function unmute(engine: Engine, channels: Channels): void {
  for (const { id, categoryId } of channels) {
    void arrange(engine, id, { op: "notify", conversationId: id, level: "all", categoryId });
  }
}

interface ChannelMuteDialogProps {
  title: string;
  channels: Channels;
  onClose: () => void;
}

export function ChannelMuteDialog({ title, channels, onClose }: ChannelMuteDialogProps) {
  const engine = useEngine();
  const canTime = useServerFeature("channel-preferences");
  const mute = (duration: number | null) => {
    onClose();
    if (duration === null) {
      muteForever(engine, channels);
      return;
    }
    const until = Date.now() + duration;
    for (const { id } of channels) {
      void arrange(engine, id, { op: "muteUntil", conversationId: id, until });
    }
  };
  return (
    <ModalDialog title={`Mute ${title}`} onClose={onClose}>
      <p className="muted">
        Muted channels stay quiet and out of your counts. A mention of you by name still notifies you.
      </p>
      <div className="dialog-choices">
        {MUTE_DURATIONS.filter(({ ms }) => canTime || ms === null).map(({ label, ms }, at) => (
          <button
            key={label}
            type="button"
            className="button secondary"
            data-autofocus={at === 0 || undefined}
            onClick={() => mute(ms)}
          >
            {label}
          </button>
        ))}
      </div>
    </ModalDialog>
  );
}
