/** Plain words with their addresses as links and the names of members as mentions. */
import type { MouseEvent, ReactNode } from "react";
import { useEngine } from "../../application/state/engine-context";
import { SafeLink } from "../../application/ui/links/safe-link";
import { openProfileCard } from "../../people/profile/open-profile";
import { textPieces } from "./text-pieces";
import { shapingRuns } from "./text-portions";
import "./linkified-text.css";

export interface LinkifiedTextProps {
  text: string;
  /** The members that the text may name, in lower case. */
  mentionNames: ReadonlySet<string>;
  /** The roles that it may name. */
  roleNames?: readonly string[];
  myUsername: string;
  /** The community in which somebody's card opens. */
  orgId?: string | null;
}

export function LinkifiedText({ text, mentionNames, roleNames, myUsername, orgId }: LinkifiedTextProps) {
  return textPieces(text, mentionNames, roleNames).map(({ kind, at, text: piece }) => {
    if (kind === "words") return inRuns(piece);
    if (kind === "role") {
      return (
        <span key={at} className="linkified-text-mention" dir="auto">
          {piece}
        </span>
      );
    }
    if (kind === "mention") return <Mention key={at} text={piece} myUsername={myUsername} orgId={orgId} />;
    return (
      <SafeLink key={at} href={piece} dir="ltr">
        {inRuns(piece)}
      </SafeLink>
    );
  });
}

/** Each run is shaped by itself. Few texts have more than one. */
function inRuns(text: string): ReactNode {
  const runs = shapingRuns(text);
  if (runs.length === 1) return text;
  return runs.map((run, index) => (
    // biome-ignore lint/suspicious/noArrayIndexKey: the runs of a text keep their places
    <span key={index} className="linkified-text-run">
      {run}
    </span>
  ));
}

interface MentionProps extends Pick<LinkifiedTextProps, "myUsername" | "orgId"> {
  /** With its "@". */
  text: string;
}

function Mention({ text, myUsername, orgId }: MentionProps) {
  const { state } = useEngine();
  const name = text.slice(1).toLowerCase();
  if (name === "everyone") {
    return (
      <span className="linkified-text-mention" dir="ltr">
        {text}
      </span>
    );
  }
  const open = ({ currentTarget }: MouseEvent) => {
    const { users, me } = state.get();
    const person = Object.values(users).find(({ username }) => username.toLowerCase() === name);
    if (person) openProfileCard(person.id, person.displayName, { orgId, anchor: currentTarget });
    else if (me?.username.toLowerCase() === name) {
      openProfileCard(me.userId, me.displayName, { orgId, anchor: currentTarget });
    }
  };
  const isMe = name === myUsername.toLowerCase();
  return (
    <button
      type="button"
      className={isMe ? "linkified-text-mention me" : "linkified-text-mention"}
      dir="ltr"
      onClick={open}
    >
      {text}
    </button>
  );
}
