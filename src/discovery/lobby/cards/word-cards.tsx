/** What the community says about itself, and what outside programs post to it. */
import { ExternalLink, Gift, Image, Link } from "lucide-react";
import type { LobbyView } from "../../../../contract/communities/lobby-records";
import { displayHostname } from "../../../application/ui/links/link-warning";
import { formatTimeAgo, formatTimeUntil, machineTime } from "../../../i18n/dates";
import { useLobby } from "../lobby-context";
import { LobbyMarkdown } from "../lobby-markdown";
import { WebLink } from "./web-link";
import "./word-cards.css";

/**
 * Falls back to the whole address when no host name can be read from it, so there is some text to
 * show.
 */
const hostOf = (url: string) => displayHostname(url) ?? url;

export function About() {
  return <LobbyMarkdown text={useLobby().view.settings.about ?? ""} />;
}

/**
 * A question with a blank title is left out together with its answer. Answers are drawn as plain
 * text, unlike the "about" text, which goes through LobbyMarkdown.
 */
export function Questions() {
  const { faq } = useLobby().view.settings;
  return (
    <div className="word-cards-questions">
      {faq
        .filter(({ question }) => question.trim() !== "")
        .map(({ id, question, answer }) => (
          <details key={id}>
            <summary>
              <span dir="auto">{question}</span>
            </summary>
            <p className="word-cards-plain" dir="auto">
              {answer}
            </p>
          </details>
        ))}
    </div>
  );
}

/**
 * An empty label gives way to the host, which `??` wouldn't do. The label goes to WebLink besides
 * the children, because WebLink judges by it whether the link misleads. For an address that isn't
 * http or https, WebLink draws that label alone, without the icons and the host line.
 */
export function CommunityLinks() {
  const { links } = useLobby().view;
  return (
    <ul className="word-cards-links">
      {links.map(({ label, url }, place) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: a link is only its place in the list
        <li key={place}>
          <WebLink url={url} label={label || hostOf(url)}>
            <Link size={16} aria-hidden />
            <span className="two-lines">
              <strong dir="auto">{label || hostOf(url)}</strong>
              <small dir="ltr">{hostOf(url)}</small>
            </span>
            <ExternalLink size={14} aria-hidden />
          </WebLink>
        </li>
      ))}
    </ul>
  );
}

type Post = LobbyView["feed"][number];

export function Feed() {
  const { feed } = useLobby().view;
  return (
    <ul className="word-cards-feed">
      {feed.map((post) => (
        <li key={post.id}>
          <FeedPost post={post} />
        </li>
      ))}
    </ul>
  );
}

/**
 * The post's address is linked once at most: from the title if there is one, otherwise by its host
 * name beside the time. A post with only a text and an address thus ends in something like
 * "pots.example". The picture isn't loaded into the page, only linked under the word "Picture".
 */
function FeedPost({ post: { title, text, url, image, postedAt } }: { post: Post }) {
  return (
    <article>
      {title && <strong dir="auto">{url ? <WebLink url={url} label={title} /> : title}</strong>}
      {text && (
        <p className="word-cards-plain" dir="auto">
          {text}
        </p>
      )}
      <small>
        <time dateTime={machineTime(postedAt)}>{formatTimeAgo(postedAt)}</time>
        {url && !title && <WebLink url={url} label={hostOf(url)} />}
        {image && (
          <WebLink url={image} label="Picture">
            <Image size={12} aria-hidden />
            Picture
          </WebLink>
        )}
      </small>
    </article>
  );
}

/**
 * The time left is worked out when the card renders. Nothing here renders it again as time passes,
 * so it stands still until something else does.
 */
export function Giveaways() {
  const { giveaways } = useLobby().view;
  return (
    <ul className="word-cards-giveaways">
      {giveaways.map(({ id, title, endsAt, entrants }) => (
        <li key={id}>
          <Gift size={18} aria-hidden />
          <span className="two-lines">
            <strong dir="auto">{title}</strong>
            <small>
              Ends {formatTimeUntil(endsAt)} · {entrants} entered
            </small>
          </span>
        </li>
      ))}
    </ul>
  );
}
