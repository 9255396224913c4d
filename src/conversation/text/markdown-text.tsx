/** Draws the markdown of bots and webhooks. */
import { SafeLink } from "../../application/ui/links/safe-link";
import { LinkifiedText } from "./linkified-text";
import { type BlockToken, type InlineToken, parseBlockMarkdown, parseInlineMarkdown } from "./markdown";
import "./markdown-text.css";

const NOBODY: ReadonlySet<string> = new Set();

const STYLE_TAGS = { bold: "strong", italic: "em", underline: "u", strike: "s" } as const;

export function MarkdownText({ text }: { text: string }) {
  return (
    <div className="markdown-text">
      {parseBlockMarkdown(text).map((block, index) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: the blocks of a text keep their places
        <MarkdownBlock key={index} block={block} />
      ))}
    </div>
  );
}

function MarkdownBlock({ block }: { block: BlockToken }) {
  if (block.t === "pre") {
    return (
      <pre dir="ltr">
        <code>{block.v}</code>
      </pre>
    );
  }
  // The mark before an item or a quote stands where the page begins, whatever the language of the words.
  const words = (
    <span dir="auto">
      <InlineTokenList tokens={block.inline} />
    </span>
  );
  if (block.t === "quote") return <blockquote>{words}</blockquote>;
  const kind = { p: undefined, li: "markdown-text-item", h: "markdown-text-heading" }[block.t];
  return (
    <p className={kind} data-level={block.t === "h" ? block.level : undefined}>
      {words}
    </p>
  );
}

export function InlineMarkdownText({ text }: { text: string }) {
  return <InlineTokenList tokens={parseInlineMarkdown(text)} />;
}

function InlineTokenList({ tokens }: { tokens: readonly InlineToken[] }) {
  return tokens.map((token, index) => (
    // biome-ignore lint/suspicious/noArrayIndexKey: the tokens of a text keep their places
    <InlineMarkdownNode key={index} token={token} />
  ));
}

function InlineMarkdownNode({ token }: { token: InlineToken }) {
  if (token.t === "text") return <LinkifiedText text={token.v} mentionNames={NOBODY} myUsername="" />;
  if (token.t === "code") {
    return (
      <code className="markdown-text-code" dir="ltr">
        {token.v}
      </code>
    );
  }
  if (token.t === "link") {
    const { url, label } = token;
    return (
      <SafeLink href={url} masked={label !== url}>
        {label}
      </SafeLink>
    );
  }
  const Tag = STYLE_TAGS[token.t];
  return (
    <Tag>
      <InlineTokenList tokens={token.children} />
    </Tag>
  );
}
