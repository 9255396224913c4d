/*
 * Pins down what the lobby's markdown reader makes of whole texts and of the marks within a line.
 * Parsed trees are first flattened to short strings by `inline` and `block`, so that a case is a
 * plain pair of input and expected text. The first table goes through `parseLobbyBlocks`, the
 * second through `parseLobbyInline` alone.
 */
import { expect, test } from "vitest";
import { type LobbyBlock, type LobbyInline, parseLobbyBlocks, parseLobbyInline } from "./markdown";

/** Short for reading: marks as in HTML, links with their address. */
function inline(nodes: readonly LobbyInline[]): string {
  return nodes
    .map((node) => {
      // Only text and code nodes carry `text`; the others hold `content` and are written by
      // calling `inline` again.
      if ("text" in node) return node.kind === "code" ? `<code>${node.text}</code>` : node.text;
      if (node.kind === "link") return `<a ${node.href}>${inline(node.content)}</a>`;
      return `<${node.kind}>${inline(node.content)}</${node.kind}>`;
    })
    .join("");
}

/**
 * Lines are joined with a slash, so an empty quoted line shows as two slashes with nothing
 * between.
 */
const block = (one: LobbyBlock) =>
  one.kind === "heading"
    ? `h${one.level}: ${inline(one.content)}`
    : `${one.kind}: ${one.lines.map(inline).join(" / ")}`;

test.each([
  ["# Hello", ["h1: Hello"]],
  ["#Hello", ["paragraph: #Hello"]],
  ["#### Hello\n # There", ["paragraph: #### Hello /  # There"]],
  ["- one\r\n* two\r• three", ["bullets: one / two / three"]],
  ["- one\n\n- two", ["bullets: one", "bullets: two"]],
  ["**Bold** first", ["paragraph: <bold>Bold</bold> first"]],
  ["3. c\n4) d\n1234. no", ["numbers: c / d", "paragraph: 1234. no"]],
  ["> one\n>\n> two\nthree", ["quote: one /  / two", "paragraph: three"]],
  ["## Title\ntext", ["h2: Title", "paragraph: text"]],
  [" \n\t", []],
])("reads the lines of %j", (text, blocks) => {
  expect(parseLobbyBlocks(text).map(block)).toEqual(blocks);
});

// The 201 letters are one more than a label may have, so the label stays text and only the address
// becomes a link.
test.each([
  ["2*3*4 and snake_case_name", "2*3*4 and snake_case_name"],
  ["**a _b_ c** *d* _e_", "<bold>a <italic>b</italic> c</bold> <italic>d</italic> <italic>e</italic>"],
  ["`**not bold**`", "<code>**not bold**</code>"],
  ["(https://a.example/x).", "(<a https://a.example/x>https://a.example/x</a>)."],
  ["[**Site**](https://a.example)", "<a https://a.example><bold>Site</bold></a>"],
  ["[Site](http://a.example) javascript:alert(1)", "[Site](http://a.example) javascript:alert(1)"],
  [
    `[${"x".repeat(201)}](https://a.example)`,
    `[${"x".repeat(201)}](<a https://a.example>https://a.example</a>)`,
  ],
  ["<b>plain</b> ![x](y)", "<b>plain</b> ![x](y)"],
])("reads the marks of %j", (line, marks) => {
  expect(inline(parseLobbyInline(line))).toBe(marks);
});
