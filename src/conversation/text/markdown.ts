/**
 * The small markdown of posts by bots and webhooks, read into tokens that the screens draw. Every text gives tokens:
 * what is no whole mark stays as it was written. However its marks are nested or left open, no part of a text is looked
 * at more than a few times.
 */
import { LONGEST_ADDRESS, safeHttpsUrl } from "../../../contract/messages/references";

export type InlineToken =
  | { t: "text"; v: string }
  | { t: "code"; v: string }
  | { t: "link"; label: string; url: string }
  | { t: "bold" | "italic" | "underline" | "strike"; children: InlineToken[] };

export type BlockToken =
  | { t: "p" | "li" | "quote"; inline: InlineToken[] }
  /** Of level 1, 2 or 3. */
  | { t: "h"; level: number; inline: InlineToken[] }
  | { t: "pre"; v: string };

interface Span {
  token: InlineToken;
  /** The place behind it. */
  end: number;
}

/** Marks inside this many others are shown as they were written. */
const DEEPEST = 4;
const LONGEST_LABEL = 256;
const FENCE = "```";

const PAIRS = { "**": "bold", __: "underline", "~~": "strike" } as const;

/** `depth` counts the marks around the text. */
export function parseInlineMarkdown(text: string, depth = 0): InlineToken[] {
  const tokens: InlineToken[] = [];
  if (depth >= DEEPEST) {
    add(tokens, { t: "text", v: text });
    return tokens;
  }
  // No mark reaches beyond its line.
  for (const [index, line] of text.split("\n").entries()) {
    if (index > 0) add(tokens, { t: "text", v: "\n" });
    readLine(line, depth, tokens);
  }
  return tokens;
}

function readLine(line: string, depth: number, tokens: InlineToken[]): void {
  const marks = /[`[*_~]/g;
  const linkAt = linkReader(line);
  let end = 0;
  for (let mark = marks.exec(line); mark; mark = marks.exec(line)) {
    const at = mark.index;
    const span = codeAt(line, at) ?? linkAt(at) ?? pairAt(line, at, depth) ?? italicAt(line, at, depth);
    if (!span) continue;
    add(tokens, { t: "text", v: line.slice(end, at) });
    add(tokens, span.token);
    end = span.end;
    marks.lastIndex = end;
  }
  add(tokens, { t: "text", v: line.slice(end) });
}

function add(tokens: InlineToken[], token: InlineToken): void {
  const last = tokens.at(-1);
  if (token.t !== "text") tokens.push(token);
  else if (last?.t === "text") last.v += token.v;
  else if (token.v) tokens.push(token);
}

function codeAt(line: string, at: number): Span | null {
  const v = line[at] === "`" ? textUpTo(line, "`", at + 1) : null;
  return v ? { token: { t: "code", v }, end: at + v.length + 2 } : null;
}

function textUpTo(line: string, mark: string, start: number): string | null {
  const end = line.indexOf(mark, start);
  return end < 0 ? null : line.slice(start, end);
}

function pairAt(line: string, at: number, depth: number): Span | null {
  const mark = line.slice(at, at + 2);
  if (mark !== "**" && mark !== "__" && mark !== "~~") return null;
  const end = line.indexOf(mark, at + 3);
  if (end < 0) return null;
  const children = parseInlineMarkdown(line.slice(at + 2, end), depth + 1);
  return { token: { t: PAIRS[mark], children }, end: end + 2 };
}

function italicAt(line: string, at: number, depth: number): Span | null {
  const mark = line[at];
  if (mark !== "*" && mark !== "_") return null;
  const text = textUpTo(line, mark, at + 1);
  if (!text) return null;
  const end = at + text.length + 2;
  // "snake_case_name" holds no mark. A letter may take two places.
  const before = line.slice(Math.max(0, at - 2), at);
  const isInWord = /[\p{L}\p{N}]$/u.test(before) || /^[\p{L}\p{N}]/u.test(line.slice(end, end + 2));
  if (mark === "_" && isInWord) return null;
  return { token: { t: "italic", children: parseInlineMarkdown(text, depth + 1) }, end };
}

/** Reads links at rising places of a line. An address that isn't safe leaves the text as it was written. */
function linkReader(line: string): (at: number) => Span | null {
  const labelEnd = finder(line, /\]/g);
  const addressEnd = finder(line, /[\s)]/g);
  return (at) => {
    if (line[at] !== "[") return null;
    const label = line.slice(at + 1, labelEnd(at + 1));
    const start = at + label.length + 3;
    if (!label || label.length > LONGEST_LABEL || !line.startsWith("](", start - 2)) return null;
    const url = line.slice(start, addressEnd(start));
    const end = start + url.length + 1;
    if (!url || url.length > LONGEST_ADDRESS || line[end - 1] !== ")") return null;
    return {
      token: safeHttpsUrl(url) ? { t: "link", label, url } : { t: "text", v: line.slice(at, end) },
      end,
    };
  };
}

/** Finds what comes next, for places that are asked about in rising order; it passes each character once. */
function finder(line: string, pattern: RegExp): (from: number) => number {
  let found = -1;
  return (from) => {
    if (found < from) {
      pattern.lastIndex = from;
      found = pattern.exec(line)?.index ?? line.length;
    }
    return found;
  };
}

/** Where it has links and marks, as far as that can be told without reading it. A mark is written on both sides. */
export function marksIn(text: string): readonly number[] {
  let sides = 0;
  return Array.from(text.matchAll(/https?:\/\/|\[|([*_~])\1?|`+/g)).flatMap(({ 0: sign, index }) => {
    if (sign !== "[" && !sign.startsWith("http")) sides += 1;
    else return [index];
    return sides % 2 === 1 ? [index] : [];
  });
}

export function parseBlockMarkdown(text: string): BlockToken[] {
  const lines = text.replace(/\r\n?/g, "\n").split("\n");
  const blocks: BlockToken[] = [];
  const paragraph: string[] = [];
  const endParagraph = () => {
    if (paragraph.length === 0) return;
    blocks.push({ t: "p", inline: parseInlineMarkdown(paragraph.splice(0).join("\n")) });
  };
  for (let at = 0; at < lines.length; at += 1) {
    const line = lines[at] ?? "";
    const fenceEnd = line.startsWith(FENCE) ? nextFence(lines, at + 1) : null;
    const block: BlockToken | null =
      fenceEnd === null ? lineBlock(line) : { t: "pre", v: lines.slice(at + 1, fenceEnd).join("\n") };
    if (block || !line.trim()) endParagraph();
    else paragraph.push(line);
    if (block) blocks.push(block);
    at = fenceEnd ?? at;
  }
  endParagraph();
  return blocks;
}

function nextFence(lines: readonly string[], from: number): number | null {
  for (let at = from; at < lines.length; at += 1) if (lines[at]?.startsWith(FENCE)) return at;
  return null;
}

function lineBlock(line: string): BlockToken | null {
  const [, marks, heading] = /^(#{1,3}) (.+)$/s.exec(line) ?? [];
  if (marks && heading) return { t: "h", level: marks.length, inline: parseInlineMarkdown(heading) };
  const item = /^\s*[-*] (.+)$/s.exec(line)?.[1];
  if (item) return { t: "li", inline: parseInlineMarkdown(item) };
  const quote = /^> ?(.*)$/s.exec(line)?.[1];
  return quote === undefined ? null : { t: "quote", inline: parseInlineMarkdown(quote) };
}
