/** A post as the channel will show it. */
import type { WebhookRecord } from "../../../contract/communities/webhook-records";
import type { CustomExpressionRef } from "../../../contract/messages/message-payload";
import { WebhookAvatar, WebhookName } from "../../conversation/message/webhook-identity";
import { RichPostContent } from "../../conversation/text/rich-post";
import { RichText } from "../../conversation/text/rich-text";
import { type PostDraft, previewPostContent } from "./post-draft";
import { identityOf } from "./webhooks-api";
import "../../conversation/message/message-row.css";
import "./post-preview.css";

/** As the service will call the first one that is made. */
const NOT_MADE_YET = { id: "new", name: "New webhook", avatarRev: null };
/**
 * Shared by all renders, so RichText gets the same set each time.
 */
const NOBODY: ReadonlySet<string> = new Set();

interface PostPreviewProps {
  draft: PostDraft;
  /** Null while the first one is still to be made. */
  webhook: WebhookRecord | null;
  /**
   * The list that is also sent with the post, so the preview draws the emoji from the same
   * references.
   */
  customEmoji: readonly CustomExpressionRef[];
}

/**
 * Keeps no state and works everything out from the draft at each render. Title and text are
 * trimmed here as buildPostPayload trims them; boxes and buttons come through previewPostContent.
 */
export function PostPreview({ draft, webhook, customEmoji }: PostPreviewProps) {
  const identity = webhook ? identityOf(webhook) : NOT_MADE_YET;
  const title = draft.threadName.trim();
  const text = draft.content.trim();
  const content = previewPostContent(draft);
  // A title or buttons alone still leave the "Nothing to show yet." line, just as
  // validatePostDraft asks for text or a box. So does a box with only a colour, which the preview
  // drops.
  const isEmpty = !text && content.embeds.length === 0;
  return (
    <section className="post-preview" aria-label="Preview">
      <h3>Preview</h3>
      <div className="message-row run-start">
        <div className="message-row-gutter">
          <WebhookAvatar {...identity} />
        </div>
        <div className="message-row-body">
          <div className="message-author">
            <WebhookName webhook={identity} />
          </div>
          {title && (
            <p className="message-text" dir="auto">
              <strong>{title}</strong>
            </p>
          )}
          {text && (
            <div className="message-text" dir="auto">
              <RichText text={text} mentionNames={NOBODY} myUsername="" customEmoji={customEmoji} />
            </div>
          )}
          <RichPostContent rich={content} />
          {isEmpty && <p className="faint">Nothing to show yet.</p>}
        </div>
      </div>
    </section>
  );
}
