/** A community's words about itself, with the few marks that they may have. */
import { Fragment, type ReactNode } from "react";
import { WebLink } from "./cards/web-link";
import { type LobbyBlock, type LobbyInline, parseLobbyBlocks } from "./markdown";
import "./lobby-markdown.css";

/** The parts of a text have no names: each is its place. */
function each<Item>(items: readonly Item[], draw: (item: Item) => ReactNode): ReactNode[] {
  // biome-ignore lint/suspicious/noArrayIndexKey: see above
  return items.map((item, place) => <Fragment key={place}>{draw(item)}</Fragment>);
}

export function LobbyMarkdown({ text }: { text: string }) {
  return <div className="lobby-markdown">{each(parseLobbyBlocks(text), renderLobbyBlock)}</div>;
}

function renderLobbyBlock(block: LobbyBlock): ReactNode {
  switch (block.kind) {
    case "heading": {
      const Heading = block.level === 1 ? "h3" : "h4";
      return <Heading>{each(block.content, renderInline)}</Heading>;
    }
    case "bullets":
      return <ul>{each(block.lines, renderItem)}</ul>;
    case "numbers":
      return <ol>{each(block.lines, renderItem)}</ol>;
    case "quote":
      return <blockquote>{renderLines(block.lines)}</blockquote>;
    case "paragraph":
      return <p>{renderLines(block.lines)}</p>;
  }
}

const renderItem = (line: LobbyInline[]) => <li>{each(line, renderInline)}</li>;

function renderLines(lines: LobbyInline[][]): ReactNode {
  return lines.map((line, place) => (
    // biome-ignore lint/suspicious/noArrayIndexKey: a line is its place
    <Fragment key={place}>
      {place > 0 && <br />}
      {each(line, renderInline)}
    </Fragment>
  ));
}

function renderInline(node: LobbyInline): ReactNode {
  switch (node.kind) {
    case "text":
      return node.text;
    case "code":
      return <code>{node.text}</code>;
    case "bold":
      return <strong>{each(node.content, renderInline)}</strong>;
    case "italic":
      return <em>{each(node.content, renderInline)}</em>;
    case "link":
      return (
        <WebLink url={node.href} label={textOf(node.content)}>
          {each(node.content, renderInline)}
        </WebLink>
      );
  }
}

function textOf(content: readonly LobbyInline[]): string {
  return content.map((node) => ("text" in node ? node.text : textOf(node.content))).join("");
}
