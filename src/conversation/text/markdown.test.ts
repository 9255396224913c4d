import { expect, test } from "vitest";
import { type InlineToken, parseBlockMarkdown, parseInlineMarkdown } from "./markdown";

/** Tokens in one line: "bold(…)" around what is inside, the rest of the text in quotes. */
function inLine(tokens: readonly InlineToken[]): string {
  return tokens
    .map((token) => {
      if (token.t === "text") return `'${token.v}'`;
      if (token.t === "code") return `code(${token.v})`;
      if (token.t === "link") return `link(${token.label}, ${token.url})`;
      return `${token.t}(${inLine(token.children)})`;
    })
    .join(" ");
}

const address = "https://example.com/a";

test.each([
  ["", ""],
  ["`a*b*c` ``", "code(a*b*c) ' ``'"],
  [`[site](${address})`, `link(site, ${address})`],
  [`[*site*](${address}).`, `link(*site*, ${address}) '.'`],
  [`see [site](http://example.com/) now`, "'see [site](http://example.com/) now'"],
  ["[x](javascript:alert(1))", "'[x](javascript:alert(1))'"],
  [`[${"x".repeat(257)}](${address})`, `'[${"x".repeat(257)}](${address})'`],
  [`[a](b [site](${address})`, `'[a](b ' link(site, ${address})`],
  ["**_x_**", "bold(italic('x'))"],
  ["__a__ ~~b~~ *c*", "underline('a') ' ' strike('b') ' ' italic('c')"],
  ["**a*", "'*' italic('a')"],
  ["***x***", "bold('*x') '*'"],
  ["**__~~*_x_*~~__**", "bold(underline(strike(italic('_x_'))))"],
  ["snake_case_name, é_x_", "'snake_case_name, é_x_'"],
  ["(_x_) _𝒜_", "'(' italic('x') ') ' italic('𝒜')"],
  ["**a\nb**", "'**a\nb**'"],
  ["\\*a*", "'\\' italic('a')"],
])("%j is read as %s", (text, tokens) => {
  expect(inLine(parseInlineMarkdown(text))).toBe(tokens);
});

function blocksOf(text: string): string[] {
  return parseBlockMarkdown(text).map((block) => {
    if (block.t === "pre") return `pre(${block.v})`;
    return `${block.t === "h" ? `h${block.level}` : block.t}(${inLine(block.inline)})`;
  });
}

test.each([
  ["\n \n", []],
  ["one\n*two*\n\nthree", ["p('one\n' italic('two'))", "p('three')"]],
  ["### Title\n#### Title\n#Title", ["h3('Title')", "p('#### Title\n#Title')"]],
  ["text\n- a\n  * b\n-c", ["p('text')", "li('a')", "li('b')", "p('-c')"]],
  ["> a\n>b\n> ", ["quote('a')", "quote('b')", "quote()"]],
  ["```js\n# a\n\n*b*\n``` rest\nafter", ["pre(# a\n\n*b*)", "p('after')"]],
  ["```\n- a\nb", ["p('```')", "li('a')", "p('b')"]],
])("%j has the blocks %j", (text, blocks) => {
  expect(blocksOf(text)).toEqual(blocks);
  expect(blocksOf(text.replaceAll("\n", "\r\n"))).toEqual(blocks);
});
