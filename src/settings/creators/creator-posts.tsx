/** What creators have made, and the form by which they send more of it. */
import { Send } from "lucide-react";
import { useState } from "react";
import {
  CREATOR_LIMITS,
  CREATOR_PLATFORM_LABELS,
  CREATOR_PLATFORMS,
  type CreatorPlatform,
} from "../../../contract/accounts/creator-platforms";
import { useEngine } from "../../application/state/engine-context";
import { useAction } from "../../application/ui/data/action";
import { ErrorBanner, TextField } from "../../application/ui/forms/forms";
import { SelectField } from "../../application/ui/forms/select-field";
import { SafeLink } from "../../application/ui/links/safe-link";
import { PageSection } from "../../application/ui/settings/page-frame";
import { Card } from "../../application/ui/settings/settings-card";
import { formatTimeAgo, inText } from "../../i18n/dates";
import { formatCount } from "../../i18n/numbers";
import { CardForm } from "../account/card-form";
import { parseViewCount, postProblem } from "./creator-form";
import { platformOptions } from "./creator-words";
import { type CreatorPost, sendCreatorPost } from "./creators-api";
import "./creator-posts.css";

/**
 * The posts belong to the parent. A link that was just sent appears in the list only once the
 * parent passes a new array, for which onSent is the signal.
 */
interface CreatorPostsProps {
  posts: readonly CreatorPost[];
  onSent: () => void;
}

export function CreatorPosts({ posts, onSent }: CreatorPostsProps) {
  return (
    <>
      <PageSection title="Send a link">
        <PostForm onSent={onSent} />
      </PageSection>
      <PageSection title="Your links">
        {posts.length === 0 ? (
          <p className="faint">Nothing sent yet.</p>
        ) : (
          <Card>
            <ul className="creator-posts" aria-label="Your links">
              {posts.map((post) => (
                <PostRow key={post.id} {...post} />
              ))}
            </ul>
          </Card>
        )}
      </PageSection>
    </>
  );
}

/**
 * Keeps the link and the views as raw text and reads them only on sending, so the fields show
 * exactly what was typed, separators included.
 */
function PostForm({ onSent }: { onSent: () => void }) {
  const engine = useEngine();
  const action = useAction();
  const [link, setLink] = useState("");
  // The choice below comes from the full list of known platforms, not from the rules of a
  // verification as in the application form.
  const [platform, setPlatform] = useState<CreatorPlatform>("youtube");
  const [viewsText, setViewsText] = useState("");
  // The trimmed link is what is checked and sent, while the field keeps the text with its blanks.
  const url = link.trim();
  const isEmpty = url === "";
  const send = () => {
    // Three outcomes matter here: a number is sent, undefined means that the field was left empty,
    // and null means text that is no count, which postProblem turns into a message.
    const views = parseViewCount(viewsText);
    action.submit(postProblem(url, views), async () => {
      // By now null has been ruled out by postProblem, but the type still contains it; ??
      // undefined removes it and leaves a count of 0 alone.
      await sendCreatorPost(engine, { url, platform, views: views ?? undefined });
      // Runs only after the service has accepted the link, so a refused one stays in its field.
      // The platform is kept, which suits somebody who sends several links from the same place.
      setLink("");
      setViewsText("");
      onSent();
    });
  };
  return (
    <section className="settings-card titled" aria-label="Send a link">
      <CardForm onSubmit={send}>
        <TextField
          label="Link to your post or video"
          type="url"
          dir="ltr"
          placeholder="https://"
          maxLength={CREATOR_LIMITS.link}
          value={link}
          onValue={setLink}
        />
        <SelectField
          label="Platform"
          value={platform}
          options={platformOptions(CREATOR_PLATFORMS)}
          onValue={setPlatform}
        />
        <TextField label="Views (optional)" inputMode="numeric" value={viewsText} onValue={setViewsText} />
        <ErrorBanner text={action.error} />
        <div>
          <button
            type="submit"
            className={isEmpty ? "button secondary" : "button"}
            disabled={action.busy || isEmpty}
          >
            <Send className="turns" size={16} aria-hidden />
            {action.busy ? "Sending…" : "Send"}
          </button>
        </div>
      </CardForm>
    </section>
  );
}

/**
 * Takes the post's fields directly as props, spread by the list above; the id serves there as the
 * key.
 */
function PostRow({ url, platform, views, counted, rewardNote, createdAt }: CreatorPost) {
  // Facts that are missing become false or null and are filtered out before joining, so no stray
  // dots remain. Views are compared with null and not tested for truth, so a post with 0 views
  // still says so. The check for "unknown" comes before the lookup because that value isn't a
  // platform with a label.
  const facts = [
    platform !== "unknown" && CREATOR_PLATFORM_LABELS[platform],
    views !== null && `${formatCount(views)} views`,
    `sent ${inText(formatTimeAgo(createdAt))}`,
    rewardNote,
  ];
  return (
    <li>
      <div>
        <SafeLink href={url} dir="ltr">
          {url}
        </SafeLink>
        <p className="faint">{facts.filter(Boolean).join(" · ")}</p>
      </div>
      <span className={counted ? "tag live" : "tag"}>{counted ? "Counted" : "Not counted yet"}</span>
    </li>
  );
}
