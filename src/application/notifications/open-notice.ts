/** A click on a notice opens the account that it was for: by then another one may be open. */
import { switchSavedAccount } from "../account/switch-account";
import type { Engine, EngineArea } from "../engine/engine";
import { isAskedFirst } from "../navigation/leaving";
import { openPath } from "../navigation/pending-links";
import { errorMessageOr } from "../readable-error";
import { type NoticeTarget, onClickedNotice } from "./clicked-notice";

export function openIn(engine: Engine, { href, database }: NoticeTarget): void {
  if (database === engine.store.name) {
    openPath(href);
    return;
  }
  const leave = () =>
    void switchSavedAccount(engine, database, href).catch((error) => {
      engine.notice("error", errorMessageOr(error, "Switch accounts to open this notification."));
    });
  if (!isAskedFirst(leave, true)) leave();
}

export const CLICKED_NOTICES: EngineArea = {
  goLive: (engine) => onClickedNotice((target) => openIn(engine, target), engine.live),
};
