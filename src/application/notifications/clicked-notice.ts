/** The click of a notice that the host has shown, until the account is open in which it can be followed. */

export interface NoticeTarget {
  href: string;
  /** The database of its account. */
  database: string;
}

const CLICKED = "vantro:notice-clicked";
let clicked: NoticeTarget | null = null;

export function openNotice(target: NoticeTarget): void {
  clicked = target;
  window.dispatchEvent(new Event(CLICKED));
}

/** Also for one that was clicked before. */
export function onClickedNotice(open: (target: NoticeTarget) => void, signal: AbortSignal): void {
  const take = () => {
    const target = clicked;
    clicked = null;
    if (target) open(target);
  };
  window.addEventListener(CLICKED, take, { signal });
  take();
}
