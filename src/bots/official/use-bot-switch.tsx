/*
 * Builds the switch of one bot and returns it apart from the error text, so the caller decides
 * where each goes. The switch has no state of its own: it shows the enabled of the offered bot,
 * and follows an update when the caller passes in the new one.
 */
import type { ReactNode } from "react";
import { useEngine } from "../../application/state/engine-context";
import { useAction } from "../../application/ui/data/action";
import { Switch } from "../../application/ui/forms/switch";
import { describeOfficialBotError, isAvailable } from "./bot-words";
import { type OfferedBot, updateOfficialBot } from "./official-bots-api";

/** Turns a bot on and off, with what went wrong for wherever there is room for it. */
export function useBotSwitch(
  orgId: string,
  offered: OfferedBot,
): { control: ReactNode; error: string | null } {
  const engine = useEngine();
  const { busy, error, run } = useAction(describeOfficialBotError);
  const { entry, bot } = offered;
  // A bot without a record is off.
  const isOn = bot?.enabled ?? false;
  const turn = (enabled: boolean) => void run(() => updateOfficialBot(engine, orgId, entry.key, { enabled }));
  const control = (
    <Switch
      aria-label={`${entry.name} on`}
      disabled={busy || !isAvailable(offered)}
      on={isOn}
      onChange={turn}
    />
  );
  return { control, error };
}
