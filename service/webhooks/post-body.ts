/** What a program may say through a webhook, and the message that becomes of it. */
import * as v from "valibot";
import { EMBED_LIMITS } from "../../contract/messages/embed-limits";
import { CustomExpressionRef, type MessagePayload } from "../../contract/messages/message-payload";
import { safeHttpsUrl } from "../../contract/messages/references";
import { integer, list, nullAsAbsent } from "../../contract/reading/record";
import { ApiFailure } from "../failure";
import { requestId } from "../request-ids";

const LONGEST_CONTENT = 2000;
const LONGEST_TITLE = 100;
const LONGEST_FIELD = 1024;
const MOST_FIELDS = 25;
/** Of all boxes together. */
const LONGEST_BOXES = 6000;

const lengthOf = (text: string) => [...text].length;

const words = (longest: number) =>
  nullAsAbsent(
    v.pipe(
      v.string(),
      v.trim(),
      v.check(
        (text) => lengthOf(text) <= longest,
        `A text is too long: this one can have ${longest} characters.`,
      ),
    ),
  );
const address = v.pipe(
  v.string(),
  v.trim(),
  v.check((text) => safeHttpsUrl(text) !== undefined, "Addresses have to begin with https://."),
);
const picture = nullAsAbsent(v.object({ url: address }));

const box = v.pipe(
  v.object({
    title: words(EMBED_LIMITS.title),
    description: words(EMBED_LIMITS.description),
    url: nullAsAbsent(address),
    color: nullAsAbsent(v.pipe(integer, v.minValue(0), v.maxValue(0xffffff))),
    author: nullAsAbsent(v.object({ name: words(EMBED_LIMITS.authorName) })),
    image: picture,
    thumbnail: picture,
    footer: nullAsAbsent(v.object({ text: words(EMBED_LIMITS.footer) })),
    fields: nullAsAbsent(
      list(v.object({ name: words(EMBED_LIMITS.title), value: words(LONGEST_FIELD) }), MOST_FIELDS),
    ),
  }),
  // Boxes have no table in them: each line of one becomes a heading with words below it.
  v.transform(({ fields = [], ...shown }) => {
    const lines = fields.map(({ name, value }) => [name && `**${name}**`, value].filter(Boolean).join("\n"));
    const description = [shown.description, ...lines].filter(Boolean).join("\n\n");
    return { ...shown, ...(description && { description }) };
  }),
  v.check(
    ({ description = "" }) => lengthOf(description) <= EMBED_LIMITS.description,
    `The description and fields of a box are over ${EMBED_LIMITS.description} characters.`,
  ),
);
type Box = v.InferOutput<typeof box>;

const button = v.pipe(
  v.object({ label: words(EMBED_LIMITS.buttonLabel), emoji: words(EMBED_LIMITS.emoji), url: address }),
  v.check(({ label, emoji }) => Boolean(label || emoji), "A button needs a label or an emoji."),
  v.transform((shown) => ({ kind: "link", ...shown })),
);

/** What is left out of an edit stays as it was. Whatever else a program sends, such as a name to speak under, is ignored. */
export const postBody = v.object({
  content: words(LONGEST_CONTENT),
  embeds: nullAsAbsent(
    v.pipe(
      list(box, EMBED_LIMITS.embeds),
      v.check(
        (boxes) => boxes.reduce((sum, shown) => sum + lengthOf(wordsOf(shown).join("")), 0) <= LONGEST_BOXES,
        `All the boxes together are over ${LONGEST_BOXES} characters.`,
      ),
    ),
  ),
  buttons: nullAsAbsent(list(button, EMBED_LIMITS.buttons)),
  thread_name: words(LONGEST_TITLE),
  /** The community's own emoji that the text names. */
  customEmoji: nullAsAbsent(list(CustomExpressionRef, 20)),
  requestId: nullAsAbsent(requestId),
});
export type PostBody = v.InferOutput<typeof postBody>;

function wordsOf({ author, title, description, footer }: Box): string[] {
  return [author?.name, title, description, footer?.text].flatMap((text) => text || []);
}

type Said = Pick<MessagePayload, "text" | "textFromEmbeds" | "embeds" | "buttons">;

/**
 * Of a post that is nothing but boxes their words are the text, for searches, notices and older apps. The title of a forum
 * post is the first line, as in those of people.
 */
export function describePost(
  { content = "", embeds = [], buttons = [] }: Pick<PostBody, "content" | "embeds" | "buttons">,
  title?: string,
): Said {
  if (!content && embeds.length === 0) {
    throw new ApiFailure(400, "empty_message", "Write some text or fill in a box.");
  }
  const text = [title, content].filter(Boolean).join("\n\n");
  if (text) return { text, textFromEmbeds: false, embeds, buttons };
  return { text: embeds.flatMap(wordsOf).join("\n"), textFromEmbeds: true, embeds, buttons };
}
