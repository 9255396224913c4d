/** What must be mended before a post can go out, in words. */
import { safeHttpsUrl } from "../../../contract/messages/references";
import {
  buildPostPayload,
  codePointLength,
  POST_BUILDER_LIMITS,
  type PostBoxDraft,
  type PostButtonDraft,
  type PostDraft,
  parseBoxColor,
} from "./post-draft";

const LIMITS = POST_BUILDER_LIMITS;

/** A sentence for each condition that holds. */
function problems(...checks: readonly (readonly [isBroken: boolean, text: string])[]): string[] {
  // Keeps the order of the checks and doesn't stop at the first: [true, "A"], [false, "B"], [true,
  // "C"] gives "A" and "C".
  return checks.flatMap(([isBroken, text]) => (isBroken ? [text] : []));
}

/**
 * A text of exactly the longest length passes. Emoji count as one code point where they are one,
 * so 2000 of "🙂" fit a limit of 2000 though they take 4000 UTF-16 units.
 */
const isOver = (text: string, longest: number) => codePointLength(text) > longest;
/**
 * Holds for a blank address as well. A button needs an address, so that is right for it, while
 * notSafe lets a blank one through before asking.
 */
const isUnsafe = (address: string) => safeHttpsUrl(address.trim()) === undefined;

function validatePostButton({ label, emoji, url }: PostButtonDraft, number: number): string[] {
  const max = LIMITS.buttonLabel;
  return problems(
    [!label.trim() && !emoji.trim(), `Button ${number}: give it a label or an emoji.`],
    [isOver(label, max), `Button ${number}: the label is over ${max} characters.`],
    [isUnsafe(url), `Button ${number}: it needs an https:// address.`],
  );
}

/**
 * A blank box breaks none of these rules, as each of its fields may be left out.
 */
function validatePostBox(box: PostBoxDraft, number: number): string[] {
  const { title, description, author, footer, color } = box;
  // The pair has to stay a tuple for problems to accept it; without "as const" it would widen to
  // an array of mixed values.
  const tooLong = (text: string, max: number, what: string) =>
    [isOver(text, max), `Box ${number}: the ${what} is over ${max} characters.`] as const;
  const notSafe = (address: string, what: string) =>
    [
      address.trim() !== "" && isUnsafe(address),
      `Box ${number}: the ${what} needs an https:// address.`,
    ] as const;
  return problems(
    tooLong(title, LIMITS.title, "title"),
    tooLong(description, LIMITS.description, "text"),
    tooLong(author, LIMITS.author, "author line"),
    tooLong(footer, LIMITS.footer, "footer"),
    [
      color.trim() !== "" && parseBoxColor(color) === null,
      `Box ${number}: the colour should look like #5865f2.`,
    ],
    notSafe(box.url, "title link"),
    notSafe(box.image, "big picture"),
    notSafe(box.thumbnail, "small picture"),
  );
}

/**
 * An empty list means the post may go out. Numbers follow the place in the draft, not in the
 * payload, so a bad box after a blank one is still "Box 2".
 */
export function validatePostDraft(draft: PostDraft, isForum: boolean): string[] {
  const { content, boxes, buttons, threadName } = draft;
  // Asks the payload rather than the draft, so blank boxes and spaces don't pass for content.
  // Buttons or a title alone aren't enough either.
  const payload = buildPostPayload(draft);
  // Adds up the four texts of each box, without addresses. Descriptions of 3001 and 3000
  // characters make 6001, which is over 6000 although neither is too long by itself.
  const lengthOfBoxes = boxes
    .flatMap(({ title, description, author, footer }) => [title, description, author, footer])
    .reduce((sum, text) => sum + codePointLength(text), 0);
  return [
    ...problems(
      [!payload.content && !payload.embeds, "Write some text or fill in a box."],
      [isForum && !threadName.trim(), "A forum post needs a title."],
      [isOver(threadName, LIMITS.threadName), `The title is over ${LIMITS.threadName} characters.`],
      [isOver(content, LIMITS.content), `The text above the boxes is over ${LIMITS.content} characters.`],
      [boxes.length > LIMITS.boxes, `A post holds ${LIMITS.boxes} boxes at most.`],
    ),
    ...boxes.flatMap((box, index) => validatePostBox(box, index + 1)),
    ...problems(
      [lengthOfBoxes > LIMITS.allBoxes, `All the boxes together are over ${LIMITS.allBoxes} characters.`],
      [buttons.length > LIMITS.buttons, `A post holds ${LIMITS.buttons} buttons at most.`],
    ),
    ...buttons.flatMap((button, index) => validatePostButton(button, index + 1)),
  ];
}
