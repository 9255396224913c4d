/** A click on a notice opens the account that it was for: by then another one may be open. */
import { switchSavedAccount } from "../account/switch-account";
import type { Engine, EngineArea } from "../engine/engine";
import { isAskedFirst } from "../navigation/leaving";
import { navigatePath } from "../navigation/routes";
import { errorMessageOr } from "../readable-error";

interface NoticeTarget {
  href: string;
  /** The database of its account. */
  database: string;
}

const CLICKED = "vantro:notice-clicked";
/** Until an account is open. */
let clicked: NoticeTarget | null = null;

/** For the click of a notice of the host. */
export function openNotice(target: NoticeTarget): void {
  clicked = target;
  window.dispatchEvent(new Event(CLICKED));
}

export function openIn(engine: Engine, { href, database }: NoticeTarget): void {
  if (database === engine.store.name) {
    navigatePath(href);
    return;
  }
  const leave = () =>
    void switchSavedAccount(engine, database, href).catch((error) => {
      engine.notice("error", errorMessageOr(error, "Switch accounts to open this notification."));
    });
  if (!isAskedFirst(leave, true)) leave();
}

export const CLICKED_NOTICES: EngineArea = {
  goLive(engine) {
    const open = () => {
      const target = clicked;
      clicked = null;
      if (target) openIn(engine, target);
    };
    window.addEventListener(CLICKED, open, { signal: engine.live });
    open();
  },
};
