/** Reads the few marks that a community's words about itself may have. Everything else in them is plain text. */

export type LobbyInline =
  | { kind: "text" | "code"; text: string }
  | { kind: "bold" | "italic"; content: LobbyInline[] }
  | { kind: "link"; href: string; content: LobbyInline[] };

interface MarkedLines {
  kind: "bullets" | "numbers" | "quote" | "paragraph";
  lines: LobbyInline[][];
}

export type LobbyBlock = MarkedLines | { kind: "heading"; level: 1 | 2 | 3; content: LobbyInline[] };

/**
 * One to three marks at the very start of the line, with space after them: `#Hello`, ` # There`
 * and `#### Hello` stay paragraphs.
 */
const HEADING = /^(#{1,3})\s+(.*)$/;
/**
 * Tried in this order, and the first match wins. List marks need space after them, which keeps
 * `**Bold** first` from being read as a bullet; `>` does not.
 */
const RUNS = [
  ["bullets", /^\s*[-*•]\s+(.*)$/],
  ["numbers", /^\s*\d{1,3}[.)]\s+(.*)$/],
  ["quote", /^>\s?(.*)$/],
] as const;

export function parseLobbyBlocks(text: string): LobbyBlock[] {
  const blocks: LobbyBlock[] = [];
  /** Where the next line may go on; a blank line and a heading end it. */
  let open: MarkedLines = { kind: "paragraph", lines: [] };
  // `\r\n` has to count as one break; as two, it would leave a blank line that ends each run.
  for (const line of text.split(/\r\n?|\n/)) {
    const heading = HEADING.exec(line);
    if (heading) blocks.push(headingOf(heading));
    if (heading || line.trim() === "") {
      open = { kind: "paragraph", lines: [] };
      continue;
    }
    const [kind, words] = markedLine(line);
    if (open.kind !== kind) open = { kind, lines: [] };
    // A run is pushed with its first line and then filled through the same object, so the empty
    // one made after a blank line or a heading never reaches the result.
    if (open.lines.length === 0) blocks.push(open);
    open.lines.push(parseLobbyInline(words));
  }
  return blocks;
}

function headingOf([, marks = "", words = ""]: RegExpExecArray): LobbyBlock {
  return { kind: "heading", level: marks.length as 1 | 2 | 3, content: parseLobbyInline(words.trim()) };
}

function markedLine(line: string): [MarkedLines["kind"], string] {
  for (const [kind, pattern] of RUNS) {
    const words = pattern.exec(line)?.[1];
    // A bare `>` gives empty words and is still a quote line, hence the test against undefined and
    // not for truth.
    if (words !== undefined) return [kind, words];
  }
  return ["paragraph", line];
}

/** Where two forms could begin at the same place, the earlier one counts. Letters beyond ASCII are no part of words. */
const FORMS = [
  /`(?<code>[^`\n]+)`/,
  /\*\*(?<bold>[^*\n]+)\*\*/,
  /(?<![\w*])\*(?<starred>[^*\n]+)\*(?!\w)/,
  /(?<!\w)_(?<lined>[^_\n]+)_(?!\w)/,
  /\[(?<label>[^\]\n]{1,200})\]\((?<href>https:\/\/[^\s)]+)\)/,
  /(?<bare>https:\/\/[^\s<>"')\]]+[^\s<>"')\].,;:!?])/,
];
/**
 * Group names must stay unique, as the forms become one pattern and `nodeOf` tells them apart by
 * name. `matchAll` works on its own copy, so nested calls can share this one without upsetting the
 * outer loop.
 */
const FORM = new RegExp(FORMS.map(({ source }) => source).join("|"), "g");

export function parseLobbyInline(line: string): LobbyInline[] {
  const nodes: LobbyInline[] = [];
  let end = 0;
  for (const match of line.matchAll(FORM)) {
    if (match.index > end) nodes.push({ kind: "text", text: line.slice(end, match.index) });
    nodes.push(nodeOf(match.groups ?? {}));
    end = match.index + match[0].length;
  }
  if (end < line.length) nodes.push({ kind: "text", text: line.slice(end) });
  return nodes;
}

/**
 * Marked words are read again, so `**a _b_ c**` nests; they are shorter than their match, so this
 * ends. A bare address must not be read again: it would match itself for ever.
 */
function nodeOf(groups: Readonly<Record<string, string | undefined>>): LobbyInline {
  const { code, bold, starred, lined, label, href, bare = "" } = groups;
  if (code !== undefined) return { kind: "code", text: code };
  if (bold !== undefined) return { kind: "bold", content: parseLobbyInline(bold) };
  const leaning = starred ?? lined;
  if (leaning !== undefined) return { kind: "italic", content: parseLobbyInline(leaning) };
  if (label !== undefined && href !== undefined)
    return { kind: "link", href, content: parseLobbyInline(label) };
  return { kind: "link", href: bare, content: [{ kind: "text", text: bare }] };
}
