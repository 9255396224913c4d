/** All that a program needs to know to post through a webhook. */
import type { Conversation } from "../../../contract/conversations/conversation-records";
import { POST_BUILDER_LIMITS } from "./post-draft";
import "./webhook-how-to.css";

const RICH_POST = `{
  "content": "The kiln is free.",
  "embeds": [{"title": "Kiln", "description": "It has cooled down.", "color": 5793266}],
  "buttons": [{"label": "Book it", "url": "https://example.com/kiln"}]
}`;

/** Quoted in the one way that the terminals of all systems read alike. */
function curlLine(post: object): string {
  const body = JSON.stringify(post).replaceAll('"', '\\"');
  return `curl -H "Content-Type: application/json" -d "${body}" "WEBHOOK_URL"`;
}

export function WebhookHowTo({ channel }: { channel: Conversation }) {
  const { content, boxes, buttons } = POST_BUILDER_LIMITS;
  const isForum = channel.format === "forum";
  const post = { ...(isForum && { thread_name: "Kiln" }), content: "The kiln is free." };
  return (
    <details className="webhook-how-to">
      <summary>What to send</summary>
      <p>
        A POST with a JSON body, and the header that says so. In a terminal, with the webhook's URL in place
        of <code>WEBHOOK_URL</code>:
      </p>
      <pre>{curlLine(post)}</pre>
      <p>
        The text, <code>content</code>, has up to {content} characters. With it or in its place go up to{" "}
        {boxes} boxes, and up to {buttons} buttons that open a page.
        {isForum && (
          <>
            {" "}
            A forum post also needs a title, its <code>thread_name</code>.
          </>
        )}{" "}
        A webhook posts up to 30 times a minute.
      </p>
      <pre>{RICH_POST}</pre>
    </details>
  );
}
