/** A bot that people have made, in a list of them. */
import { Bot } from "lucide-react";
import type { ReactNode } from "react";
import { BotTag } from "../people/look/badges";
import "./bot-row.css";

interface BotRowProps {
  name: string;
  /** In the place of the sign that all bots have. */
  picture?: ReactNode;
  /** Beside its name. */
  mark?: string;
  /** What it says of itself. */
  words?: string;
  /** The small line below. */
  facts: string;
  children?: ReactNode;
}

export function BotRow({ name, picture, mark, words, facts, children }: BotRowProps) {
  return (
    <div className="bot-row">
      {picture || (
        <span className="icon-tile">
          <Bot size={20} aria-hidden />
        </span>
      )}
      <span className="two-lines">
        <span className="bot-row-name">
          <strong dir="auto">{name}</strong> <BotTag /> {mark && <span className="tag">{mark}</span>}
        </span>
        {words && <span dir="auto">{words}</span>}
        <small>{facts}</small>
      </span>
      {children}
    </div>
  );
}
