import { describeFailure } from "../../application/readable-error";
import { useEngine } from "../../application/state/engine-context";
import { useAction } from "../../application/ui/data/action";
import { invalidateMemberDisplay } from "./member-display";

/** Runs the one step of a dialog, shows what came of it in all lists, and closes the dialog. */
export function useMemberChange(orgId: string, onClose: () => void, describe = describeFailure) {
  const engine = useEngine();
  const action = useAction(describe);
  const save = (step: () => Promise<unknown>) =>
    void action.run(async () => {
      await step();
      invalidateMemberDisplay(engine, orgId);
      onClose();
    });
  return { engine, action, save };
}
