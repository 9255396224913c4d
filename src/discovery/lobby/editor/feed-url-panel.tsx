/** The address through which outside programs post to the page's feed. It shows once, right after it was made. */
import { RefreshCw, Rss, Trash2 } from "lucide-react";
import { Fragment, useEffect, useRef, useState } from "react";
import { createLobbyFeed, deleteLobbyFeed } from "../../../application/api/lobby-api";
import { useEngine } from "../../../application/state/engine-context";
import { useAction } from "../../../application/ui/data/action";
import { ErrorBanner } from "../../../application/ui/forms/forms";
import { formatTimeAgo, inText } from "../../../i18n/dates";
import { useLobby } from "../lobby-context";
import type { LobbyEditorState } from "./use-lobby-editor";
import "./feed-url-panel.css";

/**
 * Only shown as text under "What to send"; nothing here posts it. The first line keeps its
 * placeholder even when a feed URL has just been made.
 */
const EXAMPLE = `POST <feed URL>
Content-Type: application/json

{
  "title": "New video is up",
  "text": "Part two of the build",
  "url": "https://www.youtube.com/watch?v=example",
  "image": "https://i.ytimg.com/vi/example/hqdefault.jpg"
}`;

/**
 * What is asked before a URL stops working, keyed by the value of `asked`. Each entry brings the
 * warning, the words on the button that confirms, and its style.
 */
const QUESTIONS = {
  renew: { text: "The current URL stops working at once.", yes: "Make a new URL", className: "button small" },
  remove: {
    text: "Apps can't post any more. Posts already in the lobby stay.",
    yes: "Delete",
    className: "button danger small",
  },
} as const;

/**
 * The feed and its URL are held by the editor, not by this panel, so they outlast it when another
 * card is chosen. Only the open question and the state of the running action are the panel's own,
 * and those are lost then.
 */
export function FeedUrlPanel({
  editor: { feed, setFeed, feedUrl, setFeedUrl },
}: {
  editor: LobbyEditorState;
}) {
  const engine = useEngine();
  const { orgId, reload } = useLobby();
  const action = useAction();
  // Null while nothing is being asked. Pressing "New URL" or "Delete" only sets this; the request
  // goes out once the question is confirmed.
  const [asked, setAsked] = useState<keyof typeof QUESTIONS | null>(null);
  const actions = useRef<HTMLDivElement>(null);
  // The panel lies at the end of a long list: what a press brings up would be out of sight.
  useEffect(() => {
    // The effect runs after the buttons of the question are in the page, so their final place is
    // known. With "nearest" the list moves only as far as needed, and not at all if they are in
    // sight already. Closing the question doesn't scroll.
    if (asked) actions.current?.scrollIntoView({ block: "nearest" });
  }, [asked]);
  // Serves both the first URL and a new one. The first is made without a question, since no app
  // can be using an older URL yet.
  const make = async () => {
    const made = await createLobbyFeed(engine, orgId);
    // Everything below waits for the request. If it fails, the feed, the URL and the open question
    // stay as they were, and the banner above the buttons tells of the error, so the same button
    // can be pressed again.
    setFeed(made.feed);
    setFeedUrl(made.url);
    setAsked(null);
  };
  const remove = async () => {
    await deleteLobbyFeed(engine, orgId);
    // Both are cleared together: a URL that was left here would outlive the feed to which it
    // belonged. With no feed, the panel offers "Make a feed URL" again.
    setFeed(null);
    setFeedUrl(null);
    setAsked(null);
    reload();
  };
  // Decides what the row of buttons shows: an open question first, then the two actions on an
  // existing feed, and without a feed the button that makes one.
  const question = asked && QUESTIONS[asked];
  return (
    <section className="feed-url-panel" aria-label="Feed URL">
      <h3>
        <Rss size={14} aria-hidden />
        Feed URL
      </h3>
      {!feedUrl && <p className="faint">{describeFeed(feed)}</p>}
      <ErrorBanner text={action.error} />
      {question && <p role="alert">{question.text}</p>}
      <div ref={actions} className="feed-url-panel-actions">
        {question ? (
          // Buttons of their own: a second click isn't the answer.
          <Fragment key={asked}>
            <button type="button" className="button secondary small" onClick={() => setAsked(null)}>
              Keep it
            </button>
            <button
              type="button"
              className={question.className}
              disabled={action.busy}
              onClick={() => void action.run(asked === "renew" ? make : remove)}
            >
              {question.yes}
            </button>
          </Fragment>
        ) : feed ? (
          <>
            <button
              type="button"
              className="button secondary small"
              disabled={action.busy}
              onClick={() => setAsked("renew")}
            >
              <RefreshCw size={14} aria-hidden />
              New URL
            </button>
            <button
              type="button"
              className="button secondary small"
              disabled={action.busy}
              onClick={() => setAsked("remove")}
            >
              <Trash2 size={14} aria-hidden />
              Delete
            </button>
          </>
        ) : (
          <button
            type="button"
            className="button secondary small"
            disabled={action.busy}
            onClick={() => void action.run(make)}
          >
            Make a feed URL
          </button>
        )}
      </div>
      <details>
        <summary>What to send</summary>
        <p>
          A POST with a JSON body that has at least one of title, text, url and image. Links must be https;
          pictures must come from YouTube, Twitch or Imgur. A Discord webhook body works too: its first embed
          is used. Up to 30 posts a minute; the newest 20 are kept.
        </p>
        <pre dir="ltr">{EXAMPLE}</pre>
      </details>
    </section>
  );
}

/**
 * Without a feed this tells what one is for. With one it tells its age and the last post, such as
 * "Made … · no posts yet" for a feed that nobody has posted to.
 */
function describeFeed(feed: LobbyEditorState["feed"]): string {
  if (!feed) return "Give your apps, bots or a site a URL to post to; their posts show on the Feed card.";
  const { createdAt, lastPostAt } = feed;
  const ago = (time: number) => inText(formatTimeAgo(time));
  return `Made ${ago(createdAt)} · ${lastPostAt === null ? "no posts yet" : `last post ${ago(lastPostAt)}`}`;
}
