/*
 * Checks where Tab and Shift+Tab lead from each kind of stop in and around a timeline. A small
 * page stands in for the real one: a log with a single message between two outside buttons, wired
 * to the hook's key handler and its end element. Each case focuses one element, presses the key in
 * both directions and reads the title or text of whatever has the focus then.
 */
import { cleanup, render, screen } from "@testing-library/react";
import userEvent from "@testing-library/user-event";
import { useRef } from "react";
import { afterEach, expect, test } from "vitest";
import { useTabWay } from "./tab-way";

afterEach(cleanup);

function Timeline() {
  const log = useRef<HTMLDivElement>(null);
  const { pressKey, end } = useTabWay(log);
  const stop = (name: string) => <button type="button">{name}</button>;
  return (
    <>
      {stop("Back")}
      {/* biome-ignore lint/a11y/noNoninteractiveTabindex: as the timeline has it */}
      <div ref={log} role="log" title="Messages" tabIndex={0} onKeyDown={pressKey}>
        <article className="message-row" title="Message" tabIndex={-1}>
          {stop("Sender")}
          <div title="Film" tabIndex={-1}>
            {stop("Play")}
          </div>
          <div role="toolbar">
            {stop("Like")}
            {stop("Reply")}
          </div>
          {stop("Votes")}
        </article>
      </div>
      {end}
      {stop("Next")}
    </>
  );
}

// Columns are start, Tab, Shift+Tab. Like and Reply share a toolbar and so lead to the same
// places; from Votes, Shift+Tab enters that toolbar at Like, its first button, not at Reply.
test.each([
  ["Messages", "Next", "Back"],
  ["Message", "Sender", "Messages"],
  ["Sender", "Play", "Message"],
  // It takes the focus when what was played in it is closed.
  ["Film", "Play", "Sender"],
  ["Play", "Like", "Sender"],
  ["Like", "Votes", "Play"],
  ["Reply", "Votes", "Play"],
  ["Votes", "Next", "Like"],
])("from %s, Tab leads to %s and Shift+Tab to %s", async (from, next, previous) => {
  render(<Timeline />);
  const element = screen.queryByTitle(from) ?? screen.getByText(from);
  for (const [shift, to] of [
    [false, next],
    [true, previous],
  ] as const) {
    // The focus is set again for each direction, as the first press has moved it away.
    element.focus();
    await userEvent.tab({ shift });
    const { activeElement: focused } = document;
    expect(focused?.getAttribute("title") ?? focused?.textContent).toBe(to);
  }
});
