/** What an outside program may post to a front page: an item of the feed's own form, or a webhook's usual post. */
import * as v from "valibot";
import { safeHttpsUrl } from "../../contract/messages/references";
import { nullAsAbsent } from "../../contract/reading/record";
import { shortened } from "../../contract/text/cutting";
import { ApiFailure } from "../failure";
import type { FeedPostRecord } from "./lobby-records";

const LONGEST_TITLE = 200;
const LONGEST_TEXT = 1000;

/** Where YouTube, Twitch and Imgur keep their pictures. */
const PICTURE_HOSTS =
  /^(?:(?:i|img|i\d)\.(?:ytimg|youtube)\.com|[\w-]+\.(?:jtvnw\.net|twitch\.tv)|i\.imgur\.com)$/;

/** What is longer is cut: a program that gets a refusal seldom tells anybody. */
const words = (longest: number) =>
  nullAsAbsent(
    v.pipe(
      v.string(),
      v.trim(),
      v.transform((text) => shortened(text, longest)),
    ),
  );
const link = v.pipe(
  v.string(),
  v.trim(),
  v.check((text) => safeHttpsUrl(text) !== undefined, "Links have to begin with https://."),
);
const picture = v.pipe(
  link,
  v.check(
    (text) => PICTURE_HOSTS.test(new URL(text).hostname),
    "Pictures have to come from YouTube, Twitch or Imgur.",
  ),
);
const box = v.object({
  title: words(LONGEST_TITLE),
  description: words(LONGEST_TEXT),
  url: nullAsAbsent(link),
  image: nullAsAbsent(v.object({ url: picture })),
});

export const feedPostBody = v.object({
  title: words(LONGEST_TITLE),
  text: words(LONGEST_TEXT),
  url: nullAsAbsent(link),
  image: nullAsAbsent(picture),
  content: words(LONGEST_TEXT),
  /** Only the first is used, whatever the others are. */
  embeds: nullAsAbsent(
    v.pipe(
      v.array(v.unknown()),
      v.transform(([first]) => first),
      v.optional(box),
    ),
  ),
});

export function feedItemOf(
  body: v.InferOutput<typeof feedPostBody>,
): Pick<FeedPostRecord, "title" | "text" | "url" | "image"> {
  const first = body.embeds;
  const item = {
    title: body.title || first?.title || null,
    text: body.text || first?.description || body.content || null,
    url: body.url ?? first?.url ?? null,
    image: body.image ?? first?.image?.url ?? null,
  };
  if (Object.values(item).some((value) => value !== null)) return item;
  throw new ApiFailure(400, "empty_post", "Send at least one of title, text, url and image.");
}
