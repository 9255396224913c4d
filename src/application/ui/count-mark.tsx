/** How much is new: unread messages, messages to the user, or mentions of them. */
interface CountMarkProps {
  count: number;
  kind?: "direct" | "mention";
  /** On the corner of the picture or icon that it belongs to. */
  over?: boolean;
}

export function CountMark({ count, kind, over }: CountMarkProps) {
  if (count <= 0) return null;
  const shown = count > 99 ? "99+" : String(count);
  return (
    <>
      {/* For whoever hears it after the words before it. */}{" "}
      <span className={["mark", kind, over && "over"].filter(Boolean).join(" ")}>
        {kind === "mention" ? `@${shown}` : shown}
      </span>
    </>
  );
}
